/*
 * Runs queries through the history rules alone, without storage or page.
 */
import { expect, it } from 'vitest';
import { searchHistoryEntries, withSearchRemembered } from './history-rules';

it('keeps the last six searches, newest first, each once and as plain words', () => {
  // '¿?' cleans to nothing and leaves the list as it was. 'LECHE entera' takes the place of 'leche
  // entera!', so the list is just full, and 'seis' pushes out 'uno'.
  const searches = ['uno', 'dos', 'tres', 'cuatro', 'cinco', 'leche  entera!', '¿?', 'LECHE entera', 'seis'];
  const entries = searches.reduce<string[]>(withSearchRemembered, []);
  expect(entries).toEqual(['seis', 'LECHE entera', 'cinco', 'cuatro', 'tres', 'dos']);
});

it('cuts a long search and reads full-width letters as their own', () => {
  expect(withSearchRemembered([], 'ＣＯＣＡ－ｃｏｌａ')).toEqual(['COCA cola']);
  expect(withSearchRemembered([], 'x'.repeat(200))[0]).toHaveLength(120);
});

it.each([
  [{ 0: 'leche' }, []],
  [null, []],
  [
    ['', '  ', 'yerba.', 7],
    ['yerba', '7'],
  ],
])('reads whatever is stored: %j', (stored, entries) => {
  expect(searchHistoryEntries(stored)).toEqual(entries);
});
