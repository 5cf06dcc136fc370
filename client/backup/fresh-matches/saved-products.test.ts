/*
 * Checks how a product saved on the phone is merged into lists read later, from the database or
 * from the phone's copy. Each case remembers the saved row under a scope and merges a list under
 * the same or another one; which price wins depends on the two times.
 */
import { expect, test } from 'vitest';
import type { InquiryRow } from '../../../contract/inquiry';
import { createAndroidCatalogWrites } from './saved-products';

/**
 * An empty time stays empty and parses to no number, so such a row never counts as new as the
 * saved one.
 */
const at = (time: string, retail_price: number): InquiryRow => ({
  barcode: '77',
  name: 'YERBA',
  retail_price,
  source_updated_at: time && `2026-03-12T${time}:00Z`,
});
const bread = { barcode: '5', retail_price: 900 };
const saved = at('10:00', 2000);
const prices = (rows: InquiryRow[]) => rows.map((row) => row.retail_price);

test.each([
  ['from before the save', at('09:59', 1000), [900, 2000]],
  ['from the save on', at('10:00', 2000), [900, 2000]],
  ['with a later change', at('10:05', 3000), [900, 3000]],
  ['that names no time', at('', 1000), [900, 2000]],
  ['without the product', null, [900, 2000]],
])('a list %s shows the newest price', (_name, row, expected) => {
  // A merge may change or forget what was remembered, so each source starts with its own memory.
  for (const backup of [false, true]) {
    const writes = createAndroidCatalogWrites();
    writes.remember('shop', saved);
    expect(prices(writes.merge('shop', row ? [bread, row] : [bread], { backup }))).toEqual(expected);
  }
});

// The list from 10:05 replaces the remembered price by 3000, which then wins over 1000 from 09:59.
// The same list read as a backup makes the memory forget the product, and 1000 passes unchanged.
test('the database may answer from an older state once more, the copy of the phone never does', () => {
  const writes = createAndroidCatalogWrites();
  writes.remember('shop', saved);
  writes.merge('shop', [at('10:05', 3000)]);
  expect(prices(writes.merge('shop', [at('09:59', 1000)]))).toEqual([3000]);
  writes.merge('shop', [at('10:05', 3000)], { backup: true });
  expect(prices(writes.merge('shop', [at('09:59', 1000)]))).toEqual([1000]);
});

test('a product whose barcode came as a number is the same, and nothing of it reaches another shop', () => {
  const writes = createAndroidCatalogWrites();
  writes.remember('shop', saved);
  const list: InquiryRow[] = JSON.parse('[{ "barcode": 77, "retail_price": 1000, "stock": 3 }]');
  expect(writes.merge('shop', list)).toEqual([{ ...saved, stock: 3 }]);
  expect(writes.merge('branch', list)).toBe(list);
  // Asking for the branch emptied the memory, so the first shop gets its own list back as well.
  expect(writes.merge('shop', list)).toBe(list);
});
