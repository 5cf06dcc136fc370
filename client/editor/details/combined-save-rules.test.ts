/*
 * Pins down which typed details go into the combined save and which input is refused before it.
 * The cases on changed details spread one override over typed texts that match the stored record,
 * so a key in the answer can only come from that override.
 */
import { expect, test } from 'vitest';
import { changedDetails, checkInventoryOnly, checkNetContent } from './combined-save-rules';
import type { ShownDetails } from './shown';

const detail = {
  inventory_only: false,
  note: '',
  displayed_note: '',
  chinese_name: '马黛茶',
  supplier: { source: 'CUSTOM', name: 'El Trébol' },
  net_quantity: '500',
  net_unit: 'g',
} as ShownDetails;
/**
 * Equals detail field by field, so without an override nothing counts as changed.
 */
const typed = {
  supplier: 'El Trébol',
  netQuantity: '500',
  netUnit: 'g',
  chineseName: '马黛茶',
  stockChange: '',
  reason: '',
};

// Quantity and unit travel as a pair: going from g to kg sends the unchanged 500 along.
test.each([
  ['nothing', {}, {}],
  ['another supplier', { supplier: 'Don José' }, { supplier: { source: 'CUSTOM', name: 'Don José' } }],
  ['no supplier', { supplier: '' }, { supplier: null }],
  ['another unit', { netUnit: 'kg' }, { net_quantity: '500', net_unit: 'kg' }],
  ['no net content', { netQuantity: '', netUnit: '' }, { net_quantity: null, net_unit: null }],
  ['another Chinese name', { chineseName: '茶' }, { chinese_name: '茶' }],
])('only what differs is sent: %s', (_, changes, sent) => {
  expect(changedDetails({ ...typed, ...changes }, detail, false)).toEqual(sent);
});

test('a Chinese name that belongs to the product record isn’t sent twice', () => {
  expect(changedDetails({ ...typed, chineseName: '茶' }, detail, true)).toEqual({});
});

test('net content needs a number and a unit', () => {
  expect(() => checkNetContent('', '')).not.toThrow();
  // The first two are half a pair. The others are whole but fail as numbers: 0 isn't above 0, and
  // Number('x') is NaN.
  for (const [quantity, unit] of [
    ['500', ''],
    ['', 'g'],
    ['0', 'g'],
    ['x', 'g'],
  ] as const) {
    expect(() => checkNetContent(quantity, unit)).toThrow('净含量');
  }
});

test('a database that keeps only the stock takes nothing else', () => {
  expect(() => checkInventoryOnly(typed, detail, null)).not.toThrow();
  expect(() => checkInventoryOnly({ ...typed, supplier: 'Don José' }, detail, null)).toThrow('只能保存库存');
  // What the phone's copy had shown counts as unchanged.
  expect(() =>
    checkInventoryOnly({ ...typed, supplier: 'Copy' }, detail, { editor_supplier_name: 'Copy' }),
  ).not.toThrow();
});
