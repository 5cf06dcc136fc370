/*
 * Pins down how price text is read, in tables of inputs and results. Currency signs come off, the
 * list's format is guessed from its prices, an ambiguous price is singled out, and a number
 * becomes a decimal string or an error. Each function is called alone, so its input must already
 * look as the step before would leave it.
 */
import { expect, test } from 'vitest';
import { likelyFormat, parseNumber, undecidedPrice, withoutCurrency } from './numbers';

/**
 * Parts of the thrown messages: rewording those in parseNumber breaks these tests.
 */
const form = /数字格式不符/;
const range = /最多 4 位小数/;

// Text is checked against its format first, a spreadsheet's own number only against the range. So
// "-5" fails by form as text, by range as a number.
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

// Ties go to "ar". With "12.50" one price fits only "en", but "1.460" and "12.300" count as two
// for "ar". Commas in ambiguous prices count for "en" only while no price fits "ar" alone.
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

// One price that fits a single format settles the whole list: "98.50" is only "en". A text that
// fits neither settles nothing and is never returned.
test.each([
  [['152,375', '98,420', '980'], false, '152,375'],
  [['152,375', '1.250,500'], false, undefined],
  [['152,375', '98.50'], false, undefined],
  // So most lists here are written; only a price in dollars may be as small as that.
  [['1.460', '12.300'], false, undefined],
  [['1.460', '12.300'], true, '1.460'],
  [['Consultar', '152,375 + IVA', '980'], false, undefined],
] as const)('among %j (in dollars: %s) the reading of %s is open', (prices, isInDollars, open) => {
  expect(undecidedPrice(prices, isInDollars)).toBe(open);
});

// The currency goes before the ".-", which is cut only at the end and after a digit; hence "$ -"
// keeps its dash.
test.each([
  ['$ 1.250,00', '1.250,00'],
  ['1.250,00 $', '1.250,00'],
  ['ARS 990', '990'],
  ['990 ars', '990'],
  ['$ 1.460.-', '1.460'],
  ['1460,-', '1460'],
  ['1.460.— $', '1.460'],
  ['＄１。４６０，５０', '1.460,50'],
  ['$ -', '-'],
  // What else stands beside a number may change what it means.
  ['1.460,00*', '1.460,00*'],
  ['1.460 + IVA', '1.460 + IVA'],
  ['3,50 U$S', '3,50 U$S'],
])('"%s" is the amount "%s"', (text, amount) => {
  expect(withoutCurrency(text)).toBe(amount);
});

// The peso sign stays, so parseNumber would refuse that amount as text.
test('an amount in dollars has their sign', () => {
  expect(['U$S 3,50', '3,50 USD', 'ARS 3,50'].map((text) => withoutCurrency(text, true))).toEqual([
    ...['3,50', '3,50', 'ARS 3,50'],
  ]);
});
