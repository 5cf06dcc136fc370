/*
 * Tables of typed texts with the price each must give, and of prices with the text shown for them.
 */
import { expect, test } from 'vitest';
import { formatMoneyNumber, parseMoneyText } from './money-text';

// "1.234" is grouped, but "1234.567" has four digits before the dot, so there it is a decimal
// mark.
test.each<[string, number | null]>([
  ['1.234,56', 1234.56],
  ['1,234.56', 1234.56],
  ['1.234', 1234],
  ['1.234.567', 1234567],
  ['-1.234', -1234],
  ['1234.567', 1234.567],
  ['12.5', 12.5],
  ['12,5', 12.5],
  [',5', 0.5],
  ['1,234', 1234],
  ['1,234,567', 1234567],
  ['0,375', 0.375],
  ['0.375', 0.375],
  ['$ 1.234,50', 1234.5],
  ['12,,50', 12.5],
  ['12..50', 12.5],
  ['1460，50', 1460.5],
  ['１.４６０', 1460],
  ['US$ 12,5', 12.5],
  ['1e3', null],
  ['12a', null],
  ['12.345.6', null],
  ['1,2,3.4.5', null],
  ['-', null],
  ['abc', null],
  ['', null],
])('%j typed as a price is %j', (typed, price) => {
  expect(parseMoneyText(typed)).toBe(price);
});

// Cents are rounded, a trailing zero is dropped, and what rounds to zero loses its minus sign.
test.each([
  [1234, '1.234'],
  [1234.5, '1.234,5'],
  [1234.567, '1.234,57'],
  [-0.001, '0'],
])('%d is shown as %j', (price, shown) => {
  expect(formatMoneyNumber(price)).toBe(shown);
});
