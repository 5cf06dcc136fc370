/*
 * Checks how amounts and times are read and written, and how other software's names are replaced
 * in messages.
 */
import { expect, test } from 'vitest';
import { withoutVendorNames } from '../../core/values/vendor-names';
import { formatCheckoutTime, formatMoney, moneyMagnitudeClass } from './shown';
import { parseMoney, toCents } from './typed-money';

// A single point before three digits separates thousands, unless a lone zero stands in front:
// "1.234" is 1234, "0.750" is 0.75.
test.each([
  ['$ 1.234,56', 1234.56],
  ['1,234.56', 1234.56],
  ['1.234', 1234],
  ['12.5', 12.5],
  ['0.750', 0.75],
  ['1,5', 1.5],
  ['1.234.567', 1_234_567],
  ['-3', -3],
  ['', Number.NaN],
  ['abc', Number.NaN],
  ['Infinity', Number.NaN],
])('what is typed as "%s" is %d pesos', (typed, pesos) => {
  // `toEqual` takes NaN as equal to NaN, so unreadable input must stay NaN in cents too.
  expect([parseMoney(typed), toCents(typed)]).toEqual([pesos, Math.round(pesos * 100)]);
});

test('the longer an amount, the smaller it is written', () => {
  expect([99_999_999, 100_000_000, -100_000_000, 100_000_000_000].map(moneyMagnitudeClass)).toEqual([
    '',
    'outage-money-large',
    'outage-money-large',
    'outage-money-xlarge',
  ]);
  // Whitespace is evened out, so a non-breaking space after the sign passes as well.
  expect([formatMoney(undefined), formatMoney(123_456)].map((text) => text.replace(/\s/g, ' '))).toEqual([
    '$ 0,00',
    '$ 1.234,56',
  ]);
});

test('times are those of this device', () => {
  // Built from local parts, where month 2 is March, so the result holds in any time zone.
  expect(formatCheckoutTime(new Date(2025, 2, 5, 14, 7, 9))).toBe('2025/03/05 14:07:09');
  expect([formatCheckoutTime('yesterday'), formatCheckoutTime(null)]).toEqual(['yesterday', '—']);
});

test('names of other software stay out of messages, however they are written', () => {
  const names = ['Caja Feliz', '欢乐收银'];
  expect(withoutVendorNames('CAJAFELIZ: sin respuesta. caja   feliz 欢乐收银', names)).toBe(
    '原收银系统: sin respuesta. 原收银系统 原收银系统',
  );
  expect(withoutVendorNames('Caja Feliz')).toBe('Caja Feliz');
});
