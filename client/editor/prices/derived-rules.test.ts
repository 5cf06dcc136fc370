/*
 * Checks the price sums as plain functions, without a page: a cost becomes an after-tax price,
 * this becomes a suggested price, and carton price and piece cost are worked out from each other.
 * The table runs each sum twice, with rounding to cents and to whole pesos.
 */
import { expect, test } from 'vitest';
import { round2 } from '../../ui/numbers/argentine-numbers';
import { afterTaxPrice, linkedPrice, suggestedRetailPrice } from './derived-rules';

test.each([
  // cost, fee, profit: after-tax and suggested price in cents, then in whole pesos
  [100, 21, 30, 121, 160, 121, 160],
  [3.33, 10, 0, 3.66, 3.66, 4, 4],
  [0, 21, 30, 0, 0, 0, 0],
  [1.005, 0, 0, 1.01, 1.01, 1, 1],
  [950, 0, 30, 950, 1240, 950, 1240],
  // 15 % of 100 is a little less than 15 in binary fractions
  [100, 0, 15, 100, 120, 100, 120],
  [100, 0.5, 0, 100.5, 100, 101, 100],
])('cost %d with fees of %d %% and %d %% profit', (cost, fee, profit, ...prices) => {
  // The suggested price starts from the rounded after-tax price: 3.33 with 10 % is 3.663, so it
  // goes on from 3.66 or from 4.
  const reckon = (round: (amount: number) => number): number[] => {
    const afterTax = afterTaxPrice(cost, fee, round);
    return [afterTax, suggestedRetailPrice(afterTax, profit, round2)];
  };
  expect([...reckon(round2), ...reckon(Math.round)]).toEqual(prices);
});

test('a percentage that is no number gives no price', () => {
  expect(afterTaxPrice(100, Number.NaN, round2)).toBeNaN();
  expect(suggestedRetailPrice(100, Number.NaN, round2)).toBeNaN();
});

test('carton price and cost follow from the one changed last', () => {
  const prices = { cost: 3, carton: 120, quantity: 12 };
  expect(linkedPrice('carton_price', prices)).toEqual({ name: 'cost_price', price: 10 });
  expect(linkedPrice('cost_price', prices)).toEqual({ name: 'carton_price', price: 36 });
  expect(linkedPrice('cost_price', { ...prices, cost: null })).toBeNull();
  expect(linkedPrice(undefined, prices)).toBeNull();
  // A quantity of 0 or NaN would make the division meaningless, so nothing follows.
  for (const quantity of [0, Number.NaN]) expect(linkedPrice('carton_price', { ...prices, quantity })).toBeNull();
});
