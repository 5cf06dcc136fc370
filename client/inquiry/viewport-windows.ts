import { $ } from '../core/dom';
import { state } from '../core/state';
import { applyInquiryTablePreferences, marketTable } from './columns-table';
import { drawRows } from './result-rows-drawing';
import { emptyRow, productRows, rowSettings, spacerRow } from './result-rows-markup';
import { windowsMarketWindow } from './viewport';

/** The desktop shell holds the whole catalogue and draws the rows that can be seen. */

const usualHeight = 700;

/** The box in which the table scrolls, wherever the table lies at the time. */
export function resultScroller(): HTMLElement | null {
  return marketTable()?.closest<HTMLElement>('.market-table-wrap') ?? null;
}

export function renderWindowsMarketViewport(): void {
  const body = $('#marketSearchBody');
  if (!body || window.VarnoBatchPriceWorkspace?.isActive()) return;
  const { marketDisplayRows: rows, marketVirtualRowHeight: rowHeight, marketVirtualOverscan: overscan } = state;
  const scroller = resultScroller();
  const [start, end] = windowsMarketWindow(
    rows.length,
    scroller?.scrollTop ?? 0,
    scroller?.clientHeight || usualHeight,
    rowHeight,
    overscan,
  );
  const settings = rowSettings();
  const drawn = rows.slice(start, end).map(productRows(settings));
  const markup =
    rows.length > 0
      ? [...spacerRow(start * rowHeight), ...drawn, ...spacerRow((rows.length - end) * rowHeight)]
      : [emptyRow()];
  drawRows(body, markup, settings.preferences);
  applyInquiryTablePreferences();
}

/** Scrolls no further than needed; the heads cover the top of the box. */
export function showWindowsRow(index: number): void {
  const scroller = resultScroller();
  if (!scroller) return;
  const top = index * state.marketVirtualRowHeight;
  const bottom = top + state.marketVirtualRowHeight;
  const height = scroller.clientHeight - (marketTable()?.tHead?.offsetHeight ?? 0);
  if (top < scroller.scrollTop) scroller.scrollTop = top;
  else if (bottom > scroller.scrollTop + height) scroller.scrollTop = bottom - height;
}
