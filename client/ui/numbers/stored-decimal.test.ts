/*
 * Checks how stored values are shown: null becomes a dash, closing zeros go, minus zero loses its
 * sign, and "1e5" stays as it is.
 */
import { expect, test } from 'vitest';
import { storedDecimal } from './stored-decimal';

test.each<[unknown, string]>([
  [null, '—'],
  ['', ''],
  ['1234.5000', '1.234,5'],
  ['1000', '1.000'],
  ['-1234567.125', '-1.234.567,125'],
  ['0.123456789', '0,123456789'],
  ['-0.00', '0'],
  ['-0.25', '-0,25'],
  ['+007', '7'],
  [' 12.50 ', '12,5'],
  [12.5, '12,5'],
  ['1,5', '1,5'],
  ['1e5', '1e5'],
])('shows the stored %j as %s', (stored, shown) => {
  expect(storedDecimal(stored)).toBe(shown);
});
