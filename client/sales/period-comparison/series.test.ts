/*
 * Checks the functions that turn a comparison into rows, an axis and totals, using a small set of
 * made-up days. The builders supply the required fields, so that a test names just what matters to
 * it. The days stand out of date order and have different lengths, which makes sorting and the
 * choice of a period visible.
 */
import { expect, test } from 'vitest';
import type { PeriodComparison, SalesPeriod, SalesPoint } from '../../../contract/sales';
import { axisPoints, firstSelected, periodsAt, periodValue, valueAxis, wholePeriods } from './series';

/**
 * One receipt per 100 of amount, so 900 gives 9. The values are spread last and can replace any
 * default.
 */
const point = (position: number, sale_amount: number, values: Partial<SalesPoint> = {}): SalesPoint => ({
  ...{ position, sale_amount, receipt_count: sale_amount / 100 },
  ...{ is_future: false, is_boundary: false, is_loaded: true, is_excluded: false },
  ...values,
});
/**
 * The amount sums all points, even those ahead or excluded; the count, by contrast, is worked out
 * by periodValue.
 */
const period = (date: string, points: SalesPoint[], is_current = false): SalesPeriod => ({
  ...{ is_current, label: date.slice(8), detail_label: '星期一', start_date: date, end_date: date },
  ...{ sale_amount: points.reduce((sum, { sale_amount }) => sum + sale_amount, 0), holidays: [], points },
});
const hours = (...amounts: number[]): SalesPoint[] =>
  amounts.map((amount, hour) => point(hour, amount, { hour_label: `0${hour}:00` }));

const days: PeriodComparison = {
  unit: 'day',
  granularity: 'hour',
  periods: [
    period('2026-03-10', hours(900, 100)),
    period('2026-03-09', hours(300, 800, 200)),
    period('2026-03-11', [...hours(500), point(1, 0, { is_future: true })], true),
  ],
};

test('the periods at one hour stand by date, and those that have not come to it are left out', () => {
  const rows = (position: number): string[] =>
    periodsAt(days, position, 'amount').map(({ text, value }) => `${text} ${value}`);
  expect(rows(0)).toEqual(['2026-03-09 00:00–00:59 300', '2026-03-10 00:00–00:59 900', '2026-03-11 00:00–00:59 500']);
  // The 11th does have a point at hour 1, but it lies ahead and gives no row.
  expect(rows(1)).toEqual(['2026-03-09 01:00–01:59 800', '2026-03-10 01:00–01:59 100']);
  expect(rows(5)).toEqual([]);
  // The counts follow from the amounts: (300 + 800 + 200) / 100 = 13 for the 9th.
  expect(wholePeriods(days, 'count').map(({ text, value }) => `${text} ${value}`)).toEqual([
    '09 · 星期一 13',
    '10 · 星期一 10',
    '11 · 星期一 5',
  ]);
});

test('the present period is chosen and gives the times, else the latest; of months the longest', () => {
  const before = { ...days, periods: days.periods.slice(0, 2) };
  // The present period has index 2 and two points; without it the last in the list, with three
  // points, takes over.
  expect([firstSelected(days), axisPoints(days).length]).toEqual([2, 2]);
  expect([firstSelected(before), axisPoints(before).length]).toEqual([1, 3]);
  // As months, the three points of the 9th win over the two of the present period.
  expect(axisPoints({ ...days, unit: 'month' })).toHaveLength(3);
  expect(axisPoints({ ...days, periods: [] })).toEqual([]);
});

test('what lies ahead or was left out changes neither the axis nor the count', () => {
  const points = [point(0, 300), point(1, 90_000, { is_future: true }), point(2, 90_000, { is_excluded: true })];
  const comparison = { ...days, periods: [period('2026-03-09', points)] };
  // Just the first point counts, with 3 receipts, so the lower limit of 4 decides; either of the
  // others would bring 900.
  expect(valueAxis(comparison, 'count').maximum).toBe(4);
  expect(periodValue(period('2026-03-09', points), 'count')).toBe(3);
});
