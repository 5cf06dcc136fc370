/*
 * Checks the rounding of cartonChange to four decimals and the inputs that give an empty text.
 */
import { expect, test } from 'vitest';
import { cartonChange } from './carton-change';

// No cartons of 0 pieces still leave 5 loose ones, but 3 cartons of 0 pieces give an empty text.
// The half in 1.00005 goes away from zero on both sides, to 1.0001 and -1.0001.
test.each([
  [3, 12, 5, '41'],
  [2, 0.5, 0, '1'],
  [1, 0.33333, 0, '0.3333'],
  [1, 1.00005, 0, '1.0001'],
  [-2, 6, 0, '-12'],
  [-1, 1.00005, 0, '-1.0001'],
  [0, 0, 5, '5'],
  [1, 6, -6, '0'],
  [100_000, 12_000, 0, '1200000000'],
  [3, 0, 0, ''],
  [Number.NaN, 12, 0, ''],
])('%d cartons of %d and %d loose pieces change the stock by "%s"', (cartons, perCarton, loose, change) => {
  expect(cartonChange({ cartons, perCarton, loose })).toBe(change);
});
