/*
 * Checks the order that sortRows gives for the values of a single column. Each case builds rows
 * around its values, sorts them and turns the rows back into values for comparison.
 */
import { expect, it, test } from 'vitest';
import type { PurchaseTableRow } from '../services';
import { sortRows } from './sorting';

const sorted = (key: string, values: readonly unknown[], direction?: 'asc' | 'desc'): unknown[] => {
  // Ids start at 1 because sortRows takes an id of 0 as missing. The id less 1 leads back to the
  // value as it was given, so null and undefined can be told apart in the result.
  const rows = values.map((value, index) => ({ id: index + 1, [key]: value }) as unknown as PurchaseTableRow);
  return sortRows(rows, key, direction).map((row) => values[Number(row.id) - 1]);
};

it.each([
  ['numbers in names count as numbers', ['Item 10', 'Item 9', 'Item'], ['Item', 'Item 9', 'Item 10']],
  ['case and accents don’t matter', ['café 2', 'Cafe 2', 'CAFÉ 1'], ['CAFÉ 1', 'café 2', 'Cafe 2']],
  ['a comma is a decimal mark too', ['1.5 kg', '1,5 kg', '1,25 kg'], ['1,25 kg', '1.5 kg', '1,5 kg']],
  ['what begins with a number comes first', ['abc1', 'abc', '1abc'], ['1abc', 'abc', 'abc1']],
  [
    'long codes are compared to the last digit',
    ['12345678901234567892', '12345678901234567891'],
    ['12345678901234567891', '12345678901234567892'],
  ],
])('%s', (_title, names, expected) => {
  expect(sorted('database_name', names)).toEqual(expected);
});

test('empty cells stand last in both directions, equal ones in the order of the list', () => {
  const stock = [5, null, '12', undefined, 5, -1];
  expect(sorted('store_stock', stock)).toEqual([-1, 5, 5, '12', null, undefined]);
  expect(sorted('store_stock', stock, 'desc')).toEqual(['12', 5, 5, -1, null, undefined]);
  // A key that is no column leaves the order as it was.
  expect(sorted('colour', ['b', 'a'])).toEqual(['b', 'a']);
});
