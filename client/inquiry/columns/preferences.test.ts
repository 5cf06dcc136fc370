/*
 * Tries three things without a page: how stored preferences are brought into a valid form, how the
 * settings form's inputs become new preferences, and where columns stand on the phone's card. The
 * first group goes through tablePreferencesFrom with records that are incomplete, outdated or out
 * of bounds. The second starts from the usual desktop preferences and changes the barcode column
 * alone, except where it hides them all. The last gives cardPositions short patterns of visible
 * and hidden columns.
 */
import { describe, expect, it } from 'vitest';
import { preferencesFromInputs, type SettingsInputs } from '../column-settings/values';
import type { InquiryColumn, InquiryTablePreferences } from '../services';
import { androidInquiryPrimaryColumnOrder, columnKeys, defaultTablePreferences } from './columns';
import { tablePreferencesFrom } from './preferences';
import { cardPositions } from './style';

const keysOf = ({ columns }: InquiryTablePreferences): string[] => columns.map(({ key }) => key);

/**
 * Throws with the key in the message, so a lost column fails by name and not as an undefined value
 * further on.
 */
function columnOf(preferences: InquiryTablePreferences, key: string): InquiryColumn {
  const column = preferences.columns.find((each) => each.key === key);
  if (!column) throw new Error(`There is no column ${key}.`);
  return column;
}

/** What comes back of one stored column. */
function reread(stored: object, { isPhone = false, ...record }: { isPhone?: boolean; [field: string]: unknown } = {}) {
  // The record is spread last, so a case can replace the order version or add fields beside the
  // one stored column.
  const preferences = tablePreferencesFrom({ orderVersion: 2, columns: [stored], ...record }, isPhone);
  return columnOf(preferences, String(Reflect.get(stored, 'key')));
}

describe('stored settings of the product table', () => {
  it.each([null, 'text', [], {}, { columns: 'none' }])(
    'are the usual ones when nothing usable is stored: %j',
    (stored) => {
      expect(tablePreferencesFrom(stored, false)).toEqual(defaultTablePreferences(false));
    },
  );

  // Each case stores one retail_price column. The label with the apples has 21 signs but 23 code
  // units; cutting at 20 units would split the first apple, while cutting at 20 signs keeps it
  // whole. An unknown colour falls back to this column's own #211a15, not to the common one, and
  // the size 90 comes down to 28.
  it.each([
    ['too narrow', { width: 20 }, { width: 45 }],
    ['too wide', { width: 2000 }, { width: 800 }],
    ['without a width', {}, { width: 130 }],
    ['with a label of earlier versions', { label: '售价' }, { label: '零售价' }],
    ['with a label that is too long', { label: '价'.repeat(25) }, { label: '价'.repeat(20) }],
    [
      'with a sign at the end of its label that would be cut in half',
      { label: `${'价'.repeat(19)}🍎🍎` },
      { label: `${'价'.repeat(19)}🍎` },
    ],
    ['hidden though it is usually shown', { visible: false }, { visible: false }],
    [
      'with other values than ours',
      { color: 'red', bold: 1, fontSize: 90 },
      { color: '#211a15', bold: true, fontSize: 28 },
    ],
    ['with a type and a name of its own', { type: 'text', original: 'x' }, { type: 'number', original: '零售价' }],
  ])('mend a column %s', (_, stored, expected) => {
    expect(reread({ key: 'retail_price', ...stored })).toMatchObject(expected);
  });

  it('keep the order of known columns, each once, and add the missing ones', () => {
    // The unknown key and the second unit drop out, leaving unit and name; specification then
    // follows name, as it does in the usual order.
    const stored = ['unit', 'gone', 'name', 'unit'].map((key) => ({ key }));
    const keys = keysOf(tablePreferencesFrom({ orderVersion: 2, columns: stored }, false));
    expect(keys.slice(0, 3)).toEqual(['unit', 'name', 'specification']);
    // Sorted on both sides, this shows that no column is lost or doubled, wherever it was put.
    expect(keys.toSorted()).toEqual(columnKeys.toSorted());
  });

  it('of the time before columns had an order keep all else', () => {
    // There is no orderVersion, so the stored order unit, name gives way to the usual one. The old
    // common size 13 goes to unit, which has no size of its own, while name keeps its 20. The
    // header's 11 comes back as 16.
    const stored = {
      headerFontSize: 11,
      bodyFontSize: 13,
      columns: [
        { key: 'unit', visible: false },
        { key: 'name', fontSize: 20 },
      ],
    };
    const preferences = tablePreferencesFrom(stored, false);
    expect(keysOf(preferences)).toEqual(columnKeys);
    expect(preferences.headerFontSize).toBe(16);
    expect(columnOf(preferences, 'unit')).toMatchObject({ visible: false, fontSize: 13 });
    expect(columnOf(preferences, 'name').fontSize).toBe(20);
  });

  it('bring the phone its first columns to the front and leave the others in their order', () => {
    // Version 2 is older than the phone's 3, so the nine primary columns move to the front. Stock
    // and barcode follow in their stored order, and the stored label of name gives way to the
    // phone's word.
    const stored = ['stock', 'name', 'barcode'].map((key) => ({ key, label: '自己的' }));
    const preferences = tablePreferencesFrom({ orderVersion: 2, columns: stored }, true);
    expect(keysOf(preferences).slice(0, 11)).toEqual([...androidInquiryPrimaryColumnOrder, 'stock', 'barcode']);
    expect(columnOf(preferences, 'name').label).toBe('品名');
  });

  // With version 3 the stored order stands and missing columns are fitted in. Behind
  // after_tax_price comes profit_percent, its successor among the primary columns, and behind that
  // retail_price, which can follow a column that was itself just added.
  it.each([
    ['behind the one before it', ['after_tax_price', 'name'], ['after_tax_price', 'profit_percent', 'retail_price']],
    ['at the end without that one', ['name', 'stock'], ['name', 'specification', 'unit']],
  ])('put a new column of the phone %s', (_, stored, expected) => {
    const columns = stored.map((key) => ({ key }));
    expect(keysOf(tablePreferencesFrom({ orderVersion: 3, columns }, true)).slice(0, 3)).toEqual(expected);
  });
});

describe('the settings form', () => {
  const current = defaultTablePreferences(false);
  // The changes reach barcode alone, while visible applies to each column. Its usual size on a
  // wide screen is 15, the same as the input given here.
  const inputs = (changes: object = {}, visible = true): SettingsInputs => ({
    headerFontSize: '',
    showPreviewDecimals: null,
    columns: current.columns.map(({ key, label, color, bold }) => ({
      key,
      label,
      color,
      bold,
      visible,
      fontSize: '15',
      ...(key === 'barcode' ? changes : {}),
    })),
  });
  const save = (changes: object, isPhone = false) =>
    columnOf(preferencesFromInputs(current, inputs(changes), { isPhone, isNarrow: false }), 'barcode');

  // Entering 15 is stored as null, so the column goes on following the style sheet; an emptied
  // field is stored as the number 15. A label of blanks counts as empty and leaves the old one.
  it.each([
    ['the usual size', { fontSize: '15' }, { fontSize: null }],
    ['a size out of bounds', { fontSize: '40' }, { fontSize: 28 }],
    ['an emptied size', { fontSize: '' }, { fontSize: 15 }],
    ['an emptied label', { label: ' ' }, { label: '条码' }],
    ['a label of its own', { label: ' EAN ' }, { label: 'EAN' }],
  ])('keeps %s', (_, changes, expected) => {
    expect(save(changes)).toMatchObject(expected);
  });

  // On the phone the label input is passed over and the column keeps the label it had.
  it('lets the phone keep its own words', () => {
    expect(save({ label: 'EAN' }, true).label).toBe('条码');
  });

  // The second argument hides the other columns as well; one visible column would be enough for
  // the form to be accepted.
  it('refuses to hide every column', () => {
    expect(() =>
      preferencesFromInputs(current, inputs({ visible: false }, false), { isPhone: false, isNarrow: false }),
    ).toThrow('至少勾选一列');
  });
});

it.each([
  ['in pairs', 'xxxx', ['1 / 1', '1 / 2', '2 / 1', '2 / 2']],
  ['alone on their line', 'x-x-', ['1 / 1 / auto / span 2', '', '2 / 1 / auto / span 2', '']],
  ['closer together past a hidden pair', '--xx', ['', '', '1 / 1', '1 / 2']],
])('columns stand on the phone’s card %s', (_, shown, expected) => {
  const columns = [...shown].map((sign) => ({ visible: sign === 'x' }));
  // Positions of hidden columns are blanked before comparing, so the test doesn't prescribe what
  // they are.
  expect(cardPositions(columns).map((position, index) => (columns[index]?.visible ? position : ''))).toEqual(expected);
});
