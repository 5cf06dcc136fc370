/*
 * Checks how amounts are typed, shown and read aloud, and the sums that the two rate calculators
 * make from them. The cases are mostly tables of input and expected text, because the marks for
 * thousands and decimals change meaning between the pesos and everything else. What depends on the
 * host, a browser or the phone app, is played by stubbed globals.
 */
import { afterEach, expect, test, vi } from 'vitest';
import {
  crossAmountText,
  dolarMoney,
  dolarUsdMoney,
  groupTypedAmount,
  parseDolarAmount,
  rateAmountReading,
  typedPercentage,
  yuanRateNumber,
} from './amounts';
import { crossSum } from './cross-calculator';
import { dolarTotals } from './peso-calculator';

// The stubs replace even the window, so they are taken back before the next test.
afterEach(() => vi.unstubAllGlobals());

// The caret keeps its place among digits and points, not among all signs: in "1,2345" five digits
// stand before it, and behind the fifth digit of "12,345" is place 6. A zero that is put before a
// first point counts as well.
test.each([
  // Typed, with the caret as "|", and what the field has then
  ['1234567|', '1,234,567|'],
  ['1,2345|', '12,345|'],
  ['1,2|345.5', '12|,345.5'],
  ['.|', '0.|'],
  ['.5|', '0.5|'],
  ['1.2.3|', '1.23|'],
  ['12.|', '12.|'],
  ['007|', '007|'],
  ['|34', '|34'],
  ['$ 1x0|0', '10|0'],
  ['pesos|', '|'],
  // Pasted from a sum of the shop, and typed as there
  ['$ 6.999.694,50|', '6,999,694.50|'],
  ['6.999.694|', '6,999,694|'],
  ['1.234,|', '1,234.|'],
  ['1.2345|', '1.2345|'],
  ['1234567890123456789012345|', '12,345,678,901,234,567,890|'],
  ['123456789012345678.9876|', '123,456,789,012,345,678.98|'],
])('%s becomes %s', (typed, expected) => {
  const caret = typed.indexOf('|');
  // At most 20 digits, whole ones first: 18 before the point leave two for the decimals, and
  // further ones are cut off, not rounded.
  const { text, caretFor } = groupTypedAmount(typed.replace('|', ''), 20);
  const place = caretFor(caret);
  expect(`${text.slice(0, place)}|${text.slice(place)}`).toBe(expected);
});

test('a typed amount is a number, and nothing typed is none', () => {
  expect(['1,000,000.5', ' 12. ', '0', '', '.'].map(parseDolarAmount)).toEqual([1_000_000.5, 12, 0, NaN, NaN]);
});

// The third decimal is cut off here too: 3,555 becomes 3.55.
test('a fee has two decimals at most, whatever mark stands before them', () => {
  expect(['3,555', '3，5', '.5', '1.2.3', '12a', ''].map(typedPercentage)).toEqual([
    '3.55',
    '3.5',
    '0.5',
    '1.23',
    '12',
    '',
  ]);
});

/**
 * The amounts have a no-break space behind the currency sign, which looks like a plain one in a
 * failed comparison.
 */
const plain = (text: string): string => text.replaceAll('\u00a0', ' ');

// The second amount is whole once it is rounded to cents, so even the app shows no decimals for
// it. 1936.5 isn't, and there it gets both.
test.each([
  // A browser, and the phone app
  [130950, '$ 130.950', '$ 130.950'],
  [144200.00000000003, '$ 144.200', '$ 144.200'],
  [1936.5, '$ 1.936,5', '$ 1.936,50'],
  ['1400.256', '$ 1.400,26', '$ 1.400,26'],
  [null, '—', '—'],
])('%s pesos', (amount, inBrowser, inApp) => {
  vi.stubGlobal('navigator', { userAgent: '' });
  vi.stubGlobal('location', { search: '' });
  vi.stubGlobal('window', {});
  expect(plain(dolarMoney(amount))).toBe(inBrowser);
  vi.stubGlobal('window', { VarnoAndroid: {} });
  expect(plain(dolarMoney(amount))).toBe(inApp);
});

// Amounts and rates are rounded, not cut: 7.12345 becomes 7.1235. A rate of zero or less is shown
// as none.
test('dollars and yuan keep the form in which they are typed', () => {
  expect(plain(dolarUsdMoney(1234.5))).toBe('US$ 1,234.50');
  expect([1_000_000, 714.285, Number.NaN].map(crossAmountText)).toEqual(['1,000,000', '714.29', '—']);
  expect([7.1, '7.12345', 0, -1, undefined].map(yuanRateNumber)).toEqual(['7.1000', '7.1235', '—', '—', '—']);
});

test('what is read aloud is the amount that is shown, whatever its marks', () => {
  vi.stubGlobal('window', { LumatraBoxCalculator: { boxCalculatorChineseAmount: (value: string) => `<${value}>` } });
  expect(rateAmountReading('$ 130.950', 'argentine')).toBe('<130950>');
  expect(rateAmountReading('$ 1.936,50', 'argentine')).toBe('<1936,50>');
  expect(rateAmountReading('US$ 1,234,567.89')).toBe('<1234567,89>');
  expect(rateAmountReading('—')).toBe('');
});

/**
 * One price is a number and the other a text, as both forms have to work.
 */
const quote = { compra: 1350, venta: '1400' };

test.each([
  ['usd', 100, 3, { buying: 130_950, selling: 144_200 }],
  ['usd', 100, 0, { buying: 135_000, selling: 140_000 }],
  ['ars', 135_000, 0, { buying: 100, selling: 96.43 }],
  ['ars', 130_950, 3, { buying: 100, selling: 90.81 }],
  ['usd', 100, 100, null],
  ['usd', Number.NaN, 0, null],
  ['usd', -1, 0, null],
] as const)('%s %s with a fee of %s %%', (currency, amount, fee, expected) => {
  const totals = dolarTotals(currency, amount, fee, quote);
  expect(totals && { buying: cents(totals.buying), selling: cents(totals.selling) }).toEqual(expected);
});
/**
 * Divisions leave long fractions, so the sums are compared in whole cents.
 */
const cents = (amount: number): number => Math.round(amount * 100) / 100;

// Pesos buy dollars at 1400, and the bank takes those at 7.1: 1,000,000 / 1400 * 7.1 = 5071.43.
// The other way yuan buy dollars at 7.2, which are then sold at 1350: 10,000 / 7.2 * 1350 =
// 1,875,000.
test('pesos become yuan, and yuan pesos, each at the prices of whoever changes them', () => {
  const bank = { buying_rate: 7.1, selling_rate: 7.2 };
  const peso = { compra: 1350, venta: 1400 };
  const toYuan = crossSum('ars', 1_000_000, peso, bank);
  expect([toYuan.dollars, toYuan.total].map(cents)).toEqual([714.29, 5071.43]);
  const toPesos = crossSum('cny', 10_000, peso, bank);
  expect([toPesos.dollars, toPesos.total].map(cents)).toEqual([1388.89, 1_875_000]);
});
