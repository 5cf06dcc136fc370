/*
 * Feeds hand-made stored values into `tableSettingsFrom` and checks the order, the column values
 * and the head size that come out. The usual order is taken from `labelPrintColumns` itself, so a
 * column added there needs no change in the order test.
 */
import { expect, test } from 'vitest';
import { labelPrintColumns } from './columns';
import { tableSettingsFrom } from './settings';

const usualOrder = labelPrintColumns.map(({ key }) => key);
const orderOf = (stored: unknown) => tableSettingsFrom(stored).columns.map(({ key }) => key);
const columnIn = (stored: unknown, key: string) => tableSettingsFrom(stored).columns.find((each) => each.key === key);

test('named columns stand first and every other one follows, whatever earlier versions and strangers have stored', () => {
  const columns = [{ key: 'stock' }, { key: 'gone' }, { key: 'name' }, { key: 'stock' }];
  const rest = usualOrder.filter((key) => key !== 'stock' && key !== 'name');
  expect(orderOf({ orderVersion: 2, columns })).toEqual(['stock', 'name', ...rest]);
  // Without order version 2, or without a usable list of columns, the stored order counts for
  // nothing.
  for (const stored of [{ orderVersion: 1, columns }, columns, null, 'x', { orderVersion: 2, columns: 7 }]) {
    expect(orderOf(stored)).toEqual(usualOrder);
  }
});

test('a list of columns alone, as it was once, keeps their values and shows what waits', () => {
  const stored = [
    { key: 'label_pending', visible: false },
    { key: 'updated_at', label: '改于', width: 99 },
  ];
  expect(columnIn(stored, 'label_pending')?.visible).toBe(true);
  expect(columnIn(stored, 'source_updated_at')).toMatchObject({ label: '改于', width: 99 });
});

test.each([
  ['label', 'a'.repeat(35), 'a'.repeat(30)],
  ['label', '   ', '名称'],
  ['width', 2000, 1000],
  ['width', 10, 45],
  ['width', null, 500],
  ['size', 40, 32],
  ['color', 'red', '#000000'],
  ['color', '#A0b1C2', '#A0b1C2'],
  ['bold', 'yes', true],
] as const)('a column whose %s is stored as %j has %j', (member, value, expected) => {
  // Numbers out of range move to the nearest limit (2000 becomes 1000), while null is no number
  // and gives way to the usual 500.
  const stored = { orderVersion: 2, columns: [{ key: 'name', [member]: value }] };
  expect(columnIn(stored, 'name')?.[member]).toBe(expected);
});

// Zero counts as nothing stored, so it gives 16 and isn't raised to the least size, 9.
test.each([
  [0, 16],
  [30, 24],
  [undefined, 16],
  [12, 12],
])('heads stored as %j are written with %j pixels', (headerFontSize, expected) => {
  expect(tableSettingsFrom({ headerFontSize }).headerFontSize).toBe(expected);
});
