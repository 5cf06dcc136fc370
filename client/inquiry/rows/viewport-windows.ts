import { $ } from '../../core/dom';
import { state } from '../../core/state';
import { windowsMarketWindow } from '../../ui/columns/row-window';
import { applyInquiryTablePreferences, marketTable } from '../columns/table';
import { drawRows } from './drawing';
import { productRows, rowSettings, spacerRow } from './markup';
import { messageRows } from './message';

/** The desktop shell holds the whole catalogue and draws the rows that can be seen. */

const usualHeight = 700;
/** Between the shelf labels that narrow windows show in place of rows. */
const labelGap = 7;
/** A label with the gap below it: all are of one height, which depends on the chosen columns. */
let labelHeight = 85;

const showsLabels = (): boolean => matchMedia('(max-width: 760px)').matches;
const rowHeight = (): number => (showsLabels() ? labelHeight : state.marketVirtualRowHeight);

/** Takes over how high the labels turned out; answers whether that is news. */
function measureLabels(drawn: readonly HTMLElement[]): boolean {
  const label = showsLabels() && drawn.find((row) => row.matches('[data-market-row]'));
  const height = label ? label.offsetHeight + labelGap : 0;
  if (height <= labelGap || height === labelHeight) return false;
  labelHeight = height;
  return true;
}

/** The box in which the table scrolls, wherever the table lies at the time. */
export function resultScroller(): HTMLElement | null {
  return marketTable()?.closest<HTMLElement>('.market-table-wrap') ?? null;
}

/** Draws the rows around the place to which the list is scrolled, at most once a frame. */
export function scheduleWindowsMarketViewport(): void {
  state.marketVirtualFrame ||= requestAnimationFrame(() => {
    state.marketVirtualFrame = 0;
    if (isOutOfDrawnRows()) renderNewWindowsResults();
    else renderWindowsMarketViewport();
  });
}

let drawnRows: readonly [start: number, end: number] = [0, 0];

/** The list was pulled so far that nothing on screen is left of what was drawn. */
function isOutOfDrawnRows(): boolean {
  if (state.marketDisplayRows.length === 0) return false;
  const first = (resultScroller()?.scrollTop ?? 0) / rowHeight();
  return first < drawnRows[0] || first >= drawnRows[1];
}

/** Whoever types or scrolls far waits only for the rows that can be seen; those around them come a frame later. */
export function renderNewWindowsResults(): void {
  renderWindowsMarketViewport(1);
  scheduleWindowsMarketViewport();
}

export function renderWindowsMarketViewport(overscan = state.marketVirtualOverscan): void {
  const body = $('#marketSearchBody');
  if (!body || window.VarnoBatchPriceWorkspace?.isActive()) return;
  const { marketDisplayRows: rows } = state;
  const height = rowHeight();
  const scroller = resultScroller();
  const [start, end] = windowsMarketWindow(
    rows.length,
    scroller?.scrollTop ?? 0,
    scroller?.clientHeight || usualHeight,
    height,
    overscan,
  );
  drawnRows = [start, end];
  const settings = rowSettings();
  const gap = showsLabels() ? labelGap : 0;
  const markup =
    rows.length > 0
      ? [
          ...spacerRow(start * height - gap),
          ...rows.slice(start, end).map(productRows(settings)),
          ...spacerRow((rows.length - end) * height - gap),
        ]
      : messageRows(settings.preferences);
  const drawn = drawRows(body, markup, settings.preferences);
  applyInquiryTablePreferences();
  if (measureLabels(drawn)) renderWindowsMarketViewport(overscan);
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
