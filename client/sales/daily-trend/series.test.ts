/*
 * Checks which points are drawn, how both axes and the times are worded, and which time labels are
 * kept. Views come from the real `salesTrendViewport`, so the label tests cover the axis and the
 * series together.
 */
import { expect, test } from 'vitest';
import type { SalesPoint } from '../../../contract/sales';
import { salesTrendViewport } from '../charts/axes';
import { amountLabel, countLabels, isDrawable, timeLabels, timeText, trendSeries } from './series';

/**
 * A loaded point of the past with a sale; each test changes only what it is about.
 */
const point = (position: number, values: Partial<SalesPoint> = {}): SalesPoint => ({
  ...{ position, sale_amount: 100, receipt_count: 1 },
  ...{ is_future: false, is_boundary: false, is_loaded: true, is_excluded: false },
  ...values,
});

// Zero sales are a value and are drawn, whereas a missing count is not.
test.each([
  [{}, true],
  [{ sale_amount: 0, receipt_count: 0 }, true],
  [{ is_future: true }, false],
  [{ is_boundary: true }, false],
  [{ is_loaded: false }, false],
  [{ receipt_count: null }, false],
  [{ sale_amount: Number.NaN }, false],
])('a point with %j is drawn: %s', (values, drawn) => {
  expect(isDrawable(point(0, values))).toBe(drawn);
});

// 9 receipts round up to 12, the next multiple of four, which makes steps of 3. The future point
// with 900 must not stretch the axis.
test.each([
  [3, ['0', '1', '2', '3', '4']],
  [9, ['0', '3', '6', '9', '12']],
])('the axis of up to %d receipts counts in whole steps', (receipt_count, texts) => {
  const series = trendSeries([point(0, { receipt_count }), point(1, { receipt_count: 900, is_future: true })]);
  expect(countLabels(series, salesTrendViewport(series.axis, 2, { x: 1, y: 1 }))).toEqual(texts);
});

test.each([
  [25_000, '2,5万'],
  [9999.5, '9.999,5'],
  [0, '0'],
])('%d is labelled %s', (value, text) => {
  expect(amountLabel(value)).toBe(text);
});

test.each([
  ['hour', { starts_at: '2026-03-09T10:30', ends_at: '2026-03-09T11:00' }, '10:30—11:00'],
  ['hour', { hour_label: '10:00' }, '10:00'],
  ['day', { date: '2026-03-09' }, '2026-03-09'],
  ['month', { date: '2026-03-01' }, '2026-03'],
] as const)('the time of a point by the %s', (granularity, values, text) => {
  expect(timeText(point(0, values), granularity)).toBe(text);
});

/** A chart of 600 units, labelled by the hour. */
function hourLabels(count: number, zoomX = 1): string[] {
  // Without a `position` field of their own the points would go by index; here both are the same.
  const points = Array.from({ length: count }, (_, hour) => point(hour, { hour_label: `${hour}` }));
  const view = salesTrendViewport(trendSeries(points).axis, count, { x: zoomX, y: 1, centerX: 0 });
  const x = (position: number): number => ((position - view.xMinimum) / view.xSpan) * 600;
  return timeLabels(points, view, { granularity: 'hour', compactChart: false, x }).map(({ text }) => text);
}

test('labels keep their distance, and the last one always stands', () => {
  // 24 hours at 11 labels give a stride of 3. The last hour, 23, stands too close to 21, so 21
  // gives way.
  expect(hourLabels(24)).toEqual(['0', '3', '6', '9', '12', '15', '18', '23']);
  // Zoomed three times the stride falls to 1, and hour 23 is out of view, so nothing is forced in.
  expect(hourLabels(24, 3)).toEqual(['0', '1', '2', '3', '4', '5', '6', '7']);
});
