/*
 * Checks the arithmetic of pinching and dragging with round numbers. A pinch is begun from two
 * fingers and a viewport and then measured against later fingers; its zoom goes back through
 * `view` to see which part of the chart is shown.
 */
import { expect, test } from 'vitest';
import { type SalesChartZoom, salesTrendAxis, salesTrendViewport } from './axes';
import { beginPinch, panned, pinched, type Spot } from './zooming';

/**
 * A plot of 300 by 100 pixels, in which 31 days make 30 steps across.
 */
const box = { x: 0, y: 0, width: 300, height: 100 };
const view = (zoom: SalesChartZoom) => salesTrendViewport(salesTrendAxis(1000), 31, zoom);
const whole = view({ x: 1, y: 1 });
/** Left, top, right, bottom. */
const fingers = (x: number, y: number, x2: number, y2: number): [Spot, Spot] => [
  { x, y },
  { x: x2, y: y2 },
];

// Sideways, the distance across grows from 40 to 80, hence 2, while the 2 px of drift in height
// are ignored. Far beyond, 25 to 300 would be 12 and stops at 10; together, 200 to 10 would be a
// twentieth and stops at 1.
test.each([
  ['sideways', fingers(100, 50, 140, 50), fingers(80, 50, 160, 52), [2, 1]],
  ['up and down', fingers(150, 30, 150, 60), fingers(148, 15, 150, 75), [1, 2]],
  ['evenly', fingers(100, 30, 140, 70), fingers(80, 10, 160, 90), [2, 2]],
  ['far beyond', fingers(100, 50, 125, 50), fingers(0, 50, 300, 50), [10, 1]],
  ['together', fingers(0, 0, 200, 100), fingers(50, 50, 60, 55), [1, 1]],
])('fingers that go %s zoom what lies between them', (_, from, to, zoom) => {
  const { x, y } = pinched(beginPinch(from, box, whole), to, box);
  expect([x, y]).toEqual(zoom);
});

test('what lies between the fingers stays there, also while they wander', () => {
  const pinch = beginPinch(fingers(100, 30, 140, 70), box, whole);
  const zoomed = view(pinched(pinch, fingers(110, 5, 190, 85), box));
  // The middle was at 120 of 300 and at half the height; now it is at 150 and 45 %.
  expect(zoomed.xMinimum + 0.5 * zoomed.xSpan).toBeCloseTo(0.4 * 30);
  expect(zoomed.yMaximum - 0.45 * zoomed.ySpan).toBeCloseTo(500);
});

test('one finger takes the chart along', () => {
  const zoomed = view({ x: 3, y: 2 });
  // The finger goes a tenth of the plot to the right and down. A third of the 30 steps is in
  // sight, so the center moves from 15 to 14, and from 500 to 550 of 1000.
  const moved = panned({ start: { x: 100, y: 50 }, view: zoomed }, { x: 130, y: 60 }, box);
  expect(moved).toEqual({ x: 3, y: 2, centerX: 14, centerY: 550 });
});
