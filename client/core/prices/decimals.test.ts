/*
 * Holds discounts and scaling to exact results at halves, limits and malformed input.
 */
import { expect, test } from 'vitest';
import { promotionDiscountedUnitPrice, scaleDecimalHalfUp } from './decimals';

// 0.05 less 50 % is 2.5 centavos, which goes up to 0.03. 1e21 fails because its text has an
// exponent.
test.each([
  [1000, 15, 850],
  [9.99, 33.3, 6.66],
  [0.05, 50, 0.03],
  ['1.005', 0, 1.01],
  [10, 100, 0],
  [10, 100.5, null],
  [-1, 10, null],
  [1e21, 0, null],
  ['99999999999999999', 0, null],
])('%s less %s %% is %s', (retail, percent, price) => {
  expect(promotionDiscountedUnitPrice(retail, percent)).toBe(price);
});

// With the complement, 12.5 leaves 87.5, and 87.5 × 1999 / 100 = 1749.125 becomes 1749.
test.each([
  [1.005, [100], 101],
  ['0.30000000000000004', [100], 30],
  [12.5, [1999, 100, true], 1749],
  [15, [1999, 10_000, true], 17],
  [90_071_992_547_409.9, [100], 9_007_199_254_740_990],
] as const)('%s scaled by %o is %d', (value, [multiplier, divisor, complement], scaled) => {
  expect(scaleDecimalHalfUp(value, multiplier, divisor, complement)).toBe(scaled);
});

test.each([undefined, '', '1,5', '1e3', -1, '.5', '5.'])('%s is no amount', (value) => {
  expect(() => scaleDecimalHalfUp(value, 100)).toThrow('优惠数值不正确');
});
