/*
 * Checks the price rule on one sample product: both purchase prices, the retail price with and
 * without rounding, and the refusals. Each case names just what differs from a rule that changes
 * nothing.
 */
import { expect, test } from 'vitest';
import { applyPriceRule, type PriceRule } from './price-rule';

/**
 * The carton price is 12 times the cost, in line with the quantity of 12 used for the table.
 */
const product = { cost_price: 100, carton_price: 1200, retail_price: 1999 };
const rule: PriceRule = { mode: 'fixed', basis: null, linked: null, retail: null, rounding: 'none' };

test.each([
  {
    does: 'sets a cost and the carton with it',
    change: { basis: 'cost', linked: 110 },
    gives: { cost_price: 110, carton_price: 1320 },
  },
  {
    does: 'sets a carton and the cost with it',
    change: { basis: 'carton', linked: 100 },
    gives: { carton_price: 100, cost_price: 8.3333 },
  },
  {
    does: 'raises by percent and rounds to fifty',
    change: { mode: 'percent', retail: 10, rounding: 'fifty' },
    gives: { retail_price: 2200, unrounded_retail: 2198.9 },
  },
  {
    does: 'lowers by an amount',
    change: { mode: 'amount', retail: -99, rounding: 'none' },
    gives: { retail_price: 1900 },
  },
  {
    does: 'never rounds a fixed price',
    change: { retail: 1234.5, rounding: 'hundred' },
    gives: { retail_price: 1234.5 },
  },
  {
    does: 'refuses a price below nothing',
    change: { mode: 'amount', retail: -2000 },
    gives: { errors: [expect.any(String)] },
  },
] as const)('a rule $does', ({ change, gives }) => {
  // Only the named fields are compared; others in the result go unnoticed. An `errors` list must
  // match in length too, so exactly one message is expected.
  expect(applyPriceRule({ ...rule, ...change }, product, 12)).toMatchObject(gives);
});

// The quantity of 0 is the point here.
test('a carton price says nothing of a product without a carton quantity', () => {
  expect(applyPriceRule({ ...rule, basis: 'carton', linked: 500 }, product, 0)).toMatchObject({
    errors: [expect.any(String)],
  });
});
