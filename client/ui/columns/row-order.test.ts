/*
 * Checks what a cell is worth for sorting and the order of whole rows that follows from it, ties
 * and empty cells included. The rows are small, with just the fields a case needs.
 */
import { describe, expect, it } from 'vitest';
import type { InquiryRow } from '../../../contract/inquiry';
import { inquiryRowValue, type RowOrder, sortedInquiryRows } from './row-order';

const codes = (rows: readonly InquiryRow[]): string[] => rows.map(({ barcode }) => barcode);

/** Barcodes 1, 2, 3 … with these values in a column, in order. */
function ordered(key: keyof InquiryRow, type: string, values: unknown[], direction: RowOrder['direction'] = 'asc') {
  // With fewer than ten values the barcodes rise in the given order, so cells that compare as
  // equal keep it.
  const rows: InquiryRow[] = values.map((value, index) => ({ barcode: String(index + 1), [key]: value }));
  return sortedInquiryRows(rows, { key, type, direction }).map((row) => Reflect.get(row, key));
}

describe('the value of a cell', () => {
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
    // The row has no unit, so only one in the text counts: "6 X 500 ML" is 6, as the first number
    // found has no unit behind it, while "1,5 kg" is 1.5 × 1000.
    expect(inquiryRowValue({ barcode: '1', specification: value }, 'specification', type)).toBe(expected);
  });
});

describe('rows in order', () => {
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
    // 1 KG and 1000 G are both worth 1000, so their texts decide, and there 1 comes before 1000.
    expect(ordered(key, type, [...values], direction)).toEqual(expected);
  });

  it('quantities whose unit stands in another column go by weight', () => {
    const rows = [
      { barcode: '1', specification: '1', unit: 'kg' },
      { barcode: '2', specification: '50', unit: 'g' },
      { barcode: '3', specification: '1.5', unit: 'kg' },
    ];
    const sort: RowOrder = { key: 'specification', type: 'spec', direction: 'asc' };
    // In grams these are 1000, 50 and 1500; by number alone 50 would stand last.
    expect(codes(sortedInquiryRows(rows, sort))).toEqual(['2', '1', '3']);
  });

  it.each(['asc', 'desc'] as const)(
    'with equal cells go by their codes, sign by sign, and then by their place in the source: %s',
    (direction) => {
      // The codes are compared as text, so 10 comes before 9, and then source row 7 before 8.
      // Descending turns only the cells' difference round and not the tie, so both directions give
      // the same list.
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
