/*
 * Turns the points of a sales trend into what the chart needs before any drawing: the two axis
 * maxima and the texts beside and below the plot. `trendSeries` fixes the maxima from the drawable
 * points, and `countLabels` later reads them against the current view. `timeLabels` picks which
 * times fit at the current zoom. Nothing here touches the page.
 */
import type { SalesPoint, SalesTrend } from '../../../contract/sales';
import { quantity } from '../../ui/numbers/amounts';
import { type SalesChartAxis, type SalesChartViewport, salesTrendAxis } from '../charts/axes';

/** A list of points as one chart shows it. */
export interface TrendSeries {
  /**
   * All points, drawable or not: the index of a point may serve as its position.
   */
  readonly points: readonly SalesPoint[];
  readonly axis: SalesChartAxis;
  /** What stands at the top of the axis of receipts, always a multiple of four. */
  readonly countMaximum: number;
}

/**
 * A missing `is_loaded` counts as loaded; only an explicit `false` rules the point out.
 */
export const isDrawable = (point: SalesPoint): boolean =>
  !point.is_future &&
  !point.is_boundary &&
  point.is_loaded !== false &&
  isNumber(point.sale_amount) &&
  isNumber(point.receipt_count);

/**
 * `null` is ruled out by hand because `Number(null)` is 0 and would pass as a sale of nothing.
 * Numbers sent as text do pass, so users convert with `Number`.
 */
const isNumber = (value: unknown): boolean => value !== null && value !== undefined && Number.isFinite(Number(value));

/**
 * The 1 in both maxima keeps the axes above zero when no point is drawable. Receipts are rounded
 * up to a multiple of four so that five lines fall on whole numbers: 9 becomes 12.
 */
export function trendSeries(points: readonly SalesPoint[]): TrendSeries {
  const drawable = points.filter(isDrawable);
  const amounts = drawable.map(({ sale_amount }) => Number(sale_amount));
  const counts = drawable.map(({ receipt_count }) => Number(receipt_count));
  return {
    points,
    axis: salesTrendAxis(Math.max(1, ...amounts)),
    countMaximum: Math.max(4, Math.ceil(Math.max(1, ...counts) / 4) * 4),
  };
}

export const positionOf = ({ position }: SalesPoint, index: number): number => position ?? index;

/** "2,5万" and "2000万", or the plain value below ten thousand. */
export function amountLabel(value: number): string {
  // The points dropped here separate thousands; the decimal comma stays. 20 million gives "2.000",
  // then "2000万".
  return Math.abs(value) >= 10_000
    ? `${quantity(value / 10_000, { atMost: 2 }).replaceAll('.', '')}万`
    : quantity(value, { atMost: 2 });
}

/** From the bottom to the top. */
export function countLabels({ axis, countMaximum }: TrendSeries, { yMinimum, ySpan }: SalesChartViewport): string[] {
  // Each line's amount is taken as a share of the axis and applied to the receipts, the reverse of
  // `countY`. With a maximum of 12 and the lower half in view, the texts stand for 0, 1.5, 3, 4.5
  // and 6, hence the one decimal.
  return [0, 1, 2, 3, 4].map((line) =>
    quantity(((yMinimum + (ySpan * line) / 4) / axis.maximum) * countMaximum, { atMost: 1 }),
  );
}

export type Granularity = SalesTrend['granularity'];

/** What a point is about: "10:00—11:00", "2026-03-09", "2026-03". */
export function timeText({ starts_at, ends_at, hour_label, date }: SalesPoint, granularity: Granularity): string {
  if (granularity === 'month') return date?.slice(0, 7) ?? '';
  if (granularity === 'day') return date ?? '';
  return starts_at && ends_at ? `${clock(starts_at)}—${clock(ends_at)}` : (hour_label ?? '');
}

/**
 * Takes the last five characters, so the time must end in hours and minutes, as "2026-03-09T10:30"
 * does.
 */
const clock = (time: string): string => time.slice(-5);

/**
 * Shorter than `timeText`, for the axis: "2026-03-09" gives "03/09" by day and "26年3月" by month.
 */
function axisText({ hour_label, date = '' }: SalesPoint, granularity: Granularity): string {
  if (granularity === 'hour') return hour_label ?? '';
  // Over two years every month comes twice.
  if (granularity === 'month') return `${date.slice(2, 4)}年${Number(date.slice(5, 7))}月`;
  return date.slice(5).replace('-', '/');
}

interface TimeLabel {
  readonly text: string;
  readonly x: number;
}

/** Those that fit beside one another; the last one always does. */
export function timeLabels(
  points: readonly SalesPoint[],
  { zoomX, xMinimum, xMaximum }: SalesChartViewport,
  {
    granularity,
    compactChart,
    x,
  }: { granularity: Granularity; compactChart: boolean; x: (position: number) => number },
): TimeLabel[] {
  // Zooming in lowers the stride: 24 points give 3 at first and 1 at a zoom of 3.
  const stride = Math.max(1, Math.ceil(points.length / ((compactChart ? 8 : 11) * zoomX)));
  const gap = compactChart ? 86 : 64;
  const last = points.length - 1;
  const kept: TimeLabel[] = [];
  for (const [index, point] of points.entries()) {
    const position = positionOf(point, index);
    // The small margin keeps a point on the very edge from being lost to rounding.
    if (position < xMinimum - 0.0001 || position > xMaximum + 0.0001) continue;
    if (index % stride !== 0 && index !== last) continue;
    const label = { text: axisText(point, granularity), x: x(position) };
    // Asked anew each time, since `kept` changes. An empty list counts as free, which also ends
    // the loop below.
    const isFree = (): boolean => label.x - (kept.at(-1)?.x ?? Number.NEGATIVE_INFINITY) >= gap;
    // The last point pushes out earlier labels until it has room, but only if it is in view.
    if (index === last) while (!isFree()) kept.pop();
    if (isFree()) kept.push(label);
  }
  return kept;
}
