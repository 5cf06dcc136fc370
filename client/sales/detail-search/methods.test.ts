/*
 * Checks how stored search methods are repaired and how the keys share twelve columns. Whatever is
 * stored, seven methods come back and one that types stays visible.
 */
import { expect, test } from 'vitest';
import { detailSearchMethods, normalizeSearchMethods, searchKeySpans } from './methods';

const shown = (stored: unknown): string[] =>
  normalizeSearchMethods(stored).flatMap(({ key, visible }) => (visible ? [key] : []));
const all = detailSearchMethods.map(({ key }) => key);

// In the last case the first 'supplier' has no visible flag and counts as shown, its double is
// ignored, 'keyword' is hidden, and barcode and scan follow from the defaults.
test.each([
  ['nothing', undefined, ['keyword', 'barcode', 'scan']],
  ['none at all', all.map((key) => ({ key, visible: false })), ['barcode']],
  ['the camera alone', all.map((key) => ({ key, visible: key === 'scan' })), ['barcode', 'scan']],
  [
    'an order of one’s own, with strangers and doubles',
    [{ key: 'supplier' }, null, { key: 'x' }, { key: 'supplier', visible: false }, { key: 'keyword', visible: false }],
    ['supplier', 'barcode', 'scan'],
  ],
])('from %s these ways to search are offered', (_, stored, expected) => {
  expect(shown(stored)).toEqual(expected);
  expect(normalizeSearchMethods(stored)).toHaveLength(7);
});

// Five keys: 12 / 3 = 4 for the first three, then 12 / 2 = 6 for the other two.
test.each([
  [2, [6, 6]],
  [4, [4, 4, 4, 12]],
  [5, [4, 4, 4, 6, 6]],
  [7, [4, 4, 4, 3, 3, 3, 3]],
])('%d keys fill their rows', (count, spans) => {
  expect(searchKeySpans(count)).toEqual(spans);
});
