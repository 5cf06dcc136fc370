/*
 * Turns a scroll offset into the rows to draw, with up to 10 spare above.
 */
import type { PurchaseResultsWindow } from '../services';

/** From the first row to the one behind the last. */
export interface Range {
  readonly start: number;
  readonly end: number;
}

export const bounds: PurchaseResultsWindow['bounds'] = (total, scrolled, viewHeight, height = 48) => {
  const rowHeight = Math.max(1, height);
  const start = Math.max(0, Math.floor(Math.max(0, scrolled) / rowHeight) - 10);
  const end = Math.min(total, start + Math.ceil(Math.max(1, viewHeight) / rowHeight) + 22);
  // Scrolled far past 5 rows, start 177 becomes 5: an empty range.
  return { start: Math.min(start, total), end };
};
