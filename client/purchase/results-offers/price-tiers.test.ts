/*
 * Checks the way from a result row to the lines of the table: which offers a row yields, which of
 * them a limit leaves, and how product and larger quantities are laid out and marked. The rows are
 * built from one default, of which a case changes only what matters to it.
 */
import { expect, it, test } from 'vitest';
import type { PurchaseResultRow } from '../../../contract/purchase';
import { flatten, groups, offers } from './price-tiers';

/**
 * By default a piece is sold at 13 and bought at 10, from one piece on; a profit of 30 percent
 * also leads back to 10, since 13 / 1.3 = 10.
 */
const row = (fields: object): PurchaseResultRow =>
  ({ id: 41, retail_price: 13, product_profit_percent: 30, unit_price: 10, min_quantity: 1, ...fields }) as never;
const tier = (minimum_quantity: unknown, unit_price: unknown, label?: string) => ({
  minimum_quantity,
  unit_price,
  label,
});

// Offers are compared as "quantity × price label", so order, merging and labels are checked
// together. In the first case the tier of 1 at 10 repeats the row's own offer and merely lends it
// its label.
it.each([
  [
    'the same offer twice is one, with the label that it has',
    { price_tiers: [tier(6, 9, '整箱'), tier(1, 10, '单件'), tier(12, 8.5)] },
    ['1 × 10 单件', '6 × 9 整箱', '12 × 8.5 '],
  ],
  [
    'unusable ones are left out',
    { price_tiers: [tier(0, 9), tier(6, -1), tier('seis', 9), tier(6, ''), null, tier('24', '8')] },
    ['1 × 10 ', '24 × 8 '],
  ],
  [
    'without a base price the larger quantities stand alone',
    { unit_price: null, price_tiers: [tier(12, 8), tier(6, 9)] },
    ['6 × 9 ', '12 × 8 '],
  ],
  ['a row without any price keeps its one offer', { unit_price: null }, ['1 × null ']],
])('%s', (_title, fields, expected) => {
  const found = offers(row(fields)).map((offer) => `${offer.minimum_quantity} × ${offer.unit_price} ${offer.label}`);
  expect(found).toEqual(expected);
});

// Against the reference cost of 10, a price of 9 lies 10 percent lower and 8.5 lies 15 percent
// lower. So -10 keeps both, -15 only the second, and -16 neither, which removes the product.
test('a product shows its first wanted offer with the figures of that offer, and the others below it', () => {
  const tiers = { price_tiers: [tier(6, 9), tier(12, 8.5)] };
  const [group] = groups([row(tiers)], -10);
  expect(group).toMatchObject({ unit_price: 9, min_quantity: 6, profit: 4, reference_cost: 10, _hasPriceTiers: true });
  expect(group?.markup).toBeCloseTo(4 / 9);
  expect(group?._tierRows).toMatchObject([{ unit_price: 8.5, min_quantity: 12 }]);

  const [last] = groups([row(tiers)], -15);
  expect(last).toMatchObject({ unit_price: 8.5, _tierRows: [], _hasPriceTiers: true });
  expect(groups([row(tiers)], -16)).toEqual([]);
});

// Under a limit of 15 the row without a profit percentage goes, while the one with a price of 0
// stays without profit and markup.
test('products without a profit show only where there is no limit', () => {
  const rows = [row({ product_profit_percent: null }), row({ unit_price: 0 })];
  expect(groups(rows, 15)).toMatchObject([{ unit_price: 0, profit: null, markup: null }]);
  expect(groups(rows)).toHaveLength(2);
});

// Only the second product is marked, and its two larger quantities take over its mark and form
// their ids from its 41.
test('larger quantities stay below their product, which every second one marks', () => {
  const rows = flatten(groups([row({ id: 1 }), row({ price_tiers: [tier(6, 9), tier(12, 8)] }), row({ id: 3 })]));
  expect(rows.map(({ id, _groupEven, _tierChild }) => [id, _groupEven, _tierChild ?? false])).toEqual([
    [1, false, false],
    [41, true, false],
    ['41:tier:1', true, true],
    ['41:tier:2', true, true],
    [3, false, false],
  ]);
});
