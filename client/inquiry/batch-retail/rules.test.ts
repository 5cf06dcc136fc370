/*
 * Pins down the rules for typed numbers, for which products count as changed, and for what a saved
 * price does to a row.
 */
import { expect, test } from 'vitest';
import type { PosProduct } from '../../../contract/editor';
import { batchRetailChanges, isWithinLimits, withSavedPrices } from './rules';

/**
 * For amounts 999.999.999 is still allowed and zero is not.
 */
const amount = { moneyField: true, positive: true };
/**
 * With no minimum given, zero is the lowest value, as the cases without limits show.
 */
const fee = { minimum: -100 };
test.each([
  [999_999_999, amount, true],
  [1_000_000_000, amount, false],
  [0, amount, false],
  [-100, fee, true],
  [-100.01, fee, false],
  [1000, fee, true],
  [1000.01, fee, false],
  [0, {}, true],
  [-1, {}, false],
  [null, {}, false],
  [Number.NaN, {}, false],
])('%d within %o: %s', (value, limits, expected) => {
  expect(isWithinLimits(value, limits)).toBe(expected);
});

/**
 * The defaults equal the shared values below, so each product differs in just the value it names.
 */
const product = (barcode: string, values: Partial<PosProduct> = {}): PosProduct =>
  ({
    barcode,
    name: 'YERBA',
    cost_price: 100,
    total_fee_percent: 21,
    profit_percent: 30,
    retail_price: 160,
    updated_at: '2026-03-12T12:00:00.000Z',
    ...values,
  }) as PosProduct;

// Product 1 matches in all four values and is left out; for product 3 a cent of cost is enough.
test('only products with another price, cost, fee or profit are changed', () => {
  const products = [
    product('1'),
    product('2', { retail_price: 150 }),
    product('3', { cost_price: 99.99 }),
    product('4', { total_fee_percent: 10 }),
    product('5', { profit_percent: 31, name: '' }),
  ];
  const shared = {
    costPrice: 100,
    totalFeePercent: 21,
    profitPercent: 30,
    newPrice: 160,
    afterTaxPrice: 121,
    suggestedPrice: 160,
  };
  const changes = batchRetailChanges(products, shared);
  expect(changes.map(({ barcode }) => barcode)).toEqual(['2', '3', '4', '5']);
  expect(changes[0]).toMatchObject({ currentPrice: 150, newPrice: 160, expectedUpdatedAt: '2026-03-12T12:00:00.000Z' });
});

test('a saved price changes its own row and nothing else about it', () => {
  const saved = new Map([['1', product('1', { name: 'OTRO', retail_price: 170, updated_at: '' })]]);
  const row = { barcode: '1', name: 'YERBA', retail_price: 160, source_updated_at: '2026-03-01T00:00:00Z' };
  // The saved product has another name and an empty `updated_at`; neither may reach the row.
  expect(withSavedPrices(row, saved)).toMatchObject({ ...row, retail_price: 170 });
  const other = { ...row, barcode: '2' };
  // `toBe` asks for the same object, not an equal copy.
  expect(withSavedPrices(other, saved)).toBe(other);
});
