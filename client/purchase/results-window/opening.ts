/*
 * Opens the shop's product from a pressed name cell and puts the focus back on that row when the
 * editor closes. Listeners on `#resultsBody` also serve rows that are drawn later, since window.ts
 * keeps replacing them. A press goes through `openProduct` to the app bridge; if that succeeds,
 * `comeBackTo` waits for the dialog to close. Arrow keys move between names without opening
 * anything.
 */
import { connectionErrorText } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { hasPhoneShell, isAndroidApp, isWindowsFullCatalogMode } from '../../core/host/mode';
import { editorDialog } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import type { PurchaseTableRow } from '../services';
import { barcodeOf, editableBarcode, nameCell } from './product-edit';
import { markOpened, offerProductEdit, revealRow, shownRows } from './window';

/** From a row into its product and back to the same row. Only our own programs change products from here. */

const hints = {
  phone: '点商品名，编辑本店商品',
  desktop: '双击编辑本店商品（也可按 Enter）',
};

let isOpening = false;

function pressedCell({ target }: Event): HTMLElement | null {
  const cell = target instanceof Element ? target.closest<HTMLElement>('[data-purchase-column]') : null;
  return cell?.dataset.purchaseColumn === 'database_name' ? cell : null;
}

const rowOf = (cell: Element | null): HTMLElement | null =>
  cell?.closest<HTMLElement>('[data-purchase-row-id]') ?? null;

async function openProduct(event: Event): Promise<void> {
  const cell = pressedCell(event);
  const row = rowOf(cell);
  const barcode = barcodeOf(row);
  // `isOpening` is set before the await, so a second Enter or click meanwhile is dropped.
  if (!cell || !row || !barcode || isOpening) return;
  const bridge = window.LumatraAppBridge;
  if (!bridge?.editPurchaseProduct) {
    services.notice('商品编辑还没有准备好，请刷新页面后再试', true);
    return;
  }
  event.preventDefault();
  isOpening = true;
  cell.ariaBusy = 'true';
  try {
    if (await bridge.editPurchaseProduct(barcode)) comeBackTo(row);
  } catch (error) {
    bridge.notice(`商品没有打开：${connectionErrorText(error)}`, true);
  } finally {
    cell.ariaBusy = null;
    isOpening = false;
  }
}

function comeBackTo({ dataset: { purchaseRowId: id = '' } }: HTMLElement): void {
  markOpened(id);
  // The index is looked up at closing time, as rows may have been sorted or redrawn; an id that is
  // gone gives -1 and moves no focus.
  editorDialog()?.addEventListener('close', () => focusRow(indexOf(id)), { once: true });
}

const indexOf = (id: string | undefined): number => shownRows().findIndex((row) => String(row.id) === id);

function focusRow(index: number): void {
  nameCell(revealRow(index))?.focus({ preventScroll: true });
}

const isWithoutProduct = (row: PurchaseTableRow | undefined): boolean =>
  row !== undefined && editableBarcode(row) === '';

const steps: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };

/** On to the next row that leads somewhere. */
function handleKey(event: KeyboardEvent): void {
  // A held Enter repeats and must not open the product again.
  if (event.key === 'Enter' && !event.repeat) void openProduct(event);
  const row = rowOf(pressedCell(event));
  const step = steps[event.key];
  if (!row || !step) return;
  event.preventDefault();
  let index = indexOf(row.dataset.purchaseRowId) + step;
  // Ends beyond the list too: an index without a row isn't skipped, and `revealRow` answers null
  // for it.
  while (isWithoutProduct(shownRows()[index])) index += step;
  focusRow(index);
}

export function startProductEdit(): void {
  const isPhone = isAndroidApp() || hasPhoneShell();
  if (!isPhone && !isWindowsFullCatalogMode()) return;
  // Without this hint window.ts leaves names unfocusable, so it must be set before rows are drawn.
  offerProductEdit(isPhone ? hints.phone : hints.desktop);
  const body = $('#resultsBody');
  body?.addEventListener(isPhone ? 'click' : 'dblclick', (event) => void openProduct(event));
  body?.addEventListener('keydown', handleKey);
}
