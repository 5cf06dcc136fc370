/*
 * Checks how field values become the text a user reads, first by field name alone and then with
 * the lists that turn codes into names. Between them the cases cover missing values, money, units,
 * plain text and codes without a match.
 */
import { expect, test } from 'vitest';
import { offlineProductPreviewValue, shownValue } from './shown-values';

test.each([
  ['retail_price', '', '—'],
  ['retail_price', 1234.5, '$ 1.234,50'],
  ['retail_price', '0.12345', '$ 0,12345'],
  ['retail_price', 'mucho', 'mucho'],
  ['package_weight_kg', 2, '2 kg'],
  ['carton_length_cm', '30', '30 cm'],
  ['name', 7, '7'],
])('%s: %j is read as %j', (field, value, text) => {
  expect(offlineProductPreviewValue(field, value)).toBe(text);
});

test('codes are read as names where the phone knows them', () => {
  const lists = JSON.parse(`{
    "categories": [{ "code": "01", "name": "饮料" }],
    "subcategories": [
      { "code": "01", "name": "罐头", "category_code": "02" },
      { "code": "01", "name": "果汁", "category_code": "01" }
    ],
    "units": []
  }`);
  expect(shownValue('category_code', '01', lists)).toBe('饮料');
  // Code 01 occurs below both categories, so the fourth argument has to pass over 罐头, although it
  // comes first.
  expect(shownValue('subcategory_code', '01', lists, '01')).toBe('果汁');
  expect(shownValue('category_code', '09', lists)).toBe('09');
  expect(shownValue('unit_code', 'kg', null)).toBe('kg');
});
