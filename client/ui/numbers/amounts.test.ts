/*
 * Pins down how amounts are written for people: points between thousands, a comma before the
 * decimals, and a dash for what is missing. `percent` is the exception, with a decimal point and
 * always two decimals.
 */
import { expect, test } from 'vitest';
import { count, money, percent, percentage, quantity, wholeMoney } from './amounts';

/** The currency sign is followed by a blank that never breaks. */
const plain = (text: string): string => text.replace(/\s/g, ' ');

test('money is written the Argentine way, and a missing amount is told from zero', () => {
  // -0.001 rounds to zero and must not keep its minus.
  const amounts = [1234.5, 0, '12', -0.001, null, undefined];
  expect(amounts.map((amount) => plain(money(amount)))).toEqual([
    '$ 1.234,50',
    '$ 0,00',
    '$ 12,00',
    '$ 0,00',
    '—',
    '—',
  ]);
  expect(plain(wholeMoney(1234.5))).toBe('$ 1.235');
});

test('five thousand never reads like five', () => {
  expect([5000, 12, 1234567].map(count)).toEqual(['5.000', '12', '1.234.567']);
});

// Without limits up to three decimals are shown, which also hides the binary noise of 0.1 + 0.2;
// `atLeast: 2` fills 1012.5 up to "1.012,50".
test.each<[number, Parameters<typeof quantity>[1], string]>([
  [1234.5, {}, '1.234,5'],
  [0.1 + 0.2, {}, '0,3'],
  [1.23456, { atMost: 4 }, '1,2346'],
  [1012.5, { atLeast: 2, atMost: 4 }, '1.012,50'],
  [-0, {}, '0'],
])('the quantity %d with decimals %j is %s', (number, decimals, text) => {
  expect(quantity(number, decimals)).toBe(text);
});

test('a percentage is a number, a fraction is to be multiplied first', () => {
  expect([12.5, 21, -3.333].map(percentage)).toEqual(['12,5%', '21%', '-3,33%']);
  expect([0.125, 0, -0.05, 1.5, null].map(percent)).toEqual(['12.50%', '0.00%', '-5.00%', '150.00%', '—']);
});
