import { expect, test } from 'vitest';
import { insertedIntoNumber } from './overwrite-text';

test.each([
  ['12,50', '12,503', '3', '3'],
  ['12,50', '312,50', '3', '3'],
  ['12,50', '12,4550', '45', '45'],
  ['0', '05', '5', '5'],
  ['11', '111', '1', '1'],
  // The browser had already replaced the old number.
  ['12,50', '3', '3', null],
  ['5', '45', '45', null],
  ['5', '512', '512', null],
  ['5', '12,5', '12.5', null],
  // Taken away from, or nothing there before.
  ['12,50', '12,5', null, null],
  ['', '7', '7', null],
])('%s that became %s by typing %s gives way to %s', (before, now, inserted, expected) => {
  expect(insertedIntoNumber(before, now, inserted)).toBe(expected);
});
