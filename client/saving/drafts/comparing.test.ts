/*
 * Fixes the rules by which values of a product count as equal, changed or in conflict. The cases
 * go from comparing two values, through collecting what was edited and binding a category to its
 * list, to weighing the base, the phone and the database against each other.
 */
import { expect, test } from 'vitest';
import { bindCategoryChanges, changedFields, compareFields, same } from './comparing';

const snapshot = 'a1'.repeat(32);
const base = {
  name: 'Yerba',
  chinese_name: '马黛茶',
  retail_price: 100,
  category_code: '01',
  subcategory_code: '',
  carton_quantity: 12,
  safe_stock: 4,
};

// An empty text counts as missing and so equals null but not 0, while blanks alone become the
// number 0. Names ignore blanks around them; the Chinese name is compared exactly.
test.each([
  ['retail_price', '12', 12, true],
  ['retail_price', ' 12.50 ', 12.5, true],
  ['retail_price', '', null, true],
  ['retail_price', '', 0, false],
  ['retail_price', '  ', 0, true],
  ['name', ' Yerba ', 'Yerba', true],
  ['name', null, '', true],
  ['chinese_name', '茶 ', '茶', false],
  ['chinese_name', null, '', true],
])('%s: %j and %j are the same: %j', (field, one, other, expected) => {
  expect(same(field, one, other)).toBe(expected);
});

test('a number that people write with a comma is refused, not misread', () => {
  expect(() => same('retail_price', '1,5', 1.5)).toThrow('1,5');
});

test('only what differs is kept, and fields that the phone may not show are never emptied', () => {
  // The name differs only by blanks, so it drops out. An empty carton quantity is skipped, but an
  // empty safe stock is a real change to null.
  const typed = { ...base, name: ' Yerba ', retail_price: '110', carton_quantity: '', safe_stock: '' };
  expect(changedFields(base, typed)).toEqual({ retail_price: 110, safe_stock: null });
});

test('a changed category names the list that it was chosen from', () => {
  const typed = { ...base, category_code: '02' };
  const list = { category_snapshot: snapshot };
  expect(changedFields(base, typed, list)).toEqual({ category_code: '02', expected_category_snapshot: snapshot });
  // Leaving the list out skips the binding; passing undefined, as below, asks for a binding
  // without a list and fails.
  expect(changedFields(base, typed)).toEqual({ category_code: '02' });
  expect(() => changedFields(base, typed, undefined)).toThrow('重新选择分类');
  // An old snapshot is dropped when no category is among the changes.
  const older = { retail_price: 1, expected_category_snapshot: snapshot };
  expect(bindCategoryChanges(older, {})).toEqual({ retail_price: 1 });
});

// After the name come the phone's changes, the database's price, the conflicts and the safe
// changes; the base price is 100 throughout.
test.each([
  ['the database already has it', { retail_price: 110 }, 110, [], {}],
  ['only the phone changed it', { retail_price: 110 }, 100, [], { retail_price: 110 }],
  ['both changed it', { retail_price: 110 }, 120, [{ original: 100, phone: 110, computer: 120 }], {}],
  ['the phone put it back', { retail_price: 100 }, 120, [{ original: 100, phone: 100, computer: 120 }], {}],
  ['the phone never touched it', {}, 120, [], {}],
])('a price: %s', (_name, phone, price, conflicts, safeChanges) => {
  expect(compareFields(base, phone, { ...base, retail_price: price })).toEqual({
    conflicts: conflicts.map((values) => ({ field: 'retail_price', ...values })),
    safe_changes: safeChanges,
  });
});

test("a subcategory is asked about when the product went to a category that the phone didn't see", () => {
  // The subcategory is empty in both base and database, so only the move from category '01' to
  // '02' makes this a conflict. When the phone chose '02' as well, it is none.
  const phone = { subcategory_code: '0101' };
  const [conflict] = compareFields(base, phone, { ...base, category_code: '02' }).conflicts;
  expect(conflict).toMatchObject({ field: 'subcategory_code', phone: '0101', computer: '' });
  const both = { category_code: '02', subcategory_code: '0201' };
  expect(compareFields(base, both, { ...base, category_code: '02' }).conflicts).toEqual([]);
});
