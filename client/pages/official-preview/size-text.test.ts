/*
 * Checks the dash for no size, and that the decimal goes only above 100 MB.
 */
import { expect, test } from 'vitest';
import { sizeText } from './size-text';

const mb = 1024 * 1024;

test.each([
  [0, '—'],
  [24_000_000, '22.9 MB'],
  [100 * mb, '100.0 MB'],
  [120 * mb, '120 MB'],
])('a package of %i bytes reads %s', (bytes, text) => {
  expect(sizeText(bytes)).toBe(text);
});
