/*
 * Checks the price rule as a plain function, without a shop or a database. Each case starts from
 * one product and one neutral rule and overrides just what it is about. The tables cover how cost
 * and carton move together, how retail prices are rounded, and what is refused or left unknown.
 */
import { expect, test } from 'vitest';
import { applyPriceRule, type PriceRule } from './price-rule';

/**
 * Cost and carton agree here, 12 times 100 being 1200; a case that wants a carton with its own
 * price overrides one of them.
 */
const product = { cost_price: 100, carton_price: 1200, carton_quantity: 12, retail_price: 1999 };
const rule: PriceRule = { mode: 'fixed', basis: null, linked: null, retail: null, rounding: 'none' };
const cost = { basis: 'cost' } as const;
const carton = { basis: 'carton' } as const;
const percent = { mode: 'percent' } as const;

test.each([
  ['sets a cost and the carton with it', { ...cost, linked: 110 }, {}, { cost_price: 110, carton_price: 1320 }],
  ['sets a carton and the cost with it', { ...carton, linked: 100 }, {}, { carton_price: 100, cost_price: 8.3333 }],
  ['rounds half up', { ...carton, linked: 1 }, { carton_quantity: 32 }, { cost_price: 0.0313 }],
  [
    'raises a cost that follows from its carton without a loss',
    { ...percent, ...cost, linked: 10 },
    { cost_price: 8.3333, carton_price: 100 },
    { cost_price: 9.1667, carton_price: 110 },
  ],
  [
    'raises a carton that only its cost tells',
    { ...percent, ...carton, linked: 10 },
    { carton_price: null },
    { cost_price: 110, carton_price: 1320 },
  ],
  [
    'raises cost and carton alike where nobody knows the size of the carton',
    { ...percent, ...carton, linked: 10 },
    { carton_quantity: 0, carton_price: 600 },
    { cost_price: 110, carton_price: 660 },
  ],
  [
    'raises cost and carton alike where the carton has a price of its own',
    { ...percent, ...cost, linked: 10 },
    { carton_price: 1080 },
    { cost_price: 110, carton_price: 1188 },
  ],
  [
    'adds to each piece in a carton that has a price of its own',
    { mode: 'amount', ...cost, linked: 5 },
    { carton_price: 1080 },
    { cost_price: 105, carton_price: 1140 },
  ],
  ['adds to a carton', { mode: 'amount', ...carton, linked: 60 }, {}, { cost_price: 105, carton_price: 1260 }],
  [
    'raises by percent and rounds to fifty',
    { ...percent, retail: 10, rounding: 'fifty' },
    {},
    { retail_price: 2200, unrounded_retail: 2198.9 },
  ],
  ['rounds halves up', { ...percent, retail: 0, rounding: 'ten' }, { retail_price: 1045 }, { retail_price: 1050 }],
  ['keeps each centavo', { ...percent, retail: 15 }, { retail_price: 1.1 }, { retail_price: 1.27 }],
  ['lowers by an amount', { mode: 'amount', retail: -99 }, {}, { retail_price: 1900 }],
  ['leaves what is typed', { retail: 1234.567, rounding: 'hundred' }, {}, { retail_price: 1234.567 }],
] as const)('a rule %s', (_does, change, present, gives) => {
  const before = { ...product, ...present };
  const result = applyPriceRule({ ...rule, ...change }, before, before.carton_quantity);
  // Only the prices named in a case are compared, but errors and warnings must be empty.
  expect(result).toMatchObject({ prices: gives, errors: [], warnings: [] });
});

// With 6 pieces an unknown carton is reckoned from the cost, 600 + 60 = 660 or 110 each. A known
// one keeps its price, 1200 + 60 = 1260 or 210 each.
test.each([
  [
    'the price of a carton that nobody knows',
    { ...product, carton_price: null },
    { cost_price: 110, carton_price: 660 },
  ],
  ['the price of a carton', product, { cost_price: 210, carton_price: 1260 }],
])('with another number of pieces, %s is that of as many', (_, before, prices) => {
  expect(applyPriceRule({ ...rule, mode: 'amount', ...carton, linked: 60 }, before, 6).prices).toMatchObject(prices);
});

// In turn: 1999 - 2000 is -1; 1 percent of 1999 is 19.99, which rounds to 0 at hundred; the third
// is over 19 thousand million; and 500 can't be divided among 0 pieces.
test.each([
  ['below nothing', { mode: 'amount', retail: -2000 }, 12],
  ['rounded to nothing', { ...percent, retail: -99, rounding: 'hundred' }, 12],
  ['beyond all prices', { ...percent, retail: 1e9 }, 12],
  ['of a carton of unknown size', { ...carton, linked: 500 }, 0],
] as const)('a price %s is refused', (_price, change, quantity) => {
  expect(applyPriceRule({ ...rule, ...change }, product, quantity).errors).toHaveLength(1);
});

test.each([12, 0])('a cost that nobody knows stays unknown when costs rise, with %d in a carton', (quantity) => {
  const unknown = { ...product, cost_price: null, carton_price: null };
  const { prices, warnings } = applyPriceRule({ ...rule, ...percent, ...cost, linked: 10 }, unknown, quantity);
  // Compared exactly, so no cost or carton price may appear, not even 0; the one warning tells of
  // it.
  expect([prices, warnings.length]).toEqual([{ unrounded_retail: 1999 }, 1]);
});
