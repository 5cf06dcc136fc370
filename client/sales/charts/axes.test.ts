/*
 * Checks the round steps of both kinds of axis, the finer steps while zoomed, and the window that
 * a zoom leaves in sight. The cases go through the exported functions, so the rounding and
 * clamping helpers are covered by their results.
 */
import { describe, expect, test } from 'vitest';
import {
  salesComparisonAxis,
  salesComparisonViewport,
  salesComparisonZoomTickStep,
  salesTrendAxis,
  salesTrendViewport,
} from './axes';

// With 4 divisions, 37 asks for steps of 9.25, which become 10: the axis ends at 40 and has 5
// ticks with the 0.
test.each([
  // of pesos, in steps of at least 100.000
  [1_000_000, 100_000, 500_000, 1_000_000, 3],
  [0, 100_000, 100_000, 100_000, 2],
  // of receipts
  [37, 1, 10, 40, 5],
  [4, 1, 1, 4, 5],
])('compared values up to %d stand on an axis of round steps', (value, least, step, maximum, ticks) => {
  const axis = salesComparisonAxis(value, 4, least);
  expect([axis.step, axis.maximum, axis.ticks.length]).toEqual([step, maximum, ticks]);
});

test.each([
  [0, 0.25, 1],
  [undefined, 0.25, 1],
  [1000, 250, 1000],
  [123_456, 50_000, 150_000],
  [87, 25, 100],
])('takings up to %d stand on an axis of round steps', (value, step, maximum) => {
  expect(salesTrendAxis(value)).toMatchObject({ step, maximum });
});

test('the steps become finer as the chart is zoomed, but never smaller than what can be told apart', () => {
  // The zooms divide the step by 1, 5 and 10.
  expect([1, 4, 8].map((zoom) => salesComparisonZoomTickStep(3_000_000, zoom))).toEqual([3_000_000, 600_000, 300_000]);
  expect(salesComparisonZoomTickStep(500_000, 8)).toBe(100_000);
});

describe('the part of a chart that is in sight', () => {
  const axis = salesTrendAxis(123_456);

  test('is pulled back to where there is something to see', () => {
    // Of 23 intervals a zoom of 2 shows 11.5, so the centre can't pass 17.25. Upwards, a third of
    // 150,000 is in sight, and its centre can't go below 25,000.
    expect(salesTrendViewport(axis, 24, { x: 2, y: 3, centerX: 20, centerY: 10_000 })).toMatchObject({
      ...{ xMinimum: 11.5, xMaximum: 23, yMinimum: 0, yMaximum: 50_000 },
      ...{ centerX: 17.25, centerY: 25_000, yStep: 25_000, yTicks: [0, 25_000, 50_000] },
    });
  });

  // A zoom below 1 or not a number counts as 1, and 25 is cut to 10.
  test.each([
    [0.5, 23, 1],
    [Number.NaN, 23, 1],
    [25, 2.3, 10],
  ])('with a zoom of %d is %d wide', (x, xSpan, zoomX) => {
    const view = salesComparisonViewport(axis, 24, { x, y: 1, centerX: 11.5 });
    expect([view.xSpan, view.zoomX]).toEqual([xSpan, zoomX]);
  });

  test('has a width with a single point too', () => {
    expect(salesTrendViewport(axis, 1, { x: 1, y: 1 })).toMatchObject({ xMinimum: 0, xMaximum: 1 });
  });
});
