import { $ } from '../core/dom';
import { state } from '../core/state';
import { applyInquiryTablePreferences, marketTable } from './columns-table';
import { drawRows } from './result-rows-drawing';
import { emptyRow, productRows, rowSettings, spacerRow } from './result-rows-markup';
import { windowsMarketWindow } from './viewport';

/** The desktop shell holds the whole catalogue and draws the rows that can be seen. */

const usualHeight = 700;
/** Narrow windows show shelf labels: one of them with the gap below it. */
const labelHeight = 85;

function rowHeight(): number {
  return matchMedia('(max-width: 760px)').matches ? labelHeight : state.marketVirtualRowHeight;
}

/** The box in which the table scrolls, wherever the table lies at the time. */
export function resultScroller(): HTMLElement | null {
  return marketTable()?.closest<HTMLElement>('.market-table-wrap') ?? null;
}

export function renderWindowsMarketViewport(): void {
  const body = $('#marketSearchBody');
  if (!body || window.VarnoBatchPriceWorkspace?.isActive()) return;
  const { marketDisplayRows: rows, marketVirtualOverscan: overscan } = state;
  const height = rowHeight();
  const scroller = resultScroller();
  const [start, end] = windowsMarketWindow(
    rows.length,
    scroller?.scrollTop ?? 0,
    scroller?.clientHeight || usualHeight,
    height,
    overscan,
  );
  const settings = rowSettings();
  const drawn = rows.slice(start, end).map(productRows(settings));
  const markup =
    rows.length > 0
      ? [...spacerRow(start * height), ...drawn, ...spacerRow((rows.length - end) * height)]
      : [emptyRow()];
  drawRows(body, markup, settings.preferences);
  applyInquiryTablePreferences();
}

/** Scrolls no further than needed; the heads cover the top of the box. */
export function showWindowsRow(index: number): void {
  const scroller = resultScroller();
  if (!scroller) return;
  const top = index * rowHeight();
  const bottom = top + rowHeight();
  const height = scroller.clientHeight - (marketTable()?.tHead?.offsetHeight ?? 0);
  if (top < scroller.scrollTop) scroller.scrollTop = top;
  else if (bottom > scroller.scrollTop + height) scroller.scrollTop = bottom - height;
}
