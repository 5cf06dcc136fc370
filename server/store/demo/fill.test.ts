/*
 * Fills shops of several sizes in memory, all as of one fixed moment, and checks their content
 * with SQL and with the price code of the client. Each test opens databases of its own, so none
 * depends on another's rows. What is checked are rules that the content has to keep, such as valid
 * barcodes, the span of the sales and the kinds of offers, rather than single products.
 */
import BetterSqlite3, { type Database } from 'better-sqlite3';
import { expect, test } from 'vitest';
import { cartPricing } from '../../../client/core/cart-prices/cart';
import { checkDigit } from '../../../client/core/values/ean13';
import type { PosProduct } from '../../../contract/editor';
import { promotionTypes } from '../../../contract/promotions';
import { prepareStore } from '../content';
import { promotionRules, tillPromotions } from '../promotions';

/**
 * 18:42 UTC is 15:42 at UTC-3, so the last sale is looked for between 14:00 and 15:59 of the same
 * day.
 */
const now = Date.parse('2026-03-12T18:42:00Z');

function demoStore(products: number): Database {
  const db = new BetterSqlite3(':memory:');
  prepareStore(db, products, now);
  return db;
}

test('every packed product has a valid EAN-13 of its own, from Argentina or China', () => {
  const codes = demoStore(1200).prepare<[], string>('SELECT barcode FROM products').pluck().all();
  const packed = codes.filter((code) => code.length > 7);
  expect(new Set(codes).size).toBe(1200);
  expect(packed.length).toBeGreaterThan(1000);
  // The pattern alone would let 12 digits pass, as three and nine; the length then leaves only 13.
  expect(packed.filter((code) => !/^(779|69\d)\d{9,10}$/.test(code) || code.length !== 13)).toEqual([]);
  expect(packed.filter((code) => checkDigit(code.slice(0, 12)) !== Number(code[12]))).toEqual([]);
});

test('the same size gives the same shop', () => {
  const content = () => demoStore(300).prepare('SELECT * FROM products ORDER BY gid').all();
  expect(content()).toEqual(content());
});

test('sales reach back sixty days and never into the future', () => {
  const sold = demoStore(300).prepare('SELECT min(sold_at) AS first, max(sold_at) AS last FROM sales').get();
  // From 12 January to 12 March 2026 are 59 days, which makes sixty with both ends counted.
  expect(sold).toEqual({
    first: expect.stringMatching(/^2026-01-12 /),
    last: expect.stringMatching(/^2026-03-12 1[45]:/),
  });
});

test('the shop has offers of each kind, running, over and to come; tills can price all but the vouchers', () => {
  const db = demoStore(1200);
  const rules = promotionRules(db);
  expect(new Set(rules.map(({ type }) => type))).toEqual(new Set(promotionTypes));

  const promotions = tillPromotions(db, '');
  const products = db.prepare<[], PosProduct>('SELECT * FROM products').all();
  const lines = products.map((product) => ({
    barcode: product.barcode,
    quantity: 12,
    unit_price_cents: product.retail_price * 100,
    promotion_rules: [...promotions.ofProduct(product), ...promotions.onPurchases],
  }));
  const applied = new Set<string>();
  const leftOut = new Set<string>();
  // Days from the fixed moment: 10 February, 5 March, 12 March and 22 March.
  for (const days of [-30, -7, 0, 10]) {
    // A rule left out on several days counts once, because its name goes into a set.
    const pricing = cartPricing(lines, new Date(now + days * 86_400_000), ({ name }) => leftOut.add(name));
    for (const { applied: rule } of pricing.values()) if (rule) applied.add(rule.name);
  }
  expect([...leftOut]).toEqual(['满额送代金券']);
  expect(applied.size).toBeGreaterThan(0);
});

test('a new store without products has units and categories to begin with', () => {
  const db = demoStore(0);
  // SQLite gives a comparison as 1 or 0, hence the ones expected below.
  const counts = db.prepare(`SELECT (SELECT count(*) FROM products) AS products, (SELECT count(*) FROM sales) AS sales,
    (SELECT count(*) FROM units) > 9 AS units, (SELECT count(*) FROM categories) > 60 AS categories`);
  expect(counts.get()).toEqual({ products: 0, sales: 0, units: 1, categories: 1 });
});
