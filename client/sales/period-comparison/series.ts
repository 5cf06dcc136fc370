/*
 * Turns a period comparison into what the chart, its list and its tooltip show: numbers for the
 * chosen metric, the value axis, texts, and rows in order of date. The functions keep no state and
 * lean on two shared rules: isCounted decides which points speak at all, and positionOf gives a
 * point's place on the time axis. Rows name their period by its index in the comparison, so
 * sorting them doesn't break the link to curve and colour. Dates stay text throughout and are cut
 * and compared as such.
 */
import type { Holiday, PeriodComparison, SalesPeriod, SalesPoint } from '../../../contract/sales';
import { count } from '../../ui/numbers/amounts';
import { type SalesChartAxis, salesComparisonAxis } from '../charts/axes';
import { salesReportMoney } from '../session/amounts';

/** By what the periods are compared. */
export type Metric = 'amount' | 'count';
export type Granularity = PeriodComparison['granularity'];

/**
 * The fallback has to be the index in the unfiltered list of points. A position of 0 is kept,
 * since ?? replaces just null and undefined.
 */
export const positionOf = ({ position }: SalesPoint, index: number): number => position ?? index;

/** What lies ahead, or was left out of the comparison, says nothing. */
export const isCounted = ({ is_future, is_excluded }: SalesPoint): boolean => !is_future && !is_excluded;

/**
 * A missing value counts as 0, and Number also turns an amount that arrives as text into a number.
 */
export const pointValue = (point: SalesPoint, metric: Metric): number =>
  Number((metric === 'count' ? point.receipt_count : point.sale_amount) ?? 0);

export function periodValue({ points, sale_amount }: SalesPeriod, metric: Metric): number {
  // The amount comes ready with the period, while the count has to be added up from its counted
  // points.
  if (metric === 'amount') return sale_amount;
  return points.filter(isCounted).reduce((sum, point) => sum + pointValue(point, metric), 0);
}

const valueWord = (metric: Metric): string => (metric === 'count' ? '客单数' : '金额');
export const valueText = (value: number, metric: Metric): string =>
  metric === 'count' ? `${count(value)} 张` : salesReportMoney(value);

/** The points whose times stand under the chart; the longest month has room for all. */
export function axisPoints({ unit, periods }: PeriodComparison): readonly SalesPoint[] {
  // Nothing is sorted here: without a present period the last in the list is taken, and an empty
  // list gives no points.
  if (unit !== 'month') return (periods.find(({ is_current }) => is_current) ?? periods.at(-1))?.points ?? [];
  // The strict comparison keeps the first of several months of equal length.
  return periods.reduce<readonly SalesPoint[]>(
    (longest, { points }) => (points.length > longest.length ? points : longest),
    [],
  );
}

export function valueAxis({ periods }: PeriodComparison, metric: Metric): SalesChartAxis {
  const values = periods.flatMap(({ points }) => points.filter(isCounted).map((point) => pointValue(point, metric)));
  const isCount = metric === 'count';
  // The lower limit of 4 or 1 keeps the axis from shrinking to nothing when the values are 0, and
  // gives Math.max a finite result when there are no points.
  return salesComparisonAxis(Math.max(isCount ? 4 : 1, ...values), 4, isCount ? 1 : 100_000);
}

/** The present period, else the latest. */
export function firstSelected({ periods }: PeriodComparison): number {
  const current = periods.findIndex(({ is_current }) => is_current);
  // An empty list gives -1, so a caller has to expect an index without a period.
  return current === -1 ? periods.length - 1 : current;
}

/**
 * Cuts off the year: "2026-03-09" becomes "03-09" and then "03/09".
 */
const monthAndDay = (date: string): string => date.slice(5).replace('-', '/');

/** "2026-03-09", "03/09–03/15" */
export const periodRange = ({ start_date, end_date }: SalesPeriod): string =>
  start_date === end_date ? start_date : `${monthAndDay(start_date)}–${monthAndDay(end_date)}`;

/** Among whole months a single day doesn't show. */
export const holidaysShown = (
  holidays: readonly Holiday[] | undefined,
  granularity: Granularity,
): readonly Holiday[] => (granularity === 'month' ? [] : (holidays ?? []));

export const holidayText = ({ date, name }: Holiday): string => `${monthAndDay(date)} ${name}`;

const shortDate = (date: string, granularity: Granularity): string =>
  granularity === 'month' ? date.slice(0, 7) : date;

/** What a point says of itself; what it has nothing to say about is "". */
export interface PointTexts {
  readonly period: string;
  readonly date: string;
  readonly time: string;
  readonly notes: string;
  readonly value: string;
}

export function pointTexts(
  point: SalesPoint,
  { label }: SalesPeriod,
  { granularity, metric }: { granularity: Granularity; metric: Metric },
): PointTexts {
  const { date = '', weekday = '', hour_label } = point;
  // A month is a single text, a day a pair; flat() below makes one list of either, and the filter
  // drops empty parts. "2026-03-09" with "星期一" becomes "2026-03-09 周一".
  const day = granularity === 'month' ? shortDate(date, granularity) : [date, weekday.replace('星期', '周')];
  return {
    period: label,
    date: [day].flat().filter(Boolean).join(' '),
    time: hour_label ? `时间 ${hour_label}` : '',
    notes: holidaysShown(point.holidays, granularity)
      .map(({ name }) => name)
      .join('、'),
    value: `${valueWord(metric)}：${valueText(pointValue(point, metric), metric)}`,
  };
}

/** One line of the list that compares the periods at one place of the time axis. */
export interface RankRow {
  readonly text: string;
  readonly value: number;
  /** Which of the periods. */
  readonly period: number;
  /**
   * Used for sorting alone and not shown.
   */
  readonly order: string;
}

/**
 * Comparing as text gives the order in time, because ISO dates run from year to day at a fixed
 * width. Equal keys keep their order, and the rows passed in are left unchanged.
 */
const inOrder = (rows: readonly RankRow[]): RankRow[] =>
  rows.toSorted((one, other) => (one.order < other.order ? -1 : one.order > other.order ? 1 : 0));

export const wholePeriods = ({ periods }: PeriodComparison, metric: Metric): RankRow[] =>
  inOrder(
    periods.map((period, index) => ({
      text: `${period.label} · ${period.detail_label}`,
      value: periodValue(period, metric),
      period: index,
      order: period.start_date,
    })),
  );

/** Those that have come so far. */
export function periodsAt(comparison: PeriodComparison, position: number, metric: Metric): RankRow[] {
  return inOrder(
    comparison.periods.flatMap((period, index) => {
      // place is the index in the full list, as positionOf needs it. The match is exact, so a
      // position between two points finds nothing.
      const point = period.points.find((each, place) => isCounted(each) && positionOf(each, place) === position);
      // A period without a counted point here adds no row, since flatMap dissolves the empty list.
      if (!point) return [];
      const date = point.date ?? period.start_date;
      const text = rowText(comparison, period, point, shortDate(date, comparison.granularity));
      // ordered_at stands behind the date, so it decides just between rows of the same date.
      const order = `${date} ${point.ordered_at ?? ''}`;
      return [{ text, value: pointValue(point, metric), period: index, order }];
    }),
  );
}

function rowText({ unit }: PeriodComparison, { label }: SalesPeriod, { hour_label }: SalesPoint, date: string): string {
  if (unit === 'week') return `${date} · ${label}`;
  // An hour is shown up to its last minute: "09:00" becomes "09:00–09:59".
  return hour_label ? `${date} ${hour_label}–${hour_label.slice(0, 2)}:59` : date;
}
