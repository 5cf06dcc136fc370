/*
 * Pins down the pure rules behind the product lists: how text is normalised, what a query finds
 * and in which order, and how sorting works. The goods are plain objects, so no page is needed.
 */
import { expect, test } from 'vitest';
import type { CheckoutCatalogProduct } from '../../../contract/checkout';
import { compareProducts, compareShortCodeProducts, findByName, nextSort, normalizeSearchText } from './search-rules';

const product = (
  barcode: string,
  name: string,
  more: Partial<CheckoutCatalogProduct> = {},
): CheckoutCatalogProduct => ({
  barcode,
  name,
  specification: '',
  unit: '',
  retail_price: 100,
  promotion_rules: [],
  source_updated_at: '2026-05-07T12:00:00Z',
  checkout_details_complete: true,
  ...more,
});

test.each([
  ['Café-Leche 1L', 'CAFE LECHE 1L'],
  ['  酱油 Ñandú!', '酱油 NANDU'],
  ['—', ''],
  [undefined, ''],
])('%s is searched as "%s"', (text, normalized) => {
  expect(normalizeSearchText(text)).toBe(normalized);
});

/**
 * Product 5 matches "leche" by name but has no price, so no query may find it.
 */
const shelf = [
  product('1', 'Dulce de leche'),
  product('2', 'Leche entera', { specification: '1', unit: 'L' }),
  product('3', 'LECHE'),
  product('4', 'Café molido'),
  product('5', 'Leche sin precio', { retail_price: 0 }),
];

// For "leche" the exact name comes first, then the name that begins with it, then the one that has
// it further on. Specification and unit are searched too, as "entera 1 l" shows.
test.each([
  ['leche', ['3', '2', '1']],
  ['entera 1 l', ['2']],
  ['l leche', ['1', '3', '2']],
  ['CAFE', ['4']],
  ['café', ['4']],
  ['leche cafe', []],
  [' ', []],
])('"%s" finds what can be sold, the best match first: %o', (query, barcodes) => {
  expect(findByName(shelf, query).map(({ barcode }) => barcode)).toEqual(barcodes);
});

test('lists are sorted as people read them, and the newest come first', () => {
  const goods = [
    product('10', 'Ñoquis 10', { retail_price: 5, source_updated_at: 'unknown' }),
    product('9', 'ñoquis 9', { retail_price: 50 }),
    product('2', 'Arroz', { retail_price: 5, source_updated_at: '2026-05-08T12:00:00Z' }),
  ];
  const by = (sort: Parameters<typeof compareProducts>[2]): string[] =>
    goods.toSorted((a, b) => compareProducts(a, b, sort)).map(({ barcode }) => barcode);
  expect(by({ key: 'name', direction: 1 })).toEqual(['2', '9', '10']);
  // Arroz and Ñoquis 10 both cost 5; Arroz comes first although it is last in the input.
  expect(by({ key: 'retail_price', direction: -1 })).toEqual(['9', '2', '10']);
  // A newly chosen date column starts with the newest, and choosing it again turns it round. The
  // unreadable date counts as the oldest.
  const newest = nextSort({ key: 'name', direction: 1 }, 'source_updated_at');
  expect([by(newest), by(nextSort(newest, 'source_updated_at'))]).toEqual([
    ['2', '9', '10'],
    ['10', '9', '2'],
  ]);
  expect(goods.toSorted(compareShortCodeProducts).map(({ barcode }) => barcode)).toEqual(['2', '9', '10']);
});
