/*
 * Holds the layout model to its promises: whatever is stored becomes a complete layout, presets
 * hide the right groups, and moving a group makes the layout the user's own. The expected lists
 * are mostly derived from the groups themselves, so a new group joins them without an edit here.
 * The dividers' limits and the old dollar layout have cases of their own.
 */
import { expect, it } from 'vitest';
import { groups } from './groups';
import { effectiveHidden, move, normalize, normalizeDivider, preset } from './model';

const keys = groups.map(({ key }) => key);
/**
 * normalize adds chinese_name to what the preset hides; without it, these are the seven groups
 * that the old dollar layout hid.
 */
const seldomUsed = preset('basic').hidden.filter((key) => key !== 'chinese_name');
const bar = { text: '价格', size: 20, align: 'center', color: '#ABCDEF', background: '#ffffff' };
const bars = (...numbers: number[]) => Object.fromEntries(numbers.map((number) => [`divider-${number}`, bar]));

// In the last record each field has the wrong type. Even 'yes' doesn't turn a layout on, only true
// does.
it.each([undefined, null, 'broken', [], { enabled: 'yes', order: 7, hidden: 'all', widths: null }])(
  'anything gives the editor as it comes: %j',
  (record) => {
    expect(normalize(record)).toEqual({
      version: 1,
      enabled: false,
      order: keys,
      hidden: ['chinese_name'],
      widths: Object.fromEntries(keys.map((key) => [key, 6])),
      previewCurrency: 'ARS',
    });
  },
);

it.each([
  ['compact', keys.filter((key) => !['name', 'spec_unit', 'carton', 'prices'].includes(key)), 'ARS'],
  ['basic', [...seldomUsed, 'chinese_name'], 'ARS'],
  ['usd', [], 'USD'],
  ['own', ['chinese_name'], 'ARS'],
] as const)('the preset %s hides what it should', (name, hidden, previewCurrency) => {
  const layout = preset(name);
  expect(layout).toMatchObject({ enabled: true, preset: name, order: keys, previewCurrency });
  // Sorted, since which groups are hidden counts here and not their order.
  expect([...layout.hidden].sort()).toEqual([...hidden].sort());
  // A preset is already normal, so storing it and reading it back changes nothing.
  expect(normalize(layout)).toEqual(layout);
});

it('what must be seen stays, and each thing is named once', () => {
  const layout = normalize({
    enabled: true,
    order: ['prices', 'divider-1', 'prices', 'nothing', 'name', 'divider-01', 'divider-9'],
    hidden: ['name', 'image', 'divider-1', 'image', 'nothing'],
    widths: { sales: 2, short_name: 2, 'divider-1': 3 },
    dividers: { ...bars(1, 2), 'divider-01': bar },
  });
  // The second prices and the unknown key fall out, and chinese_name, absent from the order, comes
  // in right after name.
  expect(layout.order.slice(0, 4)).toEqual(['prices', 'divider-1', 'name', 'chinese_name']);
  // One divider is left: divider-01 is no valid key, divider-9 has no bar and divider-2 has no
  // place in the order.
  expect(layout.order).toHaveLength(keys.length + 1);
  expect(layout.hidden).toEqual(['image', 'chinese_name']);
  // A third is not among the widths of sales, so it becomes 6, and a divider has 6 whatever is
  // stored.
  expect(layout.widths).toMatchObject({ sales: 6, short_name: 2, 'divider-1': 6 });
  expect(Object.keys(layout.dividers ?? {})).toEqual(['divider-1']);
});

it('there are twelve dividers at most, and none without the user’s own layout', () => {
  // Thirteen is one more than the limit.
  const numbers = Array.from({ length: 13 }, (_, index) => index + 1);
  const record = { order: numbers.map((number) => `divider-${number}`), dividers: bars(...numbers), hidden: ['image'] };
  expect(Object.keys(normalize({ ...record, enabled: true }).dividers ?? {})).toHaveLength(12);
  // Without enabled the stored order isn't read, and the dividers go with it, but the hidden image
  // is kept.
  expect(normalize(record)).toMatchObject({ order: keys, hidden: ['image', 'chinese_name'] });
  expect(normalize(record).dividers).toBeUndefined();
});

it('the first dollar layout shows all again, unless the user has arranged it', () => {
  const old = { enabled: true, preset: 'usd', order: keys, hidden: seldomUsed };
  expect(normalize(old).hidden).toEqual([]);
  // The same groups stay hidden here because the preset is gone; in the next case the preset is
  // still there, but the order differs.
  expect(normalize(move({ ...old, preset: undefined }, 'image', 'sales')).hidden).toEqual(seldomUsed);
  const moved = ['image', ...keys.filter((key) => key !== 'image')];
  expect(normalize({ ...old, order: moved }).hidden).toEqual(seldomUsed);
  expect(normalize({ ...old, enabled: false })).toEqual(normalize());
});

it('a new product always has its category', () => {
  expect(effectiveHidden(preset('compact'), 'edit')).toContain('category');
  expect(effectiveHidden(preset('compact'), 'create')).not.toContain('category');
});

it('whoever moves a group has a layout of his own', () => {
  const moved = move(preset('basic'), 'image', 'name');
  // The moved group lands directly before its target.
  expect(moved.order.slice(0, 3)).toEqual(['sales', 'image', 'name']);
  expect(moved.preset).toBeUndefined();
  expect(move(preset('basic'), 'image', 'image')).toEqual(preset('basic'));
});

// A size of 0 or one that can't be read counts as missing and gives 16, while 5 is a real size and
// is raised to 10.
it.each([
  [{ size: 0 }, { size: 16 }],
  [{ size: '' }, { size: 16 }],
  [{ size: 'big' }, { size: 16 }],
  [{ size: 5 }, { size: 10 }],
  [{ size: '99' }, { size: 36 }],
  [{ text: '字'.repeat(81) }, { text: '字'.repeat(80) }],
  [
    { color: '#ABCDEF', background: '#abc' },
    { color: '#ABCDEF', background: normalizeDivider().background },
  ],
  [{ align: 'justify' }, { align: 'left' }],
])('a divider of %j becomes %j', (divider, expected) => {
  expect(normalizeDivider(divider)).toEqual({ ...normalizeDivider(), ...expected });
});
