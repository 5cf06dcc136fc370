/*
 * Pins down what tier prices come to: calculate and quantityTotalMinor for pieces of one product,
 * mixedTotalsMinor for several lines that fill tiers together. Tier prices go in as pesos, results
 * come out in whole cents.
 */
import { expect, test } from 'vitest';
import type { PromotionTier } from '../../../contract/promotions';
import { calculate, mixedTotalsMinor, quantityTotalMinor } from './quantity-tiers';

const tier = (quantity: number, total_price: string | number) => ({ quantity, total_price });

test('tiers are filled from the largest down, and the rest costs its ordinary price', () => {
  expect(calculate(7, [tier(2, 7.5), tier(3, '10')], 4)).toEqual({
    groups: [{ quantity: 3, count: 2, total_cents: 2000 }],
    remainder: 1,
    ordinary_cents: 400,
    total_cents: 2400,
  });
  // Two groups of 2 would cost less: nobody looks for them.
  expect(calculate(4, [tier(3, 10), tier(2, 5)], '4').total_cents).toBe(1400);
  expect(calculate(0, [tier(3, 10)], 4)).toEqual({ groups: [], remainder: 0, ordinary_cents: 0, total_cents: 0 });
});

const decimals = '价格最多填写两位小数';
test.each([
  ['12.345', decimals],
  ['12,50', decimals],
  [-1, decimals],
  ['.5', decimals],
  ['5.', decimals],
  ['1e3', decimals],
  ['', decimals],
  ['90071992547409.92', '价格太大，请检查'],
])('a price of "%s" is refused: %s', (price, message) => {
  // Both prices are read even for 0 pieces, so a bad one is refused whatever the quantity.
  // 90071992547409.92 makes 2^53 cents, one more than the largest safe integer.
  expect(() => calculate(0, [tier(3, price)], 1)).toThrow(message);
  expect(() => calculate(0, [tier(3, 1)], price)).toThrow(message);
});

test.each([
  [1.5, [tier(3, 10)], '件数须为整数'],
  [1, [], '请填写 1 至 6 档价格'],
  [1, [1, 2, 3, 4, 5, 6, 7].map((size) => tier(size, 1)), '请填写 1 至 6 档价格'],
  [1, [tier(3, 10), tier(3, 9)], '每档件数须为整数，且不能重复'],
  [3, [tier(1, '90071992547409.91')], '合计超出范围'],
])('%d pieces under %o are refused: %s', (quantity, tiers, message) => {
  // In the last case the price of one piece is still within range; only three times that price
  // exceeds the largest safe integer.
  expect(() => calculate(quantity, tiers, 1)).toThrow(message);
});

test('a saved rule may have more tiers than the trial, and says the price of a tier in either field', () => {
  const tiers: PromotionTier[] = [1, 2, 3, 4, 5, 6, 7].map((quantity) => ({ quantity, unit_price: quantity * 9 }));
  // Nine pieces fill the tier of 8, where total_price 60 wins over unit_price 1, and the one left
  // fills the tier of 1 at 9 pesos: 6000 + 900 cents.
  expect(quantityTotalMinor(9, 1000, [...tiers, { quantity: 8, total_price: 60, unit_price: 1 }])).toBe(6900);
});

const products = ['A', 'B', 'C'].map((barcode) => ({ barcode, product_name: '', retail_price: 0 }));
const line = (barcode: string, quantity: number, unit_price_cents: number, scale_barcode = '') => ({
  barcode,
  quantity,
  unit_price_cents,
  scale_barcode,
});

test('pieces of several products fill a tier together, and its price is shared out to the cent', () => {
  const lines = [line('A', 2, 500), line('X', 1, 300), line('B', 3, 450), line('C', 1, 700, '2000000123456')];
  // X is outside the rule and C carries a scale label, so 5 pieces count. The tier of 3 takes both
  // of A and one of B, its 1000 cents split 667 and 333; the tier of 2 takes B's other two for
  // 700, which makes 1033.
  const totals = mixedTotalsMinor(lines, { products, tiers: [tier(2, 7), tier(3, 10)] as PromotionTier[] });
  expect([...totals]).toEqual([
    [0, 667],
    [2, 1033],
  ]);
});

test.each([
  ['the first line gets the cent that is left over', 3, [334, 333, 333]],
  ['who gives no piece pays its ordinary price', 2, [500, 500, 700]],
  ['too few pieces change nothing', 4, []],
])('%s', (_, quantity, totals) => {
  const lines = ['A', 'B', 'C'].map((barcode) => line(barcode, 1, 700));
  const rule = { products, tiers: [{ quantity, total_price: 10 }] };
  expect([...mixedTotalsMinor(lines, rule).values()]).toEqual(totals);
});
