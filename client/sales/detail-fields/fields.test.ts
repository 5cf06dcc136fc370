/*
 * Pins down the text that salesDetailValue gives for a field, and how normalizeDetailExtras puts
 * kept settings in order.
 */
import { expect, test } from 'vitest';
import type { SalesDetailLine } from '../../../contract/sales';
import { salesDetailFields, salesDetailValue } from './fields';
import { normalizeDetailExtras } from './kept';

/**
 * The cast lets a case name only the values it is about.
 */
const shownValue = (key: string, line: object): string => salesDetailValue(line as SalesDetailLine, key).text;

// A dash means unknown, which differs from a known no or nought: a missing has_promotion gives the
// dash, false gives 无优惠, and a stock of 0 stays 0.
test.each([
  ['expiration_date', { expiration_date: '2026-03-01', batch_expiry_verified: true }, '2026-03-01'],
  ['expiration_date', { expiration_date: '2026-03-01', batch_expiry_verified: false }, '—'],
  ['promotion', {}, '—'],
  ['promotion', { has_promotion: false }, '无优惠'],
  ['category', { category_name: '', category_code: '12' }, '12'],
  ['original_price', { original_retail_price: 1234.5 }, '$\u00a01.234,50'],
  ['cost_price', { current_product: null }, '—'],
  ['tax_rate', { current_product: { tax_rate: 10.5 } }, '10,5%'],
  ['stock', { current_product: { stock: 0 } }, '0'],
  ['unknown', {}, '—'],
])('%s of %j is %s', (key, line, text) => {
  expect(shownValue(key, line)).toBe(text);
});

test('only an exact tick shows a field, and new fields stand last', () => {
  // The first stock entry wins over its duplicate, x is no known field and drops out, and the
  // string 'true' isn't a tick.
  const { fields } = normalizeDetailExtras({
    fields: [
      { key: 'stock', visible: true },
      { key: 'x', visible: true },
      { key: 'unit', visible: 'true' },
      { key: 'stock' },
    ],
  });
  expect(fields.slice(0, 3).map(({ key, visible }) => [key, visible])).toEqual([
    ['stock', true],
    ['unit', false],
    ['receipt_no', false],
  ]);
  expect(fields).toHaveLength(salesDetailFields.length);
});

// Numbers are held within limits, 30 coming down to 18 and 5 going up to 11; text falls back to
// 14.
test.each([
  [30, 18],
  [5, 11],
  ['large', 14],
])('a kept size of %s is read as %d', (fontSize, expected) => {
  expect(normalizeDetailExtras({ fontSize }).fontSize).toBe(expected);
});
