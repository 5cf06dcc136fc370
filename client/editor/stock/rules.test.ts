/*
 * Checks which stock values can be shown, which changes are accepted, and which reasons count as a
 * sale.
 */
import { expect, test } from 'vitest';
import { isSaleReason } from '../../core/values/sale-reason';
import { formatStock, stockChangeOf } from './rules';

test.each([
  [null, '—'],
  ['abc', '—'],
  ['1e3', '—'],
  [{}, '—'],
  ['12', '12'],
  ['-0', '0'],
  [1234, '1.234'],
  [12345.5, '12.345,5'],
])('a stock of %o reads %s', (stock, text) => {
  expect(formatStock(stock)).toBe(text);
});

test.each(['', '5', '-0.0001', '999999999'])('the stock may change by "%s"', (text) => {
  expect(stockChangeOf(text)).toBe(Number(text));
});

// 0.00005 is half a ten-thousandth, one decimal too many; 1000000000 is one above the largest
// change.
test.each(['0.00005', '1000000000', 'x', '-'])('the stock may not change by "%s"', (text) => {
  expect(() => stockChangeOf(text)).toThrow('库存增减');
});

test('a sale is no reason, however it is written', () => {
  // Spaces and a zero-width space don't hide the word, but a longer reason that begins with it is
  // allowed.
  expect(['销售', ' 销 售 ', '銷\u200B售', '销售退货'].map(isSaleReason)).toEqual([true, true, true, false]);
});
