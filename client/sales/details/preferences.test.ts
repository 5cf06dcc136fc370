/*
 * Checks how stored column settings are read: an earlier order is split up, and unusable values
 * are limited or replaced.
 */
import { expect, test } from 'vitest';
import { salesDetailsPreferences } from './preferences';

test('a column that once held name and specification becomes three', () => {
  const stored = { orderVersion: 2, columns: ['barcode', 'product_name', 'quantity'].map((key) => ({ key })) };
  const { columns } = salesDetailsPreferences(stored);
  expect(columns.slice(0, 5).map(({ key }) => key)).toEqual([
    'barcode',
    'name',
    'specification',
    'product_name',
    'quantity',
  ]);
  // Its two successors show the same details, so it starts hidden.
  expect(columns.find(({ key }) => key === 'product_name')?.visible).toBe(false);
  // Columns missing from the stored three are added from the defaults.
  expect(columns).toHaveLength(14);
});

// Widths stop at 45 and 500; a word isn't a number and gives the default 190.
test.each([
  [{ width: 20 }, { width: 45 }],
  [{ width: 900 }, { width: 500 }],
  [{ width: 'wide' }, { width: 190 }],
  [{ label: '条'.repeat(40) }, { label: '条'.repeat(30) }],
  [{ label: '   ' }, { label: '商品条码' }],
  [{ visible: 0 }, { visible: false }],
])('a stored column %j is read as %j', (entry, expected) => {
  const [column] = salesDetailsPreferences({ orderVersion: 3, columns: [{ key: 'barcode', ...entry }] }).columns;
  expect(column).toMatchObject(expected);
});
