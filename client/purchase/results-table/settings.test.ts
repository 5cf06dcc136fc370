/*
 * Fixes how stored table settings are read: what is corrected, what is filled in, and what depends
 * on the version of the record. Most cases go through normalize, or through loadPreferences where
 * the whole record matters. The rest check the starting columns, the fitting of a head's font and
 * the list of figures asked of the server.
 */
import { expect, it } from 'vitest';
import { PURCHASE_METRIC_FIELDS, PURCHASE_TABLE_COLUMNS, type PurchaseTableColumn } from './columns';
import {
  defaults,
  fitHeaderFont,
  loadPreferences,
  metricFields,
  normalize,
  type PurchaseTableSettings,
} from './settings';

const order = ({ columns }: PurchaseTableSettings): string[] => columns.map(({ key }) => key);

/** What becomes of one stored column. */
function read(column: object, { version = 15, host = 'desktop' as 'desktop' | 'phone' } = {}) {
  // normalize also fills in the columns that the record lacks, so the one under test has to be
  // picked out by its key.
  return normalize({ version, columns: [column] }, host).columns.find(({ key }) => key === Reflect.get(column, 'key'));
}

it.each<[host: 'desktop' | 'phone', first: string[], last: string]>([
  ['desktop', ['ean', 'database_name', 'specification', 'unit', 'store_profit_percent'], 'min_quantity'],
  ['phone', ['database_name', 'reference_cost', 'unit_price', 'cost_change_percent', 'retail_price'], 'min_quantity'],
])('the %s begins with every column once, and those that matter there first', (host, first, last) => {
  const keys = order(defaults(host));
  // Comparing the sorted lists finds a missing key as well as a doubled one.
  expect([...keys].sort()).toEqual(PURCHASE_TABLE_COLUMNS.map(({ key }) => key).sort());
  expect([keys.slice(0, 5), keys.at(-1)]).toEqual([first, last]);
});

// A width of null or '' must not be read as 0, which would end up at the least width of 48 instead
// of the usual 160. Numbers are rounded and then held within their limits: 99.6 becomes 100, 5000
// becomes 1400. Version decides in two places: an own label for markup counts from version 10 on,
// and black for a sales column from 14 on; in older records both give way to the usual.
it.each<[stored: object, expected: Partial<PurchaseTableColumn>, on?: { version?: number; host?: 'phone' }]>([
  [{ key: 'database_name', visible: false }, { visible: true }],
  [{ key: 'ean', visible: 'yes' }, { visible: false }],
  [{ key: 'ean', label: '  ' }, { label: '条码/货号' }],
  [{ key: 'ean', label: '长'.repeat(40) }, { label: '长'.repeat(30) }],
  [{ key: 'markup', label: '加价率' }, { label: '利润' }, { version: 9 }],
  [{ key: 'markup', label: '加价率' }, { label: '加价率' }, { version: 10 }],
  [{ key: 'ean', width: 'abc' }, { width: 160 }],
  [{ key: 'ean', width: null }, { width: 160 }],
  [{ key: 'ean', width: '' }, { width: 160 }],
  [{ key: 'ean', width: 5000 }, { width: 1400 }],
  [{ key: 'ean', width: 99.6 }, { width: 100 }],
  [{ key: 'ean', width: 12.6 }, { width: 48 }],
  [{ key: 'database_name', width: 10 }, { width: 300 }],
  [{ key: 'database_name', width: 10 }, { width: 120 }, { host: 'phone' }],
  [{ key: 'ean', fontSize: 40 }, { fontSize: 32 }],
  [{ key: 'ean', fontSize: 12.6 }, { fontSize: 13 }],
  [{ key: 'ean', color: 'red' }, { color: '#000000' }],
  [{ key: 'ean', color: '#12345' }, { color: '#000000' }],
  [{ key: 'ean', color: '#1234567' }, { color: '#000000' }],
  [{ key: 'ean', color: '#ABCDEF' }, { color: '#ABCDEF' }],
  [{ key: 'sales_60_days', color: '#000000' }, { color: '#1f6361' }, { version: 13 }],
  [{ key: 'sales_60_days', color: '#000000' }, { color: '#000000' }, { version: 14 }],
])('a stored %j becomes %j', (stored, expected, on) => {
  expect(read(stored, on)).toMatchObject(expected);
});

it('unknown columns are dropped, and of two with one key the first one counts', () => {
  // The null and the unknown key are dropped and the second unit is ignored. One column is left,
  // and the other 21 are filled in behind it.
  const columns = [null, { key: 'secret' }, { key: 'unit', width: 90 }, { key: 'unit', width: 200 }];
  const settings = normalize({ version: 15, columns });
  expect([settings.columns.length, settings.columns[0]?.key, settings.columns[0]?.width]).toEqual([22, 'unit', 90]);
});

it('columns that a record lacks come after those that they belong to', () => {
  // The record has no columns at all, yet the result isn't the desktop's starting order. There
  // stock and sales stand after supplier_name; here they follow unit.
  const settings = loadPreferences({ version: 15, headerFont: 20, showDecimals: true });
  expect(settings).toMatchObject({ headerFont: 20, showDecimals: true });
  expect(order(settings).join(' ')).toBe(
    'ean database_name specification unit store_stock sales_30_days sales_60_days sales_180_days ' +
      'store_profit_percent cost_price total_fee_percent after_tax_price reference_cost unit_price ' +
      'cost_change_percent retail_price markup profit supplier_name source stock min_quantity',
  );
});

// The same four columns go in both times. Up to version 12 the profit is moved to the front of
// them, while from 13 on their order is taken as the user's own.
it.each([
  [12, ['store_profit_percent', 'cost_price', 'total_fee_percent', 'after_tax_price']],
  [13, ['cost_price', 'total_fee_percent', 'store_profit_percent', 'after_tax_price']],
])("in a record of version %i the shop's profit and costs stand as %j", (version, expected) => {
  const keys = ['cost_price', 'total_fee_percent', 'store_profit_percent', 'after_tax_price'];
  expect(order(normalize({ version, columns: keys.map((key) => ({ key })) })).slice(0, 4)).toEqual(expected);
});

// A desktop record of version 14 loses its 20 and gets the usual 16. From 15 on the size is kept
// within 9 and 24. On the phone a 13 from version 15 is replaced by 10 while a 12 stays, and in
// version 16 the 13 stays too.
it.each<[stored: unknown, host: 'desktop' | 'phone', headerFont: number]>([
  [null, 'desktop', 16],
  [{ version: 14, headerFont: 20 }, 'desktop', 16],
  [{ version: 15, headerFont: 30 }, 'desktop', 24],
  [{ version: 15, headerFont: 5 }, 'desktop', 9],
  [{ version: 15, headerFont: 13 }, 'desktop', 13],
  [{ version: 15, headerFont: 13 }, 'phone', 10],
  [{ version: 15, headerFont: 12 }, 'phone', 12],
  [{ version: 16, headerFont: 13 }, 'phone', 13],
])('of %j the %s has heads of %i pixels', (stored, host, headerFont) => {
  expect(loadPreferences(stored, host)).toMatchObject({ headerFont, version: host === 'phone' ? 16 : 15 });
});

// The font shrinks in proportion to the room: 16 × 90 / 100 = 14.4. With 50 of 100 it would be 8
// and is raised to 9. A head that needs nothing keeps its full size, though there is no room
// either.
it.each([
  [16, 120, 100, 16],
  [16, 0, 0, 16],
  [16, 90, 100, 14.4],
  [16, 50, 100, 9],
  [16, 0, 100, 9],
])('a head of %i pixels with room for %i of the %i that it needs has %d', (font, available, needed, expected) => {
  expect(fitHeaderFont(font, available, needed)).toBe(expected);
});

it("the server is asked for the shop's own figures that are shown, always in one order", () => {
  expect(metricFields()).toEqual(['sales_60_days']);
  // Reversed and all shown, so a list that followed the columns would come out backwards. The
  // settings dialog relies on the fixed order when it compares the figures before and after
  // saving.
  const columns = [...defaults().columns].reverse().map((column) => ({ ...column, visible: true }));
  expect(metricFields(normalize({ version: 15, columns }))).toEqual(PURCHASE_METRIC_FIELDS);
});
