/*
 * Holds the kept column orders against plain sorting, which serves as the measure of what is
 * right. The orders live in the module under the column's key, so a test may start with what an
 * earlier one has taught them.
 */
import { describe, expect, it } from 'vitest';
import type { InquiryRow } from '../../../contract/inquiry';
import { sortedInquiryRows } from '../../ui/columns/row-order';
import type { InquirySort } from '../services';
import { sortedCatalogueRows } from './catalogue';

const codes = (rows: readonly InquiryRow[]): string[] => rows.map(({ barcode }) => barcode);

describe('the kept order of a catalogue', () => {
  const units = ['u', 'kg', '', 'ml', 'U'];
  // 7919 and 4001 share no factor, so the 4000 barcodes are all different and out of order: index
  // 1 gives 3918. Units and prices repeat often, which puts the order among equal cells to the
  // test, and every 97th price is empty.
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

  it('weighs a quantity anew whose unit has changed', () => {
    const rows = [
      { barcode: '1', specification: '1', unit: 'kg' },
      { barcode: '2', specification: '50', unit: 'g' },
    ];
    const sort: InquirySort = { key: 'specification', type: 'spec', direction: 'asc' };
    expect(codes(sortedCatalogueRows(rows, rows, sort))).toEqual(['2', '1']);
    // Only the unit differs: 1 kg came after 50 g, but 1 g comes before it.
    const packedAnew = rows.map((row) => ({ ...row, unit: 'g' }));
    expect(codes(sortedCatalogueRows(packedAnew, packedAnew, sort))).toEqual(['1', '2']);
  });

  it('follows products that changed, came and went, and a catalogue that was read anew', () => {
    // Eight records change and one is added, few enough to be put in place singly.
    const changed = catalogue.map((row, index) => (index % 500 === 7 ? { ...row, unit: 'kg', retail_price: 1 } : row));
    changed.push({ barcode: '9999', unit: 'a', retail_price: 50 });
    // Copies are new objects, so products must be recognised by barcode and cell.
    const anew = structuredClone(changed);
    // Every product moves up 100 places and no longer matches its old one, so the column must be
    // learned again.
    const shortened = anew.slice(100);
    for (const sort of sorts) {
      for (const list of [changed, anew, shortened]) {
        expect(codes(sortedCatalogueRows(list, list, sort))).toEqual(codes(sortedInquiryRows(list, sort)));
      }
    }
  });

  it('follows prices that are filled in later', () => {
    const rows: InquiryRow[] = catalogue.slice(0, 300).map((row) => ({ ...row }));
    const sort: InquirySort = { key: 'cost_price', type: 'number', direction: 'asc' };
    // Called only to have the order learned while the prices are still empty.
    sortedCatalogueRows(rows, rows, sort);
    // The same records are changed in place, so their identity can't reveal that a cell is new.
    for (const [index, row] of rows.entries()) row.cost_price = -index;
    expect(codes(sortedCatalogueRows(rows, rows, sort))).toEqual(codes(sortedInquiryRows(rows, sort)));
  });
});
