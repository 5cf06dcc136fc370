/*
 * Checks by tables of cases which products a text finds in each mode but linked prices, and in
 * what order results stand. The ordering cases run `productOrder` through `firstInOrder`, so
 * comparison and cut are tested together.
 */
import { expect, test } from 'vitest';
import type { PromotionCatalogProduct } from '../lists';
import { firstInOrder, type PickerSort, productMatcher, productOrder, type SearchMode } from './search';

/**
 * Everything but the barcode starts empty, so a match can come only from what a case sets.
 */
const product = (barcode: string, changes: Partial<PromotionCatalogProduct> = {}): PromotionCatalogProduct => ({
  barcode,
  product_name: '',
  internal_code: '',
  supplier_codes: [],
  retail_price: 0,
  ...changes,
});

test.each<[SearchMode, string, Partial<PromotionCatalogProduct>, boolean]>([
  ['barcode', ' 779 ', {}, true],
  ['barcode', '77', {}, false],
  ['product_name', 'cafe 500', { product_name: 'Café molido', specification: '500.000', unit: 'g' }, true],
  ['product_name', 'cafe te', { product_name: 'Café molido' }, false],
  ['product_name', '咖啡', { chinese_name: '咖啡豆' }, true],
  ['supplier_code', 'ab1', { supplier_codes: ['X', 'AB1'] }, true],
  ['internal_code', 'ab1', { internal_code: 'Ab1' }, true],
  ['internal_code', 'ab', { internal_code: 'Ab1' }, false],
])('by %s, %j finds %j: %s', (mode, text, changes, isFound) => {
  expect(productMatcher(mode, text)(product('779', changes))).toBe(isFound);
});

const products = [
  product('a', { retail_price: 20, specification: '10', unit: 'L' }),
  product('b', { retail_price: 10, specification: '2', unit: 'L' }),
  product('c', { retail_price: 30, specification: '1.5', unit: 'L' }),
  product('d', { retail_price: 5 }),
];

// By selection ascending, a and c tie and keep their given order, then d precedes b because 2 is
// later than 1. By specification descending, 10 precedes 2 and 1.5, and d without one comes last.
test.each<[PickerSort, string]>([
  [{ key: 'selected', direction: -1 }, 'dbac'],
  [{ key: 'selected', direction: 1 }, 'acdb'],
  [{ key: 'price', direction: 1 }, 'dbac'],
  [{ key: 'specification', direction: -1 }, 'abcd'],
])('%j orders %s, with d chosen after b', (sort, expected) => {
  const chosenAt = new Map([
    ['b', 1],
    ['d', 2],
  ]);
  const order = productOrder(sort, new Set(['b', 'd']), chosenAt);
  const barcodes = (most: number) => firstInOrder(products, most, order).map(({ barcode }) => barcode);
  // Nine exceeds the four products and drops none; two must give the beginning of that same order.
  expect([barcodes(9).join(''), barcodes(2).join('')]).toEqual([expected, expected.slice(0, 2)]);
});
