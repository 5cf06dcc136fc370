/*
 * Checks the sorting rules of the tree functions on two categories with three subcategories: when
 * a list matches the order, how it is sorted and sent, and which moves are allowed. The fixtures
 * all and order hold the same five categories in different order, and the tests share them, so
 * changing one affects several expectations.
 */
import { expect, test } from 'vitest';
import type { CategoryOrder, CategoryRecord } from '../../../contract/catalog';
import { inLegacyOrder, isMapped, orderRequest, withSiblings, withStep } from './tree';

/**
 * Without a legacy_key the property is absent, not undefined.
 */
function record(id: string, legacy_key?: string, parent_id: string | null = null): CategoryRecord {
  const rest = { active: true, record_version: 1, tax_rate_bp: 2100, default_profit_percent: null, default_unit: 'u' };
  return {
    id,
    name: id,
    parent_id,
    ...(legacy_key === undefined ? {} : { legacy_key }),
    ...rest,
    sync_state: 'synced',
  };
}
const drinks = record('drinks', '1:01');
/**
 * The code is 'A:2'. Its colon is encoded, because keys are split at colons.
 */
const food = record('food', '1:A%3A2');
const juice = record('juice', '2:01:a', 'drinks');
const water = record('water', '2:01:b', 'drinks');
const bread = record('bread', '2:A%3A2:a', 'food');
const all = [drinks, juice, water, food, bread];
const order: CategoryOrder = {
  categories: [{ code: 'A:2' }, { code: '01' }],
  subcategories: [
    { category_code: '01', code: 'b' },
    { category_code: '01', code: 'a' },
    { category_code: 'A:2', code: 'a' },
  ],
  version: 'v1',
  order_mode: 'order_only',
};
const ids = (records: readonly CategoryRecord[] | null): string => (records ?? []).map(({ id }) => id).join(' ');

// Each faulty list breaks a different condition. The one with juice twice still has five records
// but only four distinct places; '%E0' makes decodeURIComponent throw, which gives no key at all.
test.each([
  ['are there all', all, true],
  ['lack one', all.slice(1), false],
  ['lack one and have another twice', [...all.slice(0, 4), { ...juice, id: 'again' }], false],
  ['have one that the tills don’t know', [...all.slice(0, 4), record('bread', undefined, 'food')], false],
  ['have one below the wrong category', [...all.slice(0, 4), record('bread', '2:A%3A2:a', 'drinks')], false],
  ['have a code that can’t be read', [...all.slice(0, 4), record('bread', '2:%E0:a', 'food')], false],
])('categories that %s: can they be sorted?', (_, records, expected) => {
  expect(isMapped(records, order)).toBe(expected);
});

test('the tills’ order is shown, and the shown order is sent', () => {
  // The order has A:2 before 01, and b before a, so food and its bread come first, then drinks
  // with water and juice.
  const sorted = inLegacyOrder(all, order);
  expect(ids(sorted)).toBe('food bread drinks water juice');
  expect(orderRequest(sorted, 'v1', 'id')).toEqual({
    categories: ['A:2', '01'],
    subcategories: { 'A:2': ['a'], '01': ['b', 'a'] },
    expected_version: 'v1',
    operation_id: 'id',
  });
});

test('a category moves among its own kind alone', () => {
  // Only the places of siblings are refilled: drinks and food swap positions 0 and 3, and the
  // subcategories between them stay where they are.
  expect(ids(withStep(all, food, -1))).toBe('food juice water drinks bread');
  expect(ids(withStep(all, water, -1))).toBe('drinks water juice food bread');
  expect([withStep(all, juice, -1), withStep(all, water, 1), withStep(all, bread, 1)]).toEqual([null, null, null]);
  // One too few, one twice, one from another category, and one too many.
  for (const wrong of [['juice'], ['juice', 'juice'], ['juice', 'bread'], ['juice', 'water', 'food']]) {
    expect(withSiblings(all, juice, wrong)).toBeNull();
  }
});
