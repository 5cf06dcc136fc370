/*
 * Checks how stored settings of the receipts list are read, from missing or partial records to
 * those of earlier versions. Arrangements are written as short texts of column keys, which makes
 * order and visibility comparable in one string. Font sizes are checked apart from that.
 */
import { describe, expect, test } from 'vitest';
import { defaultSalesDocumentsTablePreferences, salesDocumentsPreferences } from './preferences';

/**
 * Turns "sold_at -register" into a visible and a hidden stored column. Keys are joined by
 * underscores, so the minus is free to serve as the mark.
 */
const columns = (keys: string) =>
  keys.split(' ').map((key) => ({ key: key.replace('-', ''), visible: key[0] !== '-' }));

/** "sold_at -register …": the columns as they stand, with a minus before those that are hidden. */
function arranged(stored: unknown): string {
  const preferences = salesDocumentsPreferences(stored);
  return preferences.columns.map(({ key, visible }) => `${visible ? '' : '-'}${key}`).join(' ');
}

const usual = 'sold_at register receipt_no operator sale_amount discount_amount item_count payments';

describe('the list of receipts as it was arranged', () => {
  // In the case with a column for each way of paying, qr_amount and usd_amount both become
  // payments, which takes the earlier place, right after receipt_no. One of the two was visible,
  // so payments is too; the unknown key is dropped and the columns not named follow in their usual
  // order.
  test.each([
    ['nothing was kept', null, usual],
    ['the record has no columns', { headerFontSize: 20 }, usual],
    ['nothing would be left to see', { columns: columns(usual.replace(/(^| )/g, '$1-')) }, usual],
    [
      'a column stands twice: its first place, its last word',
      { orderVersion: 8, columns: columns('receipt_no sold_at -receipt_no') },
      '-receipt_no sold_at register operator sale_amount discount_amount item_count payments',
    ],
    [
      'it is in the order of an earlier version',
      {
        orderVersion: 7,
        columns: columns('receipt_no sold_at -register operator item_count sale_amount discount_amount payments'),
      },
      'sold_at -register receipt_no operator sale_amount discount_amount item_count payments',
    ],
    [
      'an earlier version was arranged by hand',
      {
        orderVersion: 7,
        columns: columns('sold_at receipt_no register operator item_count sale_amount discount_amount payments'),
      },
      'sold_at receipt_no register operator item_count sale_amount discount_amount payments',
    ],
    [
      'each way of paying had a column',
      { columns: columns('receipt_no -qr_amount sale_amount usd_amount unknown') },
      'receipt_no payments sale_amount sold_at register operator discount_amount item_count',
    ],
    [
      'all ways of paying were hidden',
      { columns: columns('receipt_no -qr_amount sale_amount -usd_amount') },
      'receipt_no -payments sale_amount sold_at register operator discount_amount item_count',
    ],
  ])('when %s', (_, stored, expected) => {
    expect(arranged(stored)).toBe(expected);
  });

  test('has sizes that can be read', () => {
    const sizes = (headerFontSize: unknown, bodyFontSize: unknown) => {
      const read = salesDocumentsPreferences({ columns: [], headerFontSize, bodyFontSize });
      return [read.headerFontSize, read.bodyFontSize];
    };
    // 30 is above the header's greatest size and 5 below the body's least, so each moves to its
    // nearest limit.
    expect(sizes(30, 5)).toEqual([24, 9]);
    // Neither text nor 0 counts as a size: both give the usual 11, where limiting the 0 would have
    // given 9.
    expect(sizes('large', 0)).toEqual([11, 11]);
    expect(defaultSalesDocumentsTablePreferences()).toMatchObject({ headerFontSize: 11, bodyFontSize: 11 });
  });
});
