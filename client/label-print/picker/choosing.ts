/*
 * Turns ticks, presses on rows and heads, page buttons and scrolling into changes of
 * `page.products` and has what they touch drawn again. The choice is recorded in one of two ways:
 * while `allSelected` is true, `excluded` holds the exceptions, otherwise `selected` holds the
 * chosen barcodes. Each change of the choice clears the label preview. Where the whole list is
 * there, turning a page only moves an index; a narrow window may first have to read the next page.
 */
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { labelPrintColumns } from '../picker-table/columns';
import { renderLabelProducts, shownPage } from '../picker-table/list';
import { rowsInOrder, sortLabelsBy } from '../picker-table/order';
import { drawVisibleRows } from '../picker-table/visible-rows';
import { hasWholeList } from '../workbench-state/layout';
import { page } from '../workbench-state/page';
import { isSelected } from '../workbench-state/selection';
import { runPageTask } from '../workbench-state/tasks';
import { readPage, rowsOf } from './reading';

/** Which products of the list get a label, and what of the list is on screen. */

function choose(barcode: string, isChosen: boolean): void {
  const { allSelected, excluded, selected, overrides } = page.products;
  // With everything chosen, unticking A adds it to `excluded`, and ticking it again deletes it
  // there. With `allSelected` false the same two steps work on `selected`, the other way round.
  if (allSelected === isChosen) (allSelected ? excluded : selected).delete(barcode);
  else (allSelected ? excluded : selected).add(barcode);
  if (!isChosen) overrides.delete(barcode);
  services.clearLabelPreview();
  services.renderLabelBatch();
}

function chooseAll(allSelected: boolean): void {
  const { products } = page;
  products.allSelected = allSelected;
  // Both sets are emptied, or exceptions from an earlier choice would come back with the next
  // switch.
  products.selected.clear();
  products.excluded.clear();
  if (!allSelected) products.overrides.clear();
  services.clearLabelPreview();
  renderLabelProducts();
}

/** As many of the chosen products as fit into one batch, in the order of the table; the others are chosen again later. */
export function chooseFirst(most: number): void {
  const { rows, selected, excluded, overrides } = page.products;
  // Worked out before the lines below empty the sets that record the choice. With room for two of
  // A, B and C, A and B stay chosen and C loses its override.
  const chosen = rowsInOrder(rows)
    .map(({ barcode }) => barcode)
    .filter(isSelected);
  page.products.allSelected = false;
  excluded.clear();
  selected.clear();
  for (const barcode of chosen.slice(0, most)) selected.add(barcode);
  for (const barcode of chosen.slice(most)) overrides.delete(barcode);
  services.clearLabelPreview();
  renderLabelProducts();
}

function followTick({ target }: Event): void {
  const barcode = target instanceof HTMLInputElement ? target.dataset.labelCode : undefined;
  if (barcode === undefined || !(target instanceof HTMLInputElement)) return;
  // The row is marked in place, as `choose` has only the batch drawn again, not the list.
  target.closest('tr, li')?.classList.toggle('chosen', target.checked);
  choose(barcode, target.checked);
}

function sortBy(key: string): void {
  const column = labelPrintColumns.find((each) => each.key === key);
  if (!column) return;
  sortLabelsBy(column.key);
  // Another order puts other products on each page, so the table starts again from the first.
  page.products.tablePage = 0;
  renderLabelProducts();
}

/** The whole row chooses its product; its heads put the table in order. */
function followPress({ target }: MouseEvent): void {
  if (!(target instanceof Element)) return;
  const head = target.closest<HTMLElement>('[data-label-sort]');
  if (head) sortBy(head.dataset.labelSort ?? '');
  else if (!target.closest('label')) target.closest('tr, li')?.querySelector<HTMLElement>('[data-label-code]')?.click();
}

/** A narrow window reads a page when it is turned to for the first time. */
async function readNextPage(): Promise<void> {
  const { products } = page;
  const cursor = products.pages[products.pageIndex]?.next_cursor;
  if (!cursor || !products.query) return;
  if (!products.pages[products.pageIndex + 1]) {
    const next = await readPage(products.query, cursor);
    // Another list took this one's place during the reading, so the answer is dropped.
    if (page.products !== products) return;
    products.pages.push(next);
    products.rows = rowsOf(products.pages);
    // Each barcode keeps the id of the query that found it.
    for (const { barcode } of next.items) products.queryOf.set(barcode, next.query_id);
  }
  products.pageIndex += 1;
}

function showPage(): void {
  $('#lpRows')?.scrollTo({ top: 0 });
  renderLabelProducts();
}

async function turnNarrowPage(step: -1 | 1): Promise<void> {
  if (step > 0) await readNextPage();
  else page.products.pageIndex = Math.max(0, page.products.pageIndex - 1);
  showPage();
}

function turnPage(step: -1 | 1): void {
  if (!hasWholeList()) {
    void runPageTask(() => turnNarrowPage(step));
    return;
  }
  // Only the lower end is checked here; `updatePickerControls` turns the next button off on the
  // last page.
  page.products.tablePage = Math.max(0, shownPage().index + step);
  showPage();
}

function followScrolling(box: HTMLElement | null): void {
  if (!box) return;
  // However many scroll events come before the next frame, they lead to one drawing.
  let isDue = false;
  const draw = () => {
    if (isDue) return;
    isDue = true;
    requestAnimationFrame(() => {
      isDue = false;
      drawVisibleRows(box);
    });
  };
  box.addEventListener('scroll', draw);
  // It also becomes larger when somebody comes back from another sub-page.
  new ResizeObserver(draw).observe(box);
}

/**
 * The listeners sit on the box, not on rows, so rows drawn later are covered. Call it once: the
 * page buttons would get a second listener.
 */
export function startChoosing(): void {
  followScrolling($('#lpRows'));
  $('#lpRows')?.addEventListener('change', followTick);
  $('#lpRows')?.addEventListener('click', followPress);
  $('#lpSelectAll')?.addEventListener('click', () => chooseAll(true));
  $('#lpSelectNone')?.addEventListener('click', () => chooseAll(false));
  $('#lpPreviousPage')?.addEventListener('click', () => turnPage(-1));
  $('#lpNextPage')?.addEventListener('click', () => turnPage(1));
}
