/*
 * Checks which texts `moneyParts` divides before the cents, and which it leaves alone.
 */
import { expect, test } from 'vitest';
import { moneyParts } from './raised-cents';

test.each([
  ['$ 1.234,56', '$ 1.234', ',56', ''],
  ['$\u00a01.234.567,00', '$\u00a01.234.567', ',00', ''],
  ['− $ 12,00 ARS', '− $ 12', ',00', ' ARS'],
  ['$ -12,00', '$ -12', ',00', ''],
  ['US$ 10,00', 'US$ 10', ',00', ''],
  ['UYU 1234,50', 'UYU 1234', ',50', ''],
  ['$ 1,234.56', '$ 1,234', '.56', ''],
  ['$ 0,50', '$ 0', ',50', ''],
])('%j is divided before its cents', (text, whole, fraction, suffix) => {
  expect(moneyParts(text)).toEqual({ whole, fraction, suffix });
});

// Refused are a missing currency, wrong groups or cents, and words around the amount. The padded
// text has 181 characters, one more than the limit.
test.each([
  '1.234,56',
  '$ 1.234,5',
  '$ 1.234.56',
  '$ 1.234,567',
  '$ 12.34,56',
  '$ 1.234',
  '已退 $ 12,00',
  `${' '.repeat(175)}$ 1,00`,
  null,
])('%j is left alone', (text) => {
  expect(moneyParts(text)).toBeNull();
});
