/*
 * Checks that typed text finds a choice by its code, its initials or its name, where spaces,
 * capitals and accents don't count.
 */
import { expect, test } from 'vitest';
import { matchesFilter } from './picker-match';

test.each([
  ['bv', true],
  ['BIDASV', true],
  ['03', true],
  ['bev', false],
])('“Bebidas Varias” with the code 03 is meant by “%s”: %s', (filter, isMeant) => {
  expect(matchesFilter('Bebidas Varias', '03', filter)).toBe(isMeant);
});

test('accents aren’t needed', () => {
  expect(matchesFilter('Panadería', '04', 'panaderia')).toBe(true);
});
