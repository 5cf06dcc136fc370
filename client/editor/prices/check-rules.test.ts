/*
 * Holds the warning for a retail price, and the text a confirmation is remembered by, to a table
 * of prices and costs.
 */
import { expect, test } from 'vitest';
import { retailEndingConfirmationValue, retailPriceWarningText } from './check-rules';

// A cost of 0 or null can't be undercut, so 900 passes there, while 905 at 1000 fails on both
// counts.
test.each<[number | null, number | null, RegExp]>([
  [1230, 1000, /^$/],
  [1239.5, 1000, /^$/],
  [0, null, /^$/],
  [900, 0, /^$/],
  [900, null, /^$/],
  [null, 1000, /^$/],
  [1234, 1000, /^零售价尾数/],
  [900, 1000, /低于成本价，请/],
  [905, 1000, /低于成本价，尾数/],
])('a price of %j at a cost of %j', (retail, cost, warning) => {
  expect(retailPriceWarningText(retail, cost)).toMatch(warning);
});

test('a confirmation belongs to one price and one cost', () => {
  expect(retailEndingConfirmationValue(1234, 1000.5)).toBe('1234.00|1000.50');
  expect(retailEndingConfirmationValue(1234, null)).toBe('1234.00|');
});
