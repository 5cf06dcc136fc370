/*
 * Draws the workspace's products into the inquiry's table and keeps ticks, page buttons and focus
 * in step with the batch state. renderBatchList is called after a change of that state: it gathers
 * the listed and chosen products, lets the inquiry sort them, and rebuilds the rows only if they
 * differ from those on screen. Ticks and pages are brought up to date in either case, then the
 * columns are applied and the names fitted.
 */
import type { InquiryRow } from '../../../contract/inquiry';
import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { $, html, type Markup, rawHtml, setHtml } from '../../core/dom';
import { blank } from '../../ui/look/blank';
import { icon } from '../../ui/look/icons';
import { batch } from '../batch-changes-state/workspace';
import { scheduleNameFitting } from './name-fitting';

/** The products found, in the inquiry's own table. */

export const pageSize = 50;

/** Whatever else was found meanwhile, what the user has chosen stays in view. */
export function listedBatchBarcodes(): string[] {
  // The set keeps the first place of a barcode: A and B listed with B and C chosen gives A, B, C.
  // A barcode whose product is not held is left out.
  return [...new Set([...batch.listed, ...batch.selected])].filter((barcode) => batch.products.has(barcode));
}

const tableBody = (): HTMLElement | null => $('#marketSearchBody');

/** What each row on screen was made from: while only the ticks change, the rows stay. */
const madeFrom = new WeakMap<Element, InquiryRow>();

function checkbox({ barcode, name }: InquiryRow): Markup {
  return html`<label class="tick batch-choice"><input
    type="checkbox" data-batch-select="${barcode}" aria-label="选择 ${name || barcode}"
  ><i>${rawHtml(icon('check'))}</i></label>`;
}

/** Only the workspace answers a press on it: the inquiry knows its rows by their barcodes. */
function takeOverRow(element: HTMLTableRowElement, row: InquiryRow): void {
  element.removeAttribute('data-barcode');
  element.dataset.batchListed = String(row.barcode);
  // In a hidden cell the checkbox could not be reached, so the name column is used only while
  // visible; otherwise the first visible cell gets it.
  const cells = [...element.cells].filter((cell) => !cell.matches('.inquiry-column-hidden'));
  const cell = cells.find(({ dataset }) => dataset.columnKey === 'name') ?? cells[0];
  cell?.classList.add('batch-choice-cell');
  cell?.insertAdjacentHTML('afterbegin', checkbox(row).text);
  madeFrom.set(element, row);
}

function drawRows(body: HTMLElement, rows: readonly InquiryRow[]): void {
  setHtml(body, rawHtml(rows.map((row) => inquiry.renderRow(row)).join('')));
  // Rows and elements are matched by position, which holds as long as renderRow gives one table
  // row for each product.
  for (const [index, element] of [...body.querySelectorAll<HTMLTableRowElement>(':scope > tr')].entries()) {
    const row = rows[index];
    if (row) takeOverRow(element, row);
  }
}

function drawNoRows(body: HTMLElement): void {
  const columns = inquiry.tablePreferences().columns.filter(({ visible }) => visible).length;
  const message = blank(
    'blank',
    '先找出要修改的商品',
    '在上面扫码、查询或选分类，再勾选要一起修改的，一次最多 50 件。',
  );
  // A colspan must be at least 1, even when no column is visible.
  setHtml(body, html`<tr class="inquiry-message"><td colspan="${Math.max(1, columns)}">${message}</td></tr>`);
}

/**
 * Products are compared as objects, not by content: one that was read again replaces the old
 * object and so is drawn anew. An empty list never counts as drawn, so its message is written each
 * time.
 */
const isDrawn = (body: HTMLElement, rows: readonly InquiryRow[]): boolean =>
  rows.length > 0 &&
  body.children.length === rows.length &&
  rows.every((row, index) => madeFrom.get(body.children[index] ?? body) === row);

export const choiceBoxes = (): HTMLInputElement[] => [
  ...document.querySelectorAll<HTMLInputElement>('#marketSearchBody [data-batch-select]'),
];

function markChosen(): void {
  for (const box of choiceBoxes()) {
    const isChosen = batch.selected.has(box.dataset.batchSelect ?? '');
    box.checked = isChosen;
    // While the workspace is busy the choice can't be changed.
    box.disabled = batch.busy;
    const row = box.closest('tr');
    row?.setAttribute('aria-selected', String(isChosen));
    row?.classList.toggle('batch-chosen', isChosen);
  }
  $('#batchSelectedCount')?.replaceChildren(String(batch.selected.size));
}

function showPages(): void {
  const pages = $('.batch-workspace-pages');
  if (!pages) return;
  const { lastQuery, pageOffset, hasMore, busy } = batch;
  pages.hidden = !lastQuery && pageOffset === 0 && !hasMore;
  // Pages are counted from 1: an offset of 100 with 50 to a page is page 3.
  pages.querySelector('[data-batch-page]')?.replaceChildren(`第 ${Math.floor(pageOffset / pageSize) + 1} 页`);
  const [previous, next] = pages.querySelectorAll('button');
  if (previous) previous.disabled = busy || pageOffset === 0;
  if (next) next.disabled = busy || !hasMore;
}

export function renderBatchList({ fromTop = false } = {}): void {
  const body = tableBody();
  if (!body || !batch.active) return;
  const rows = inquiry.sortRows(listedBatchBarcodes().flatMap((barcode) => batch.products.get(barcode) ?? []));
  if (!isDrawn(body, rows)) {
    // Rebuilding the rows removes the focused checkbox, so its barcode is noted first and the new
    // checkbox with the same barcode gets the focus, without the page jumping.
    const focused = document.activeElement?.getAttribute('data-batch-select');
    if (rows.length > 0) drawRows(body, rows);
    else drawNoRows(body);
    if (focused)
      choiceBoxes()
        .find(({ dataset }) => dataset.batchSelect === focused)
        ?.focus({ preventScroll: true });
  }
  // This has to follow the drawing, since new checkboxes come without a tick.
  markChosen();
  showPages();
  inquiry.applyTablePreferences();
  scheduleNameFitting();
  // On a phone the page scrolls, elsewhere the table.
  if (fromTop) for (const scroller of [body.closest('.market-table-wrap'), window]) scroller?.scrollTo(0, 0);
}
