/*
 * Checks the detail text for a size that lacks its unit, one that has it, and empty parts.
 */
import { expect, test } from 'vitest';
import { cartLineDetailText } from './row';

test.each([
  ['500', 'g', '500g'],
  ['1 KG', 'kg', '1 KG'],
  ['1.500', '', '1,5'],
  ['', 'unidad', 'unidad'],
  ['', '', ''],
])('specification "%s" and unit "%s" read "%s"', (specification, unit, shown) => {
  expect(cartLineDetailText({ specification, unit })).toBe(shown);
});
