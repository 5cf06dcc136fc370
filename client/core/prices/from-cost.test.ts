import { expect, test } from 'vitest';
import { afterTaxPrice, suggestedPrice, toCents, toPesos, toTens, toTensButSmallToCents } from './from-cost';

test.each([
  // cost, fee, profit: after-tax price in cents and what it suggests, then in whole pesos
  [100, 21, 30, 121, 160, 121, 160],
  [250, 10.5, 0, 276.25, 280, 276, 280],
  [950, 0, 30, 950, 1240, 950, 1240],
  // 15 % of 100 is a little less than 15 in binary fractions
  [100, 0, 15, 100, 120, 100, 120],
  [100, 0.5, 0, 100.5, 100, 101, 100],
  [1.005, 0, 0, 1.01, 0, 1, 0],
  [100, -100, 30, 0, 0, 0, 0],
  [null, 21, 30, null, null, null, null],
  [100, Number.NaN, 30, null, null, null, null],
  [100, 21, null, 121, null, 121, null],
])('cost %d with fees of %d %% and %d %% profit', (cost, fee, profit, ...prices) => {
  const reckoned = [toCents, toPesos].flatMap((round) => {
    const afterTax = afterTaxPrice(cost, fee, round);
    return [afterTax, suggestedPrice(afterTax, profit, toTens)];
  });
  expect(reckoned).toEqual(prices);
});

test.each([
  [3.66, 3.66],
  [4.015, 4.02],
  [9.99, 9.99],
  [10, 10],
  [15, 20],
])('a small price keeps its cents: %d is suggested as %d', (price, suggested) => {
  expect(suggestedPrice(price, 0, toTensButSmallToCents)).toBe(suggested);
});
