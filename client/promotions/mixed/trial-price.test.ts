/*
 * Checks the trial price in two ways: against cases reckoned by hand, and against what
 * `cartPricing` charges for 5000 random carts. The second keeps the editor's promise and the
 * till's sum from drifting apart.
 */
import { expect, test } from 'vitest';
import type { PromotionRule, PromotionTier } from '../../../contract/promotions';
import { cartPricing } from '../../core/cart-prices/cart';
import { Chance } from '../../core/chance-under-test';
import { trialPrice } from './trial-price';

const tiers: PromotionTier[] = [
  { quantity: 2, total_price: 700 },
  { quantity: 3, total_price: 1000 },
];

// Seven pieces are two threes and one single: 2 × 1000 + 1000 = 3000. Five are 1000 + 700. Three
// at 300.50 cost 901.50, less than the offer of 1000, so the regular price holds.
test.each([
  [7, 1000, 3000, '3件×2＋1件原价'],
  [5, 1000, 1700, '3件×1＋2件×1'],
  [1, 1000, 1000, '1件原价'],
  [0, 1000, 0, '0件原价'],
  [3, 300.5, 901.5, '3件原价'],
])('%i pieces at %d cost %d: %s', (pieces, price, total, parts) => {
  expect(trialPrice(pieces, tiers, price)).toEqual({ total, parts });
});

function charged(pieces: number, offered: PromotionTier[], priceCents: number): number {
  const rule: PromotionRule = {
    id: '1',
    revision: 1,
    editable: true,
    type: 'mixed_quantity_price',
    name: '',
    starts_on: null,
    ends_on: null,
    weekdays: [],
    products: [{ barcode: '779', product_name: '', retail_price: 0 }],
    tiers: offered,
  };
  // The same object is priced and then looked up. If the cart has no result for it, NaN makes the
  // comparison fail.
  const line = { barcode: '779', quantity: pieces, unit_price_cents: priceCents, promotion_rules: [rule] };
  return cartPricing([line]).get(line)?.total ?? Number.NaN;
}

test('the till charges what was tried, to the centavo', () => {
  const chance = new Chance(166);
  for (let cart = 0; cart < 5000; cart += 1) {
    const price = chance.whole(1, 300_000);
    const pieces = chance.whole(1, 40);
    const sizes = [2, 3, 5, 6, 12].filter(() => chance.happens(2));
    // Totals reach up to a tenth above the regular price, so offers that gain the customer nothing
    // are tried too. When chance leaves no size, a single tier of four is used.
    const offered = (sizes.length ? sizes : [4]).map((quantity) => ({
      quantity,
      total_price: chance.whole(1, Math.ceil(price * quantity * 1.1)) / 100,
    }));
    const { total } = trialPrice(pieces, offered, price / 100);
    // Pesos are turned back into whole centavos, since the fraction may not be exact.
    expect(Math.round(total * 100), JSON.stringify({ price, pieces, offered })).toBe(charged(pieces, offered, price));
  }
});
