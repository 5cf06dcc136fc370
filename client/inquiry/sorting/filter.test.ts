/*
 * Checks which rows a query finds by words, by barcode and by internal code, and whether the kept
 * search texts follow the list being searched. Those texts are shared by all keyword searches, so
 * the last two tests switch lists, first between whole searches and then in the middle of a
 * preparation.
 */
import { expect, it } from 'vitest';
import type { InquiryRow } from '../../../contract/inquiry';
import type { InquirySearchMode } from '../services';
import { filterWindowsMarketRows, searchTextsInSteps } from './filter';

const rows: InquiryRow[] = [
  { barcode: '779', name: 'Coca-Cola Sabor Original', unit: 'L', specification: '2,25', internal_code: ' 123 ' },
  { barcode: '780', name: '火腿 JAMÓN CRUDO', category: '冷藏', source_row: 45 },
  { barcode: '781', name: 'Café', short_name: 'CAFE MOLIDO', additional_info: 'con\nazúcar' },
];

const found = (query: string, mode?: InquirySearchMode): string[] =>
  filterWindowsMarketRows(rows, query, mode).map(({ barcode }) => barcode);

// '0779' finds nothing because barcodes are compared as strings, 'jamon coca' because one product
// must have both words.
it.each<[query: string, mode: InquirySearchMode | undefined, expected: string[]]>([
  ['  ', undefined, ['779', '780', '781']],
  ['coca   cola', undefined, ['779']],
  ['original 2,25 l', undefined, ['779']],
  ['original 2.25', undefined, ['779']],
  ['jamon', undefined, ['780']],
  ['JAMÓN 冷藏', undefined, ['780']],
  ['café azucar', undefined, ['781']],
  ['jamon coca', undefined, []],
  ['779', 'barcode', ['779']],
  ['0779', 'barcode', []],
  ['123', 'internal', ['779']],
  ['45', 'internal', ['780']],
])('%j in mode %s finds %j', (query, mode, expected) => {
  expect(found(query, mode)).toEqual(expected);
});

it('finds a changed product by its new name only, in whatever list it stands', () => {
  const renamed = rows.map((row) => (row.barcode === '780' ? { ...row, name: 'Queso' } : row));
  const search = (list: InquiryRow[], query: string) =>
    filterWindowsMarketRows(list, query).map(({ barcode }) => barcode);
  expect(search(rows, 'jamon')).toEqual(['780']);
  expect(search(renamed, 'jamon')).toEqual([]);
  // Without the first row, product 780 stands at place 0, where the text of 779 was kept.
  expect(search(renamed.slice(1), 'queso')).toEqual(['780']);
  expect(search(rows, 'jamon')).toEqual(['780']);
});

it('finds by what a list says although another one was being prepared', () => {
  const many = Array.from(
    { length: 3000 },
    (_, index): InquiryRow => ({ barcode: String(index), name: `NUEVO ${index}` }),
  );
  const preparation = searchTextsInSteps(many);
  // Stops after place 0. Each search below cuts the kept texts back to three rows, so this
  // preparation must not count as ready when it ends.
  preparation.next();
  expect(found('jamon')).toEqual(['780']);
  for (let step = preparation.next(); !step.done; step = preparation.next()) expect(found('jamon')).toEqual(['780']);
  expect(found('jamon')).toEqual(['780']);
  expect(filterWindowsMarketRows(many, 'nuevo')).toEqual(many);
});
