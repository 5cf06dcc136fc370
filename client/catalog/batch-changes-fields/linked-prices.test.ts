/*
 * Pins the arithmetic between a piece's cost, its carton's price and the guidance prices with
 * worked cases. They cover rounding at the half, input that gives no price, and the coarser
 * suggestions of the phone.
 */
import { expect, test } from 'vitest';
import { batchDerivedPrices, cartonPriceToCost, costToCartonPrice } from './linked-prices';

// 1 / 32 is 0.03125 and rounds up to 0.0313. A carton price of 0 is a valid cost of 0, while a
// quantity of zero, a negative price or a missing quantity gives null.
test.each([
  { carton: '1', quantity: '32', cost: 0.0313 },
  { carton: '100', quantity: '3', cost: 33.3333 },
  { carton: '0.07', quantity: '1.4', cost: 0.05 },
  { carton: '25505.16', quantity: '12', cost: 2125.43 },
  { carton: '0', quantity: '12', cost: 0 },
  { carton: '100', quantity: '0', cost: null },
  { carton: '-100', quantity: '3', cost: null },
  { carton: '100', quantity: null, cost: null },
])('a carton of $quantity for $carton costs $cost a piece', ({ carton, quantity, cost }) => {
  expect(cartonPriceToCost(carton, quantity)).toBe(cost);
});

// 0.33333 × 3 is 0.99999, which rounds to 1 at four decimals; 1.00005 lies exactly on the half and
// goes up.
test.each([
  { cost: '0.33333', quantity: '3', carton: 1 },
  { cost: '1.00005', quantity: '1', carton: 1.0001 },
  { cost: '2125.43', quantity: '12', carton: 25505.16 },
  { cost: '1', quantity: '-1', carton: null },
])('$quantity pieces at $cost make a carton for $carton', ({ cost, quantity, carton }) => {
  expect(costToCartonPrice(cost, quantity)).toBe(carton);
});

test.each([
  { fee: 21, profit: 30, isPhone: false, prices: [121, 157.3] },
  { fee: 21, profit: 30, isPhone: true, prices: [121, 160] },
  { fee: -100, profit: null, isPhone: false, prices: [0, null] },
  { fee: null, profit: 30, isPhone: false, prices: [null, 130] },
  { fee: null, profit: null, isPhone: false, prices: [null, null] },
])('what costs 100, with $fee % and $profit %, is shown as $prices', ({ fee, profit, isPhone, prices }) => {
  // The suggestion builds on the price after tax: 121 × 1.3 is 157.3, or 160 in tens on the phone.
  const { afterTax, suggested } = batchDerivedPrices(100, fee, profit, isPhone);
  expect([afterTax, suggested]).toEqual(prices);
});

test('small prices keep their cents on the phone too', () => {
  // 5 plus 10 % is 5.5, which rounding to tens would distort.
  expect(batchDerivedPrices(5, 0, 10, true).suggested).toBe(5.5);
});
