/*
 * Works out which products are on show and draws them, with the page count below. Rows come either
 * from the whole list, sorted and cut here, or from the pages as they were read. A wide window
 * gets the table, a narrow one a plain list or the phone's shelf labels. After each drawing the
 * batch and the controls are brought up to date, so other code calls the renderer once the page
 * state has changed.
 */
import type { LabelProductRow } from '../../../contract/label-print';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { blank } from '../../ui/look/blank';
import { count, money } from '../../ui/numbers/amounts';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import { hasPhonePage, hasWholeList, isWideLayout } from '../workbench-state/layout';
import { page } from '../workbench-state/page';
import { isSelected } from '../workbench-state/selection';
import { waitingWord } from './columns';
import { rowsInOrder } from './order';
import { phoneList } from './phone-list';
import { readLabelTableSettings } from './settings';
import { labelRowMaker, labelTable, labelTick } from './table';
import { fillTable, showTableRow } from './visible-rows';

/** Draws the products: a table, or in a narrow window a plain list. */

const tableRows = 200;

/** Where there are no products. */
function message(): Markup {
  const { result, reading, query } = page.products;
  // The first case that fits wins. A failed start is asked for before reading, or it could look as
  // if the list were still on its way.
  if (page.initialisationFailed) return blank('failed', '没有读到商品', '请检查连接，再点上面的“重新加载”。');
  if (reading === 'running' || !page.initialised)
    return html`<p class="lp-reading"><i class="busy-ring"></i>正在读取商品…</p>`;
  if (reading === 'failed') return blank('failed', '没有读到商品', '请检查连接，再点上面的“全部待打印”。');
  if (!result) return blank('blank', '还没有加载商品', '点上面的“加载”，或者查找要打印的商品。');
  if (query?.pending_only)
    return blank('blank', '没有等待打印的商品', '新商品和改过价格的商品会自动出现在这里。要打印别的商品，在上面查找。');
  return blank('blank', '没有符合条件的商品。');
}

/**
 * Made anew for each drawing; the page state isn't changed by it.
 */
interface ListPage {
  rows: readonly LabelProductRow[];
  /** Counted from 0. */
  index: number;
  /** How many there are. */
  pages: number;
  isLast: boolean;
}

/** What the window shows of the list. */
export function shownPage(): ListPage {
  const { rows, result, query, pages, pageIndex, tablePage } = page.products;
  if (!hasWholeList()) {
    const shown = pages[pageIndex];
    // A page that isn't there has no cursor either, so it counts as the last and shows no rows.
    const isLast = !shown?.next_cursor;
    // On the last page the count is known from its place. Before that it is estimated from the
    // total: 230 products at a limit of 100 make 3 pages.
    const all = isLast ? pageIndex + 1 : Math.ceil((result?.total ?? 0) / (query?.limit ?? 1));
    return { rows: shown?.items ?? [], index: pageIndex, pages: all, isLast };
  }
  // An empty list still has one page, so that the label reads 1 / 1.
  const all = Math.max(1, Math.ceil(rows.length / tableRows));
  // The list may have become shorter since the page was chosen: with 230 rows left, index 4 is
  // brought back to 1.
  const index = Math.min(tablePage, all - 1);
  const start = index * tableRows;
  // Sorted before it is cut, so that the order runs through all pages and not just within one.
  const shown = rowsInOrder(rows).slice(start, start + tableRows);
  return { rows: shown, index, pages: all, isLast: index === all - 1 };
}

function narrowRow(row: LabelProductRow): Markup {
  const { barcode, name, specification, unit, retail_price, source_updated_at, label_pending } = row;
  const isChosen = isSelected(barcode);
  return html`<li${isChosen && html` class="chosen"`}>${labelTick(row, isChosen)}
    <p><b>${name || barcode}</b><span>${barcode} · ${storedDecimal(specification)} ${unit}</span><span>更新 ${displayInquiryUpdateDate(source_updated_at)}${label_pending && ` · ${waitingWord}`}</span></p>
    <strong>${money(retail_price)}</strong>
  </li>`;
}

function drawTable(place: HTMLElement, rows: readonly LabelProductRow[]): void {
  const settings = readLabelTableSettings();
  // The table's frame must stand before the rows are filled in; without rows it holds the message
  // instead.
  setHtml(place, labelTable(settings, rows.length === 0 && message()));
  if (rows.length > 0) fillTable(place, rows, labelRowMaker(settings, isSelected));
}

function drawNarrowList(place: HTMLElement, rows: readonly LabelProductRow[]): void {
  const list = hasPhonePage()
    ? phoneList
    : (narrow: typeof rows) => html`<ul class="lp-narrow">${narrow.map(narrowRow)}</ul>`;
  setHtml(place, rows.length > 0 ? list(rows) : message());
}

/** What has the focus in the list keeps it when the list is drawn anew. */
function keepFocus(place: HTMLElement, draw: () => void): void {
  // Noted before drawing, because the element itself is replaced and can only be found again by
  // its code or its column.
  const focused = document.activeElement;
  const { labelCode, labelSort } = focused instanceof HTMLElement && place.contains(focused) ? focused.dataset : {};
  draw();
  const same =
    (labelCode && `[data-label-code="${CSS.escape(labelCode)}"]`) || (labelSort && `[data-label-sort="${labelSort}"]`);
  // Without preventScroll the browser would move the list to the focused element at each drawing.
  if (same) place.querySelector<HTMLElement>(same)?.focus({ preventScroll: true });
}

/** After it was found elsewhere; it may stand on another page of the list. */
export function showProduct(barcode: string): void {
  const place = $('#lpRows');
  if (hasPhonePage()) {
    place
      ?.querySelector(`[data-label-code="${CSS.escape(barcode)}"]`)
      ?.closest('li')
      ?.scrollIntoView({ block: 'center' });
    return;
  }
  // On another page the index is -1 and nothing is scrolled.
  const index = shownPage().rows.findIndex((row) => row.barcode === barcode);
  if (place && index >= 0) showTableRow(place, index);
}

function showPages({ index, pages }: ListPage): void {
  const { result } = page.products;
  const label = $('#lpPageLabel');
  if (label) label.textContent = result ? `共 ${count(result.total)} 件 · 第 ${index + 1} / ${pages} 页` : '';
}

export function renderLabelProducts(): void {
  const place = $('#lpRows');
  if (!place) return;
  const shown = shownPage();
  // The layout is asked for at each drawing, so a window that has changed its width gets the other
  // form the next time.
  keepFocus(place, () => (isWideLayout() ? drawTable : drawNarrowList)(place, shown.rows));
  showPages(shown);
  services.renderLabelBatch();
  services.updateLabelControls();
}
