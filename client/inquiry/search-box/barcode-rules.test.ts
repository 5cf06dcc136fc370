/*
 * A doubled code comes back once; unequal halves, a wrong check digit or a single code give an
 * empty text.
 */
import { expect, it } from 'vitest';
import { repeatedSunmiEan13 } from './barcode-rules';

it.each([
  ['77900600236537790060023653', '7790060023653'],
  ['77900600236547790060023654', ''],
  ['77900600236537790060023660', ''],
  ['7790060023653', ''],
  ['', ''],
])('takes a code that a scanner read twice for one: %s', (read, code) => {
  expect(repeatedSunmiEan13(read)).toBe(code);
});
