/*
 * Checks the written path for few or unusable points, and that the curve doesn't overshoot its
 * points.
 */
import { expect, test } from 'vitest';
import { smoothSalesCurvePath } from './curve';

test.each([
  ['nothing', [], ''],
  ['unknown values alone', [{ x: 1, y: 'x' }], ''],
  ['a single point', [{ x: 12.04, y: 3.26 }], 'M 12 3.3'],
  [
    'points at one height',
    [
      { x: 0, y: 5 },
      { x: 6, y: 5 },
    ],
    'M 0 5 C 1 5 5 5 6 5',
  ],
])('a curve through %s', (_, points, path) => {
  expect(smoothSalesCurvePath(points)).toBe(path);
});

test('a curve never shows more than was sold: between two points it stays between their heights', () => {
  // Steep falls beside nearly level stretches: without the clamp, the curve leaving the first 10
  // would aim at about -4.7.
  const heights = [100, 10, 12, 90, 0, 0, 100];
  const path = smoothSalesCurvePath(heights.map((y, x) => ({ x: x * 10, y })));
  const curves = path.split('C ').slice(1);
  expect(curves).toHaveLength(heights.length - 1);
  for (const [index, curve] of curves.entries()) {
    const numbers = curve.trim().split(' ').map(Number);
    const [from = 0, to = 0] = heights.slice(index, index + 2);
    // These are the heights of the two control points. A Bézier curve stays within the hull of its
    // points, so checking them is enough.
    for (const y of [numbers[1], numbers[3]]) {
      expect(y).toBeGreaterThanOrEqual(Math.min(from, to));
      expect(y).toBeLessThanOrEqual(Math.max(from, to));
    }
  }
});
