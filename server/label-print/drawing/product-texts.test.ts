/*
 * Checks the unit price, the local time and the price without tax on one product, which some cases
 * alter.
 */
import { expect, test } from 'vitest';
import type { DetailedProduct } from '../../../contract/editor';
import { productTexts } from './product-texts';

const yerba = {
  barcode: '7793017017545',
  name: '马黛茶',
  retail_price: 1500,
  specification: 1,
  unit: 'u',
  tax_rate: 21,
  updated_at: '2026-03-08T01:30:00.000Z',
} as DetailedProduct;

// At 1500, a pack of 500 g costs 3000 a kilogram and 750 mL cost 2000 a litre. The net quantity
// goes before the specification, and a zero quantity gives no text.
test.each<[Partial<DetailedProduct>, string]>([
  [{}, ''],
  [{ specification: 500, unit: 'g' }, '$ 3.000,00 kg'],
  [{ net_quantity: '750', net_unit: 'mL' }, '$ 2.000,00 L'],
  [{ specification: 0, unit: 'kg' }, ''],
])('the price to compare of %o is “%s”', (change, price) => {
  expect(productTexts({ ...yerba, ...change }).fr3_unit_price).toBe(price);
});

test('the city of Buenos Aires has small packs compared by the hundred', () => {
  const pack = { ...yerba, specification: 500, unit: 'g' };
  expect(productTexts(pack, 'CABA').fr3_unit_price).toBe('$ 300,00 x 100 g');
  expect(productTexts({ ...pack, specification: 1500 }, 'CABA').fr3_unit_price).toBe('$ 1.000,00 kg');
});

// 01:30 UTC is 22:30 of the day before in the shop, and 1500 / 1.21 is 1239.67.
test('a label has the time of the shop, as people write it', () => {
  expect(productTexts(yerba)).toMatchObject({
    fr3_date_iso: '2026-03-07',
    source_updated_at: '2026-03-07 22:30',
    fr3_price_without_tax: '$ 1.239,67',
  });
});
