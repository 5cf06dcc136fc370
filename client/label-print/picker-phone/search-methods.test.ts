/*
 * Checks how a stored choice of search methods is made whole: an unusable one gives way to the
 * usual choice, a repeated method counts once, and methods missing from the stored order follow in
 * the usual order.
 */
import { expect, test } from 'vitest';
import { normalizeLabelSearchMethods } from './search-methods';

const usualOrder = ['keyword', 'barcode', 'scan', 'internal', 'similar', 'category', 'supplier'];
const usual = { order: usualOrder, selected: ['keyword', 'barcode', 'scan'] };

test.each([
  ['nothing', null, usual],
  ['a text', 'scan', usual],
  ['no method that is known', { order: ['fax'], selected: ['fax'] }, usual],
  [
    'some methods, one of them twice',
    { order: ['scan', 'scan', 'supplier'], selected: ['supplier', 'supplier'] },
    { order: ['scan', 'supplier', 'keyword', 'barcode', 'internal', 'similar', 'category'], selected: ['supplier'] },
  ],
])('where %s is stored, every method has its place and one of them a key', (_, stored, methods) =>
  expect(normalizeLabelSearchMethods(stored)).toEqual(methods),
);
