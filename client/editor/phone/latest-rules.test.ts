/*
 * Pins down when a database answer counts as the opened product and what the merged snapshot then
 * contains. Both fixtures describe one product, gid 7, and disagree on stock (8 against 6), so the
 * snapshot tests show which side wins.
 */
import { expect, test } from 'vitest';
import type { PosProduct, PosProductEditorDetails } from '../../../contract/editor';
import { belongTogether, isWholeProduct, snapshotOf } from './latest-rules';

const product = {
  barcode: '101',
  gid: 7,
  name: 'YERBA',
  retail_price: 100,
  cost_price: 60,
  stock: 8,
  updated_at: 'v1',
} as PosProduct;
const details = {
  gid: 7,
  resource: 'shop',
  version: 0,
  stock: 6,
  inventory_only: false,
  note: '新',
  chinese_name: '马黛茶',
  supplier: { source: 'CUSTOM', name: 'Sur' },
  net_quantity: '500',
  net_unit: 'g',
  carton_length_cm: 30,
} as PosProductEditorDetails;

test.each([
  ['another product', { barcode: '102' }],
  ['no name', { name: '' }],
  ['no version', { updated_at: '' }],
  ['no price', { retail_price: undefined }],
])('a product with %s is not taken for the latest', (_, change) => {
  // The unchanged product must pass first, so that the refusal below can come only from the one
  // altered field.
  expect(isWholeProduct(product, '101')).toBe(true);
  expect(isWholeProduct({ ...product, ...change } as Partial<PosProduct>, '101')).toBe(false);
});

test.each([
  ['of another product', { gid: 8 }],
  ['of another database', { resource: 'other' }],
  ['of no version', { version: -1 }],
  ['of half a version', { version: 0.5 }],
])('details %s are refused', (_, change) => {
  expect(belongTogether(product, details, 'shop')).toBe(true);
  expect(belongTogether(product, { ...details, ...change }, 'shop')).toBe(false);
});

test('the snapshot has the newest stock and what stands beside the record', () => {
  // Which names the copy has matters here, not their values: cost_price is 1 in it, yet the
  // snapshot takes 60 from the product.
  const copied = { stock: 1, cost_price: 1, editor_supplier_name: '' };
  expect(snapshotOf(product, details, copied)).toMatchObject({
    stock: 6,
    cost_price: 60,
    editor_supplier_name: 'Sur',
    net_quantity: '500',
    carton_length_cm: 30,
  });
});

test('what the copy may not have, and what the database did not tell, are in no snapshot', () => {
  // This copy has no cost_price, so the product's 60 is removed again. With inventory_only set,
  // the name, supplier and net quantity are not taken from the details at all.
  const snapshot = snapshotOf(product, { ...details, inventory_only: true }, { stock: 1 });
  expect(snapshot).toMatchObject({ stock: 6, retail_price: 100 });
  for (const name of ['cost_price', 'editor_supplier_name', 'net_quantity', 'chinese_name']) {
    expect(snapshot).not.toHaveProperty(name);
  }
});
