/*
 * Tests the rules for short names and default margins directly, without a page: what is generated,
 * what is refused with which message, and when a value already there is kept.
 */
import { describe, expect, test } from 'vitest';
import { newProductDefaults } from './defaults-rules';

const { bytes, validate, generate, createState, margin, name } = newProductDefaults;

// Only a to z become capitals, so é stays small. An empty quantity drops the unit too, which
// leaves all 19 characters to the name.
test.each<[string, unknown, string | undefined, string]>([
  ['aceite  de oliva', 500, 'ml', 'ACEITE DE OLI*500ML'],
  [' Coca  cola ', '2.250', 'L', 'COCA COLA*2.25L'],
  ['leche', '007', ' u ', 'LECHE*7U'],
  ['café', '0.50', 'kg', 'CAFé*0.5KG'],
  ['leche entera la serenísima', '', 'u', 'LECHE ENTERA LA SER'],
  ['a', 1, 'x'.repeat(16), `A*1${'X'.repeat(16)}`],
])('%j of %j %j becomes %j', (productName, quantity, unit, shortName) => {
  expect(generate(productName, quantity, unit)).toBe(shortName);
});

// Of 19 characters, *1 and a unit of 16 letters leave one for the name; with 17 letters none is
// left.
test.each<[string, unknown, string, string]>([
  [' ', 1, 'u', '请手动填写'],
  ['a', 0, 'u', '规格'],
  ['a', '1e3', 'u', '规格'],
  ['a', '-1', 'u', '规格'],
  ['a', 1, 'x'.repeat(17), '太长'],
  ['piña', 1, 'u', '打印不出“ñ”'],
])('%j of %j %j makes no short name', (productName, quantity, unit, message) => {
  expect(() => generate(productName, quantity, unit)).toThrow(message);
});

describe('a short name', () => {
  test('is measured as receipts print it', () => {
    expect([bytes(''), bytes('ABC'), bytes('油')]).toEqual([0, 3, 2]);
    expect(() => bytes('🍎')).toThrow('🍎');
  });

  // The limit is 64 bytes: 32 Chinese characters or 64 letters just fit, and 33 Chinese characters
  // make 66.
  test.each([
    [` ${'油'.repeat(32)} `, ''],
    ['A'.repeat(64), ''],
    ['油'.repeat(33), '最多'],
    ['A\tB', '看不见'],
    ['A\u200bB', '看不见'],
    ['  ', '请填写商品简称'],
  ])('%j is refused with %j', (text, message) => {
    if (message) expect(() => validate(text)).toThrow(message);
    else expect(validate(text)).toBe(text.trim());
  });
});

test('what the user typed stays, and so does everything of an existing product', () => {
  const untouched = createState('create');
  expect([margin(untouched, 35, '40'), margin(untouched, null, '40')]).toEqual([35, '']);
  expect(name(untouched, 'OLD', 'new')).toBe('NEW');
  // Either reason is enough to keep 40 and OLD: the product exists already, or the user has typed
  // in the fields.
  for (const state of [createState('edit'), { ...untouched, marginManual: true, nameManual: true }]) {
    expect([margin(state, 35, '40'), name(state, 'OLD', 'new')]).toEqual(['40', 'OLD']);
  }
});
