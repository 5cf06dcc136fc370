/*
 * Holds the promotion card and the till to the same price. Each case sends one rule through
 * `promotionRuleSummary` and `cartTotals`, and its function turns the card's price into the
 * expected total.
 */
import { expect, test } from 'vitest';
import type { PromotionRule } from '../../../contract/promotions';
import { cartTotals } from '../../core/cart-prices/cart';
import { promotionRuleSummary } from './summary';

const retail_price = 1000.5;

/** As the shop stores them. The till is asked for so many pieces of "1" and of "2", and the card's price is given. */
test.each<[string, Partial<PromotionRule>, [first: number, second: number], (price: number) => number]>([
  ['buy_get', { buy_quantity: 2, gift_quantity: 1 }, [6, 0], (average) => average * 6],
  ['quantity_discount', { tiers: [{ quantity: 3, discount_percent: 12.5 }] }, [4, 0], (each) => each * 4],
  [
    'quantity_price',
    { price_mode: 'tier_total', tiers: [{ quantity: 2, unit_price: 1500.75 }] },
    [3, 0],
    (together) => together + retail_price,
  ],
  ['quantity_price', { tiers: [{ quantity: 2, unit_price: 900.1 }] }, [3, 0], (each) => each * 3],
  [
    'bound',
    { related_barcode: '2', bound_quantity: 1, bound_price: 750.25 },
    [1, 2],
    (companion) => 2 * retail_price + companion,
  ],
  [
    'mixed_quantity_price',
    {
      products: ['1', '2'].map((barcode) => ({ barcode, product_name: '', retail_price })),
      tiers: [{ quantity: 4, total_price: 3333.33 }],
    },
    [3, 2],
    (together) => together + retail_price,
  ],
])('the till charges what the card of a %s says: %o', (type, terms, pieces, expected) => {
  const rule = {
    id: '1',
    revision: 1,
    editable: true,
    name: '',
    starts_on: null,
    ends_on: null,
    weekdays: [],
    barcode: '1',
    retail_price,
    ...terms,
    type,
  } as PromotionRule;
  // The position gives the barcode: [1, 2] becomes one piece of "1" and two of "2", while a zero
  // leaves its line out.
  const lines = pieces.flatMap((quantity, index) =>
    quantity
      ? [{ barcode: String(index + 1), quantity, unit_price_cents: retail_price * 100, promotion_rules: [rule] }]
      : [],
  );
  // A card without a price yields NaN, which equals no total, so the case fails instead of passing
  // unnoticed.
  const price = promotionRuleSummary(rule).at(-1)?.price?.amount ?? Number.NaN;
  // The till counts in cents. If the card says 1500.75 for two, three pieces must cost 1500.75 +
  // 1000.5 = 2501.25.
  expect(cartTotals(lines).total / 100).toBeCloseTo(expected(price), 6);
  // Makes sure that the promotion really applied.
  expect(cartTotals(lines).discount).toBeGreaterThan(0);
});
