/*
 * Checks, case by case, which choices a typed text finds by label or by code.
 */
import { expect, test } from 'vitest';
import { matchesTyped } from './match';

// "Coca-Cola 2.25L" gives the words coca, cola and l and the initials ccl, so "cc" and "COL"
// match, while "ola" begins none of them.
test.each([
  ['nothing but a space', '饮料 · 09', '09', ' ', true],
  ['a Chinese part', '可口 可乐', 'x', '口可', true],
  ['Chinese that stands elsewhere', '可口可乐', '茶1', '茶', true],
  ['Latin initials', 'Coca-Cola 2.25L', '', 'cc', true],
  ['the start of a word', 'Coca-Cola 2.25L', '', 'COL', true],
  ['the middle of a word', 'Coca-Cola 2.25L', '', 'ola', false],
  ['an accent too many', 'CAFE MOLIDO', '', 'Café', true],
  ['an accent too few', 'Café', '', 'cafe', true],
  ['the start of the code', '饮料 · 09', '09', '0', true],
  ['the end of the code', '饮料 · 09', '09', '9', false],
  ['no text at all', undefined, null, 'a', false],
])('%s', (_, label, value, query, matches) => {
  expect(matchesTyped(label, value, query)).toBe(matches);
});
