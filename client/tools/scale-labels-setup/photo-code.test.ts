/*
 * Checks that a photo yields a code only when the reply leaves no doubt, for both shapes of reply:
 * a record with a count, and a plain list.
 */
import { expect, test } from 'vitest';
import { singleBarcode } from './photo-code';

const barcode = '2001234012508';
/**
 * The one record that passes; the cases below each spoil a part of it.
 */
const alone = { found: true, count: 1, barcode, candidates: [] };

test.each([
  ['one label', alone, barcode],
  ['one label, others possible', { ...alone, candidates: [{ barcode }, { barcode: '2001234012509' }] }, ''],
  ['two labels', { ...alone, count: 2 }, ''],
  ['no label', { ...alone, found: false, count: 0 }, ''],
  ['a list of one', [{ barcode }], barcode],
  ['a list of two', [{ barcode }, { barcode }], ''],
  ['an empty list', [], ''],
  ['no answer', null, ''],
])('%s in the photo', (_, reply, code) => {
  expect(singleBarcode(reply)).toBe(code);
});
