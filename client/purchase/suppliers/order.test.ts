import { expect, test } from 'vitest';
import { inOrder, withArranged } from './order';

test.each([
  // A search has left out "b" and "d"
  ['abcde', 'eca', 'ebcda'],
  // "x" and "y" were never placed
  ['abc', 'xcya', 'xbcya'],
  ['', 'ba', 'ba'],
  ['abc', '', 'abc'],
])('in the order %j the arrangement %j gives %j', (order, arranged, expected) => {
  expect(withArranged([...order], [...arranged]).join('')).toBe(expected);
});

test('whoever was never placed follows in the order of the database', () => {
  expect(inOrder([...'abcd'], [...'dxb'], String).join('')).toBe('dbac');
});
