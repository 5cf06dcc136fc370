/*
 * Checks how typed text is read, complained about, shortened and shown again.
 */
import { expect, test } from 'vitest';
import { formatBoxCalculatorNumber, tableDecimalPlaces } from './shown';
import { boxCalculatorInputError, limitBoxCalculatorIntegerDigits, parseBoxCalculatorNumber } from './typed';

// A single mark is a decimal one, so "1.234" is little more than one. Points group thousands only
// when a comma follows: "1.234.567," is a number, "1.234.567" isn't.
test.each([
  ['12,5', 12.5],
  ['12.5', 12.5],
  ['1.234', 1.234],
  ['1.234,5', 1234.5],
  ['1.234.567,', 1234567],
  ['-,5', -0.5],
  ['$ 1 000', 1000],
  ['+5', 5],
  ['1.234.567', null],
  ['1,234.56', null],
  ['12.34,5', null],
  ['1-2', null],
  ['-', null],
  [',', null],
  ['abc', null],
  ['1,,2', null],
])('%j is %s', (text, value) => {
  expect(parseBoxCalculatorNumber(text)).toBe(value);
  expect(boxCalculatorInputError(text)).toBe(value === null ? '小数分隔符只能有一个，请检查输入' : '');
});

// Blank text gives null just like "abc", but without a message.
test('nothing typed is nothing wrong', () => {
  for (const text of ['', '  ', null, undefined]) {
    expect([parseBoxCalculatorNumber(text), boxCalculatorInputError(text)]).toEqual([null, '']);
  }
});

test.each([
  ['12345678901', '1234567890'],
  ['12345678901,2345', '1234567890,2345'],
  ['91234567890.5', '9123456789.5'],
  ['-12.345.678.901', '-12.345.678.90'],
  ['1.234.567.890,12', '1.234.567.890,12'],
])('of %s, %s stays', (typed, kept) => {
  expect(limitBoxCalculatorIntegerDigits(typed)).toBe(kept);
});

test('halves are shown as they are written, and a decimal anywhere shows all numbers with two', () => {
  expect([1.005, 2.675, 0.125, -0.001, 1234].map((value) => formatBoxCalculatorNumber(value))).toEqual([
    '1,01',
    '2,68',
    '0,13',
    '0',
    '1.234',
  ]);
  expect([formatBoxCalculatorNumber('12345.5', 2), formatBoxCalculatorNumber('1,,2', 2)]).toEqual(['12.345,50', '']);
  // "5," has no digit after its comma and "1,,5" is no number, so neither gives the table
  // decimals; "5,0" does.
  const places = [
    ['3', '4'],
    ['3', '5,'],
    ['3', '5,0'],
    ['3', '2.5'],
    ['3', '1,,5'],
  ].map(tableDecimalPlaces);
  expect(places).toEqual([0, 0, 2, 2, 0]);
});
