/*
 * Checks the price rules with tables of cases. The first one feeds the results of `nextLowerTier`
 * and `regularTotalCents` into `quantityPriceWarning`, so it covers the three working together.
 */
import { expect, test } from 'vitest';
import { discountPercent, nextLowerTier, quantityPriceWarning, regularTotalCents } from './price-rules';

test.each([
  [3, 300.01, [], 'above the regular price'],
  [3, 300, [], 'fine'],
  [3, 240, [[2, 150]], 'dearer than a lower tier'],
  [3, 225, [[2, 150]], 'fine'],
  // The nearest lower tier counts, wherever it stands; unfinished rows don't.
  [
    6,
    450,
    [
      [5, 400],
      [2, 100],
      [4, Number.NaN],
      [7, 10],
    ],
    'fine',
  ],
  [3, Number.NaN, [[2, 150]], 'fine'],
] as const)('%i pieces for %f beside %j are %s', (quantity, total, others, verdict) => {
  const lower = nextLowerTier(
    quantity,
    others.map(([quantity, total]) => ({ quantity, total })),
  );
  // The regular price is 100 throughout, so three pieces may cost 300 but not 300.01. Against two
  // for 150, which is 75 each, 240 is dearer at 80 each and 225 is just equal.
  const warning = quantityPriceWarning({ quantity, total }, regularTotalCents(100, quantity), lower);
  const expected = {
    fine: /^$/,
    'above the regular price': /不能高于原价/,
    'dearer than a lower tier': /满3件.*满2件/,
  };
  expect(warning).toMatch(expected[verdict]);
});

test.each([
  ['33.33', 3, 9999],
  ['', 3, null],
  [null, 3, null],
  [-1, 3, null],
  [10, Number.NaN, null],
])('at a regular price of %o, %f pieces cost %o centavos', (price, quantity, total) => {
  expect(regularTotalCents(price, quantity)).toBe(total);
});

// From 3 to 1 the cut is 200 of 300 centavos, 66.666… percent, rounded to two decimals.
test.each([
  [10, 7.5, 25],
  [10, 10, 0],
  [3, 1, 66.67],
  [1.15, 0, 100],
])('from %f to %f is %f % off', (regular, discounted, percent) => {
  expect(discountPercent(regular, discounted)).toBe(percent);
});
