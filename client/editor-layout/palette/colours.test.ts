/*
 * Checks that colours survive the way to hue, saturation and value and back, and that the ends of
 * the ranges give the right colour.
 */
import { expect, it } from 'vitest';
import { swatches, toColour, toHsv } from './colours';

it('every swatch comes back from its hue, saturation and value', () => {
  for (const [, colour] of swatches) expect(toColour(toHsv(colour))).toBe(colour);
  expect(toHsv('#0044cc')).toEqual({ hue: 220, saturation: 100, value: 80 });
});

// Hue 360 equals 0, and without saturation or value the hue makes no difference.
it.each([
  [360, 100, 100, '#ff0000'],
  [0, 100, 100, '#ff0000'],
  [123, 0, 50, '#808080'],
  [200, 80, 0, '#000000'],
  [60, 100, 100, '#ffff00'],
  [180, 100, 100, '#00ffff'],
  [300, 100, 100, '#ff00ff'],
])('hue %i, saturation %i, value %i is %s', (hue, saturation, value, colour) => {
  expect(toColour({ hue, saturation, value })).toBe(colour);
});
