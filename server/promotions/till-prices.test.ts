/*
 * Checks that activities made through the routes give the promised price in the cart calculation
 * of the client. Each sale makes its activity over the routes, reads products and promotions
 * straight from the store's database and lets cartTotals add them up. The activity is then removed
 * and the same cart charged again, which shows that the discount came from it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type CartTotals, cartTotals } from '../../client/core/cart-prices/cart';
import type { CartLine } from '../../client/core/cart-prices/line';
import type { PromotionContent, PromotionTier } from '../../contract/promotions';
import { tillPromotions } from '../store/promotions';
import { addDays, storeDay } from '../store/store-time';
import { type ActivityShop, startActivityShop } from './shop-under-test';

let activities: ActivityShop;
beforeAll(async () => {
  activities = await startActivityShop();
});
afterAll(() => activities.shop.close());

const today = storeDay(Date.now());
/**
 * The odd half peso makes percentages and totals end in fractions, so that wrong rounding would
 * show.
 */
const price = 1000.5;

interface PricedProduct {
  barcode: string;
  retail_price: number;
  promotion_start_quantity: number;
  promotion_price: number;
}

/** What the till charges for so many pieces of each product, in pesos. */
function charge(pieces: Readonly<Record<string, number>>): CartTotals {
  // Everything is read into plain cart lines before the connection closes; the totals are worked
  // out afterwards.
  const lines = activities.withStore((db) => {
    const promotions = tillPromotions(db, today);
    // For a JSON object, json_each gives its keys, here the barcodes. One parameter thus serves a
    // cart of whatever size.
    const products = db.prepare<[string], PricedProduct>(`
      SELECT barcode, retail_price, promotion_start_quantity, promotion_price
      FROM products WHERE barcode IN (SELECT key FROM json_each(?))`);
    return products.all(JSON.stringify(pieces)).map(
      (product): CartLine => ({
        barcode: product.barcode,
        quantity: pieces[product.barcode] ?? 0,
        unit_price_cents: Math.round(product.retail_price * 100),
        promotion_rules: [...promotions.ofProduct(product), ...promotions.onPurchases],
      }),
    );
  });
  return cartTotals(lines);
}

const byTiers = (
  type: 'quantity_discount' | 'quantity_price',
  barcode: string,
  ...tiers: PromotionTier[]
): PromotionContent => ({ type, barcode, tiers, product_tiers: { [barcode]: tiers } });

interface Sale {
  content(first: string, second: string): PromotionContent;
  pieces: [first: number, second: number];
  paid: number;
}

test.each<[string, Sale]>([
  [
    'two paid and one on top',
    {
      // Six pieces are two rounds of two paid and one free, so four are paid: 4002.
      content: (barcode) => {
        const gift = { buy_quantity: 2, gift_quantity: 1 };
        return { type: 'buy_get', barcode, ...gift, product_quantities: { [barcode]: gift } };
      },
      pieces: [6, 0],
      paid: 4 * price,
    },
  ],
  [
    'a percentage off from three on',
    {
      // The price of a piece is rounded before it is multiplied, which makes 3501.76 for four.
      // Rounding only the sum would give 3501.75.
      content: (barcode) => byTiers('quantity_discount', barcode, { quantity: 3, discount_percent: 12.5 }),
      pieces: [4, 0],
      // 875,4375 a piece
      paid: 4 * 875.44,
    },
  ],
  [
    'the second at half price',
    {
      // The pair costs 1500.75 together; the third piece is outside the tier and costs the full
      // 1000.50, in all 2501.25.
      content: (barcode) => byTiers('quantity_price', barcode, { quantity: 2, unit_price: 1500.75 }),
      pieces: [3, 0],
      paid: 1500.75 + price,
    },
  ],
  [
    'a cheaper companion for each piece',
    {
      // One main product allows one cheaper companion. The second companion is charged in full,
      // which makes 2751.25.
      content: (barcode, related_barcode) => ({
        type: 'bound',
        barcode,
        related_barcode,
        bound_quantity: 1,
        bound_price: 750.25,
      }),
      pieces: [1, 2],
      paid: 2 * price + 750.25,
    },
  ],
  [
    'any four of several',
    {
      // Five pieces from both products together fill the tier of four once, and the fifth is
      // charged in full: 4333.83.
      content: (...products) => ({
        type: 'mixed_quantity_price',
        products,
        tiers: [{ quantity: 4, total_price: 3333.33 }],
      }),
      pieces: [3, 2],
      paid: 3333.33 + price,
    },
  ],
  [
    'an amount off the whole purchase',
    {
      // The purchase comes to exactly the threshold of 3001.50, which must already be enough.
      content: () => ({ type: 'order_total', amount_threshold: 3 * price, amount_off: 500.25 }),
      pieces: [2, 1],
      paid: 3 * price - 500.25,
    },
  ],
])('the till charges what was promised: %s', async (_title, { content, pieces, paid }) => {
  const { newProduct, requestOf, create, remove } = activities;
  const [first, second] = [await newProduct(price), await newProduct(price)];
  const period = { starts_on: today, ends_on: addDays(today, 1) };
  const { body: rule } = await create(requestOf(content(first, second), period));
  // A count of 0 leaves the second product out of the cart altogether.
  const cart = { [first]: pieces[0], ...(pieces[1] && { [second]: pieces[1] }) };

  // The total is in centavos and the expected sum in floating-point pesos, so they are compared
  // with a small tolerance.
  expect(charge(cart).total / 100).toBeCloseTo(paid, 6);
  // Without this an offer on whole purchases would also lower the carts of the tests that follow.
  await remove(rule.id, { [rule.id]: rule.revision });
  expect(charge(cart).discount).toBe(0);
});

test('an activity holds on its weekdays only', async () => {
  const { newProduct, requestOf, create } = activities;
  const barcode = await newProduct(price);
  const weekday = new Date().getDay();
  const discount = byTiers('quantity_discount', barcode, { quantity: 1, discount_percent: 10 });
  // Every day but today, so the activity is in force by its dates and only its weekdays hold it
  // back.
  const weekdays = [0, 1, 2, 3, 4, 5, 6].filter((day) => day !== weekday);
  await create(requestOf(discount, { weekdays }));
  expect(charge({ [barcode]: 1 }).discount).toBe(0);
});

test('the price that a product itself has from some pieces on is charged', async () => {
  // Belongs to the product itself and not to an activity, so it is sent along when the product is
  // made.
  const offer = { promotion_start_quantity: 3, promotion_price: 900.1 };
  const barcode = await activities.newProduct(price, offer);
  // Two pieces stay at the regular 1000.50. From three on, all pieces cost 900.10, not just the
  // further ones: 270030 centavos for three and 360040 for four.
  expect([2, 3, 4].map((pieces) => charge({ [barcode]: pieces }).total)).toEqual([200_100, 270_030, 360_040]);
});
