/*
 * Checks fittingScale at both its bounds and where height or width alone decides.
 */
import { expect, test } from 'vitest';
import { fittingScale } from './fitting';

// The height leaves 600 - 24 - 44 = 532, the width 219 - 24 = 195 of 390.
test.each([
  ['its own size in a large window', 1920, 1080, 1],
  ['as high as fits', 1000, 600, 532 / 844],
  ['as wide as fits', 219, 900, 0.5],
  ['nothing without room', 300, 60, 0],
])('the phone has %s', (_, width, height, scale) => {
  expect(fittingScale(width, height)).toBeCloseTo(scale, 6);
});
