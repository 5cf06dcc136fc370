/*
 * Fixes how typed numbers become decimal strings, which texts are refused, and how a field shows
 * them.
 */
import { expect, test } from 'vitest';
import { batchDecimalInputText, parseBatchDecimal } from './decimals';

// Three digits after a lone dot make it a thousands sign, as in “1.234”, but not after a zero, as
// in “0.125”. The long number would lose digits as a JavaScript number.
test.each([
  ['1.234,50', '1234.5'],
  ['1,234.50', '1234.5'],
  ['12,5', '12.5'],
  ['1.234', '1234'],
  ['12.345.678', '12345678'],
  ['1.23', '1.23'],
  ['1.2345', '1.2345'],
  ['1,2345', '1.2345'],
  ['0,125', '0.125'],
  ['0.125', '0.125'],
  [',5', '0.5'],
  ['5,', '5'],
  ['007', '7'],
  ['$ 1.000', '1000'],
  ['ars 1.000,10 $', '1000.1'],
  ['+5%', '5'],
  ['-3,50', '-3.5'],
  ['-0,00', '0'],
  ['123456789012345678,9', '123456789012345678.9'],
  ['  ', null],
])('“%s” is %s', (typed, decimal) => {
  expect(parseBatchDecimal(typed)).toBe(decimal);
});

test.each(['1,2,3', '1.2.3', '12.34,5', '1,23.4', 'diez', '-', '5-', '%%'])(
  '“%s” is no number, and stays as typed',
  (typed) => {
    expect(() => parseBatchDecimal(typed)).toThrow('请输入有效数值');
    expect(batchDecimalInputText(typed)).toBe(typed);
  },
);

// Thousands signs and closing zeros go.
test('a number is shown with a comma once it is typed', () => {
  expect(['1.234,5', '1,234.5', '1234,50', ''].map(batchDecimalInputText)).toEqual(['1234,5', '1234,5', '1234,5', '']);
});
