/*
 * Checks how a cell becomes a comparable value, how rows are ordered by such values, and that the
 * order kept for a catalogue stays right. The direct sort, sortedInquiryRows, is first tested
 * against written results and then serves as the measure for sortedCatalogueRows. That one gets
 * the whole catalogue and the rows to be put in order, and is called repeatedly with changed lists
 * so that an outdated order would show.
 */
import { describe, expect, it } from 'vitest';
import type { InquiryRow } from '../../../contract/inquiry';
import type { InquirySort } from '../services';
import { sortedCatalogueRows } from './catalogue';
import { inquiryRowValue, sortedInquiryRows } from './row-values';

const codes = (rows: readonly InquiryRow[]): string[] => rows.map(({ barcode }) => barcode);

/** Barcodes 1, 2, 3 … with these values in a column, in order. */
function ordered(key: keyof InquiryRow, type: string, values: unknown[], direction: InquirySort['direction'] = 'asc') {
  const rows: InquiryRow[] = values.map((value, index) => ({ barcode: String(index + 1), [key]: value }));
  // Gives back the raw cells, so that null and an empty string can be told apart in the result.
  return sortedInquiryRows(rows, { key, type, direction }).map((row) => Reflect.get(row, key));
}

describe('the value of a cell', () => {
  // Weights and volumes come out in grams and millilitres, so '1,5 kg' is 1500. A pack such as '6
  // X 500 ML' counts by its first number, 6, and a text without a number stays text in capitals.
  it.each([
    ['spec', '1,5 kg', 1500],
    ['spec', '500 ML', 500],
    ['spec', '1 L', 1000],
    ['spec', '250cc', 250],
    ['spec', '6 X 500 ML', 6],
    ['spec', 'surtido', 'SURTIDO'],
    ['date', '2026-03-12T18:42:00Z', Date.UTC(2026, 2, 12, 18, 42)],
    ['date', 'ayer', null],
    ['number', '12.5', 12.5],
    ['number', 'doce', null],
    ['text', '', null],
  ])('of type %s that says %j is %j', (type, value, expected) => {
    expect(inquiryRowValue({ barcode: '1', specification: value }, 'specification', type)).toBe(expected);
  });
});

describe('rows in order', () => {
  // Empty cells come last in descending order too. Null stands before '' here only because its row
  // has the lower barcode, 2 against 4.
  it.each([
    [
      'empty prices stand last, also from the top',
      'retail_price',
      'number',
      'desc',
      [5, null, 20, ''],
      [20, 5, null, ''],
    ],
    [
      'names go by their numbers, not by case or accents',
      'name',
      'text',
      'asc',
      ['té 10', 'TE 9', 'Té 9 b'],
      ['TE 9', 'Té 9 b', 'té 10'],
    ],
    [
      'equal quantities go by their words',
      'specification',
      'spec',
      'asc',
      ['1 KG', '1000 G', '900 G'],
      ['900 G', '1 KG', '1000 G'],
    ],
    [
      'unreadable dates count as empty',
      'expiration_date',
      'date',
      'desc',
      ['x', '2026-01-01', '2027-01-01'],
      ['2027-01-01', '2026-01-01', 'x'],
    ],
  ] as const)('%s', (_, key, type, direction, values, expected) => {
    expect(ordered(key, type, [...values], direction)).toEqual(expected);
  });

  it('quantities whose unit stands in another column go by weight', () => {
    // In grams these are 1000, 50 and 1500; by the bare numbers, 50 would come last.
    const rows = [
      { barcode: '1', specification: '1', unit: 'kg' },
      { barcode: '2', specification: '50', unit: 'g' },
      { barcode: '3', specification: '1.5', unit: 'kg' },
    ];
    const sort: InquirySort = { key: 'specification', type: 'spec', direction: 'asc' };
    expect(codes(sortedInquiryRows(rows, sort))).toEqual(['2', '1', '3']);
    expect(codes(sortedCatalogueRows(rows, rows, sort))).toEqual(['2', '1', '3']);
    // Only the unit changes, not the column that is sorted by: 1 g now comes before 50 g, so a
    // kept order has to notice other columns as well.
    const packedAnew = rows.map((row) => (row.barcode === '1' ? { ...row, unit: 'g' } : row));
    expect(codes(sortedCatalogueRows(packedAnew, packedAnew, sort))).toEqual(['1', '2', '3']);
  });

  it.each(['asc', 'desc'] as const)(
    'with equal cells go by their codes, sign by sign, and then by their place in the source: %s',
    (direction) => {
      // As text '10' comes before '9'. Neither the codes nor the source rows turn round when the
      // direction is descending.
      const rows = [
        { barcode: '9', unit: 'u' },
        { barcode: '10', unit: 'u', source_row: 8 },
        { barcode: '10', unit: 'u', source_row: 7 },
      ];
      const sorted = sortedInquiryRows(rows, { key: 'unit', type: 'text', direction });
      expect(sorted.map(({ barcode, source_row }) => `${barcode}/${source_row ?? ''}`)).toEqual(['10/7', '10/8', '9/']);
    },
  );
});

describe('the kept order of a catalogue', () => {
  const units = ['u', 'kg', '', 'ml', 'U'];
  // 4001 is a prime, so the 4000 barcodes are all different and no tie is left open. The few units
  // and prices repeat often, and a price of 0 becomes an empty cell.
  const catalogue: InquiryRow[] = Array.from({ length: 4000 }, (_, index) => ({
    barcode: String((index * 7919) % 4001),
    unit: units[index % 5],
    retail_price: (index * 31) % 97 || undefined,
  }));
  const sorts: InquirySort[] = [
    { key: 'unit', type: 'text', direction: 'asc' },
    { key: 'unit', type: 'text', direction: 'desc' },
    { key: 'retail_price', type: 'number', direction: 'desc' },
  ];

  it('is the order of sorting, for all products and for some', () => {
    const some = catalogue.filter((_, index) => index % 3 === 0);
    for (const sort of sorts) {
      for (const found of [catalogue, some, []]) {
        expect(codes(sortedCatalogueRows(catalogue, found, sort))).toEqual(codes(sortedInquiryRows(found, sort)));
      }
    }
  });

  it('follows products that changed, came and went, and a catalogue that was read anew', () => {
    const changed = catalogue.map((row, index) => (index % 500 === 7 ? { ...row, unit: 'kg', retail_price: 1 } : row));
    changed.push({ barcode: '9999', unit: 'a', retail_price: 50 });
    // The same values in new objects, as after another reading of the list.
    const anew = structuredClone(changed);
    // Moves each remaining product 100 places forward.
    const shortened = anew.slice(100);
    for (const sort of sorts) {
      for (const list of [changed, anew, shortened]) {
        expect(codes(sortedCatalogueRows(list, list, sort))).toEqual(codes(sortedInquiryRows(list, sort)));
      }
    }
  });

  it('follows prices that are filled in later', () => {
    // Copies, because the prices are written into the rows below and the catalogue is shared with
    // the other tests.
    const rows: InquiryRow[] = catalogue.slice(0, 300).map((row) => ({ ...row }));
    const sort: InquirySort = { key: 'cost_price', type: 'number', direction: 'asc' };
    sortedCatalogueRows(rows, rows, sort);
    // The list and its rows stay the same objects, so comparing references can't reveal the
    // change. Falling prices reverse the places: the last row gets -299 and comes first.
    for (const [index, row] of rows.entries()) row.cost_price = -index;
    expect(codes(sortedCatalogueRows(rows, rows, sort))).toEqual(codes(sortedInquiryRows(rows, sort)));
  });
});
