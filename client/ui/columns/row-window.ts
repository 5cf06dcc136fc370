/** Which rows of a long table have to be drawn. */
export type RowRange = readonly [start: number, end: number];

/** Rows of one height in a scrolling box. */
export function windowsMarketWindow(
  count: number,
  scrolled: number,
  height: number,
  rowHeight = 38,
  overscan = 10,
): RowRange {
  const visible = Math.max(1, Math.ceil(Math.max(1, height) / rowHeight));
  const start = Math.max(0, Math.floor(Math.max(0, scrolled) / rowHeight) - overscan);
  return [start, Math.min(count, start + visible + 2 * overscan)];
}
