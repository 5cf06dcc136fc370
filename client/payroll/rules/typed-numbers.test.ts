/*
 * Fixes what the amount and percentage fields keep of typed text, without a page.
 */
import { expect, test } from 'vitest';
import { groupedAmount, plainPercentage } from './typed-numbers';

// Points count as thousands only if three digits follow each: "850.000" is 850,000, but "850.00"
// keeps its decimals. Surplus decimals are cut, not rounded.
test.each([
  ['1234567.891', '1,234,567.89'],
  ['1234.', '1,234.'],
  ['1.2.3', '1.23'],
  ['850.000', '850,000'],
  ['850.00', '850.00'],
  ['1.420.000', '1,420,000'],
  ['12,500.505', '12,500.50'],
  ['1,234,567.891', '1,234,567.89'],
  ['.5', ''],
  ['007', '7'],
  ['$ 500,000 pesos', '500,000'],
  ['', ''],
])('the amount %s is kept as %s', (typed, kept) => {
  expect(groupedAmount(typed)).toBe(kept);
});

test('points go on standing between thousands', () => {
  // The second argument is what the field kept earlier; "1,420.000" begins with it and is
  // therefore read as "1.420.000".
  expect(groupedAmount('1,420.000', '1,420')).toBe('1,420,000');
  expect(groupedAmount('1,420.50', '1,420')).toBe('1,420.50');
});

test.each([
  ['.5', '0.5'],
  ['12.345', '12.34'],
  ['1.2.3', '1.23'],
  ['8,5', '8.5'],
  ['10%', '10'],
  ['', ''],
])('the percentage %s is kept as %s', (typed, kept) => {
  expect(plainPercentage(typed)).toBe(kept);
});
