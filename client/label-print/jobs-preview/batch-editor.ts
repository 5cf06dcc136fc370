/*
 * Lets the user give single chosen products their own number of labels and, in the Android app,
 * their own kind. What is entered goes into `page.products.overrides`, which `copiesOf` and
 * `kindOf` ask before they fall back to the fields for all products. An accepted change clears the
 * preview, since other labels would come of it. `startBatchEditor` needs the markup in the page
 * already, because it binds to the elements it finds at that moment.
 */
import { type LabelProductRow, mostPrintedProducts } from '../../../contract/label-print';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { count } from '../../ui/numbers/amounts';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import { type LabelOverride, page } from '../workbench-state/page';
import { isSelected, selectedCount } from '../workbench-state/selection';
import { setStatus } from '../workbench-state/status';
import { copiesOf, readCopies } from './copies';
import { clearPreview } from './preview';
import { kindOf, kindOptions, readKind } from './template-kinds';

const editor = (): HTMLDetailsElement | null => $('.lp-batch-editor');

function lineOf({ barcode, name, specification, unit }: LabelProductRow): Markup {
  const size = specification ? ` · ${storedDecimal(specification)} ${unit}` : '';
  return html`<li class="lp-batch-line" data-barcode="${barcode}">
    <p><b class="one-line" title="${name}">${name || barcode}</b><span class="one-line">${barcode}${size}</span></p>
    ${isAndroidApp() && html`<select class="box" aria-label="${name || barcode}的价签">${kindOptions(kindOf(barcode))}</select>`}
    <input class="box" inputmode="numeric" maxlength="3" value="${copiesOf(barcode)}" aria-label="${name || barcode}的张数">张
  </li>`;
}

/** Each chosen product with its own number of labels; drawn while somebody looks at it. */
export function renderBatchEditor(): void {
  const root = editor();
  const chosen = selectedCount();
  // More can't be printed at once.
  const rows = page.products.rows.filter(({ barcode }) => isSelected(barcode)).slice(0, mostPrintedProducts);
  const heading = $('#lpSelected');
  // With 30 chosen and 20 of them loaded, 20 is less than 30 and the heading says that 20 are
  // listed. With 600 chosen and 500 listed nothing is added, as the limit is 500 too.
  const others = rows.length < Math.min(chosen, mostPrintedProducts) ? `，这里列出 ${rows.length} 件` : '';
  if (heading) heading.textContent = `本批已选 ${count(chosen)} 件${others}`;
  // A closed editor gets no lines. Opening it fires `toggle`, which comes back here and draws
  // them.
  setHtml(root?.querySelector('ul'), html`${root?.open && rows.map(lineOf)}`);
  if (root) root.hidden = chosen === 0;
}

function override(barcode: string, changes: LabelOverride): void {
  const { overrides } = page.products;
  // The earlier entry is spread first, so a new number keeps the kind chosen before, and the other
  // way round.
  overrides.set(barcode, { ...overrides.get(barcode), ...changes });
  clearPreview();
}

function changeCopies(barcode: string, field: HTMLInputElement): void {
  const copies = readCopies(field.value);
  if (copies === null) {
    // The refused text gives way to the number that still counts, or to nothing if the field for
    // all is unreadable too. The override and the preview stay as they were.
    field.value = `${copiesOf(barcode) ?? ''}`;
    setStatus('每件张数应为1至100。', true);
    return;
  }
  override(barcode, { copies });
}

function followLine({ target }: Event): void {
  const barcode = target instanceof Element && target.closest<HTMLElement>('.lp-batch-line')?.dataset.barcode;
  if (!barcode) return;
  if (target instanceof HTMLInputElement) changeCopies(barcode, target);
  if (target instanceof HTMLSelectElement) override(barcode, { template_kind: readKind(target.value) });
}

/** What is chosen for all products holds for all of them. */
function changeAll(member: keyof LabelOverride): void {
  // Only the one member goes: a new number for all leaves the kinds of single products alone.
  for (const own of page.products.overrides.values()) delete own[member];
  clearPreview();
  renderBatchEditor();
}

export function startBatchEditor(): void {
  $('#lpCopies')?.addEventListener('input', () => changeAll('copies'));
  $('#lpBatchTemplateAll')?.addEventListener('change', () => changeAll('template_kind'));
  editor()?.addEventListener('toggle', renderBatchEditor);
  // `change` bubbles, so this one listener also serves lines that are drawn later.
  editor()?.addEventListener('change', followLine);
}
