/*
 * Checks which mark plainPrice takes for the decimal one and which it drops as grouping.
 */
import { expect, test } from 'vitest';
import { plainPrice } from './unit-price-rules';

test.each([
  ['$ 1.234,56', '1234.56'],
  ['1,234.56', '1234.56'],
  ['12,5', '12.5'],
  ['1.234', '1234'],
  ['12.5', '12.5'],
  ['1.234.567', '1234567'],
  ['', ''],
])('the price %j is sent as %j', (typed, sent) => {
  expect(plainPrice(typed)).toBe(sent);
});
