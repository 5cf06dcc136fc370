import type { PosProduct } from '../../../contract/editor';
import { connectionErrorText } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { answersHold } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import type { SalesDetailsSnapshot } from '../published';
import type { SelectedSalesDocument } from '../services';
import { salesScope } from '../session/scope';
import { shown } from './shown';

/** From a line to its receipt, and back to the list as it was. */

interface ReturnPoint {
  /** Whose sales they were. */
  readonly scope: string;
  readonly snapshot: SalesDetailsSnapshot;
  readonly scrollY: number;
  readonly products: ReadonlyMap<string, PosProduct | null>;
  /** Unknown until it is open. Another receipt, from the list or from a product, has a way back of its own. */
  receipt: SelectedSalesDocument | null;
}

let point: ReturnPoint | null = null;

export function dropReturnPoint(): void {
  point = null;
}

function returnPoint(): ReturnPoint | null {
  if (point && !answersHold(point.scope, salesScope())) point = null;
  if (point) point.receipt ??= state.selectedSalesDocument;
  if (point?.receipt && point.receipt !== state.selectedSalesDocument) point = null;
  return point;
}

/** The key takes its own name back only from here: whoever opened the receipt from elsewhere has named it. */
export function labelWayBack(): void {
  const bar = $('#salesSelectedDocument');
  const key = $('#backToSalesDocuments');
  const leadsToDetails = returnPoint() !== null && shown.isReceipt;
  const didLeadThere = bar?.classList.contains('returns-to-sales-details') ?? false;
  bar?.classList.toggle('returns-to-sales-details', leadsToDetails);
  if (leadsToDetails) key?.replaceChildren('← 返回销售明细');
  else if (didLeadThere) key?.replaceChildren('← 返回销售单据');
}

async function openReceipt({ target }: Event): Promise<void> {
  const key = target instanceof Element ? target.closest<HTMLButtonElement>('[data-detail-receipt]') : null;
  const line = key && !key.disabled ? shown.details?.items[Number(key.dataset.detailReceipt)] : undefined;
  const control = window.VarnoSalesDetailsControl;
  if (!key || !line?.receipt_no || !control) return;
  const own: ReturnPoint = {
    scope: salesScope(),
    snapshot: control.capture(),
    scrollY,
    products: new Map(shown.products),
    receipt: null,
  };
  point = own;
  key.disabled = true;
  try {
    const opening = control.openReceipt(line);
    scrollTo({ top: 0, behavior: 'instant' });
    $('#backToSalesDocuments')?.focus();
    await opening;
  } catch (error) {
    if (point === own) point = null;
    key.disabled = false;
    control.error(connectionErrorText(error));
  }
}

function goBack(event: MouseEvent): void {
  const before = returnPoint();
  point = null;
  if (!before) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  shown.generation += 1;
  shown.products = new Map(before.products);
  shown.keepsProducts = true;
  window.VarnoSalesDetailsControl?.restore(before.snapshot);
  // The cards' texts are fitted first, which moves what stands below them.
  requestAnimationFrame(() => requestAnimationFrame(() => scrollTo({ top: before.scrollY, behavior: 'instant' })));
}

export function followReceipts(cards: HTMLElement): void {
  cards.addEventListener('click', (event) => void openReceipt(event));
}

/** Before the page's own way back. */
export function startWayBack(): void {
  for (const key of ['#backToSalesDocuments', '#clearSalesDocumentSelection']) {
    $(key)?.addEventListener('click', goBack, { capture: true });
  }
}
