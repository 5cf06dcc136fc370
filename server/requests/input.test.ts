/*
 * Reads single fields through `fieldsOf` and checks which values pass as numbers and what is left
 * of a text with NULs.
 */
import { expect, test } from 'vitest';
import { fieldsOf } from './input';

test.each<[unknown, number | undefined]>([
  ['1234.50', 1234.5],
  [' -3 ', -3],
  ['1e3', 1000],
  [12, 12],
  ['0x10', undefined],
  ['0b11', undefined],
  ['', undefined],
  ['1,5', undefined],
  ['Infinity', undefined],
  [[5], undefined],
  [null, undefined],
])('%j as a number: %s', (value, expected) => {
  const read = () => fieldsOf({ price: value }).number('price');
  // Undefined stands for a refusal, whose message has to name the field.
  if (expected === undefined) expect(read).toThrow('price');
  else expect(read()).toBe(expected);
});

test('a text as long as a body may be is refused as a number at once', () => {
  // The closing x spoils the match only after a million digits, where an ambiguous pattern would
  // try every way to split them.
  const digits = '1'.repeat(1_000_000);
  for (const text of [`${digits}x`, `${digits}.${digits}x`, `1e${digits}x`])
    expect(() => fieldsOf({ price: text }).number('price')).toThrow('price');
});

test('a text ends where its last letter is, and not at a sign that nobody sees', () => {
  expect(fieldsOf({ name: ' YERBA\0 SUAVE\0 ' }).text('name')).toBe('YERBA SUAVE');
  expect(() => fieldsOf({ name: '\0' }).text('name')).toThrow('name');
});
