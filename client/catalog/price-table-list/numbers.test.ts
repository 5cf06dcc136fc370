import { expect, test } from 'vitest';
import { likelyFormat, parseNumber, withoutCurrency } from './numbers';

const form = /数字格式不符/;
const range = /最多 4 位小数/;

test.each([
  // text, the spreadsheet's own number, format, may be negative, result
  ['1.234,5', false, 'ar', false, '1234.5'],
  ['1.234,50', false, 'ar', false, '1234.50'],
  ['1234', false, 'ar', false, '1234'],
  [' 1,234.5 ', false, 'en', false, '1234.5'],
  ['1.250', false, 'ar', false, '1250'],
  ['1.250', false, 'en', false, '1.250'],
  ['1234.5', true, 'ar', false, '1234.5'],
  ['1234.5', true, 'en', false, '1234.5'],
  ['  ', false, 'ar', false, null],
  ['-12,5', false, 'ar', true, '-12.5'],
  ['999.999.999', false, 'ar', false, '999999999'],
  ['1.234,56789', false, 'ar', false, form],
  ['1234.5', false, 'ar', false, form],
  ['1.23.456', false, 'ar', false, form],
  ['7,79E+12', false, 'ar', false, form],
  ['0.750', false, 'ar', false, form],
  ['0.750', false, 'en', false, '0.750'],
  ['-5', false, 'ar', false, form],
  ['-5', true, 'ar', false, range],
  ['1.000.000.000', false, 'ar', false, range],
  ['0.12345', true, 'ar', false, range],
])('"%s" (own number: %s) in the format %s is read exactly or refused', (text, isPlain, format, negative, result) => {
  const read = (): string | null => parseNumber(text, isPlain, format, negative);
  if (result instanceof RegExp) expect(read).toThrow(result);
  else expect(read()).toBe(result);
});

test.each([
  [['1.234,50', '990,00', '1.500'], 'ar'],
  [['1,234.50', '990.00', '980'], 'en'],
  [['1.460', '12.300', '980'], 'ar'],
  [['1.460', '12.300', '12.50'], 'ar'],
  [['1,460', '12,300', '980'], 'en'],
  [['152,375', '98,420', '1.250,500'], 'ar'],
  [['Consultar', ''], 'ar'],
] as const)('prices like %j are written in the format %s', (prices, format) => {
  expect(likelyFormat(prices)).toBe(format);
});

test('an amount loses its sign only where it is in that currency', () => {
  expect(['$ 1.250,00', 'ARS 990', 'U$S 3,50'].map((text) => withoutCurrency(text))).toEqual([
    '1.250,00',
    '990',
    'U$S 3,50',
  ]);
  expect(withoutCurrency('U$S 3,50', true)).toBe('3,50');
});
