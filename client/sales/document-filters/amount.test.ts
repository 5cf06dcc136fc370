/*
 * Checks that receiptAmount takes dots as thousands and a comma as decimals, accepts a plain
 * decimal dot, and throws for other forms.
 */
import { expect, test } from 'vitest';
import { receiptAmount } from './amount';

test.each([
  ['$ 1.234,56', '1234.56'],
  ['1.234', '1234'],
  ['1.234.567', '1234567'],
  ['1234,5', '1234.5'],
  ['1 234,50', '1234.50'],
  ['1.23', '1.23'],
  ['12.5', '12.5'],
  ['-50', '-50'],
  ['-1.234,5', '-1234.5'],
])('"%s" is the amount %s', (typed, amount) => {
  expect(receiptAmount(typed)).toBe(amount);
});

// The long number has sixteen digits, one over the limit.
test.each(['1,234.56', '12,345', '1.2345', '0.750', '1.23,50', ',5', '5.', '0003-17', '1234567890123456', '-'])(
  '"%s" is none',
  (typed) => {
    expect(() => receiptAmount(typed)).toThrow('销售金额格式不对');
  },
);
