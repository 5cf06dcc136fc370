/*
 * Checks how typed and stored amounts are read, rounded, written and converted. Amounts are exact
 * fractions, so the tests mostly turn them into text with decimal before comparing. Fixed tables
 * hold the doubtful spellings, and a last test tries many random prices.
 */
import { expect, test } from 'vitest';
import { seedOfTest } from '../../core/chance-under-test';
import { convert, decimal, divide, equal, format, input, ratePrecisionAllowed, stored } from './arithmetic';
import { wronglyConverted } from './random-prices-under-test';

// Three digits after each point make thousands, so 1.500 is 1500, while 1.5000 has four and stays
// a decimal. After a comma twelve digits are taken and thirteen refused. Refused text is null,
// which decimal passes on.
test.each([
  ['1.500', '1500'],
  ['12.345.678', '12345678'],
  ['1.5000', '1.5'],
  ['1234.567', '1234.567'],
  ['1,500', '1.5'],
  ['1.500,25', '1500.25'],
  ['1234.567,5', '1234567.5'],
  // Many number pads have only a point, and cheap things cost less than a dollar.
  ['0.750', '0.75'],
  ['0.750,5', null],
  ['12,', '12'],
  ['12.', '12'],
  [' 7 ', '7'],
  ['0,123456789012', '0.123456789012'],
  ['0,1234567890123', null],
  [',5', null],
  ['-3', null],
  ['1.50.000', null],
  ['', null],
  [null, null],
])('typed, %j is %s', (text, value) => {
  expect(decimal(input(text))).toBe(value);
});

test('a stored decimal is read as it stands, and nothing else is', () => {
  expect(['1.234', '0012.30', 12.5].map((value) => decimal(stored(value)))).toEqual(['1.234', '12.3', '12.5']);
  // The text is given as the message too, so a failure names the one that was wrongly accepted.
  for (const text of ['12.', ' 12', '1,5', '', null, '-1', '1e3']) expect(stored(text), String(text)).toBeNull();
});

test('halves are rounded up, and zeros at the end go', () => {
  const rounded = ['0.125', '0.135', '0.124999', '100', '10.50', '0'].map((text) => decimal(stored(text), 2));
  expect(rounded).toEqual(['0.13', '0.14', '0.12', '100', '10.5', '0']);
  // With no decimals the zeros at the end belong to the number: 120 must not shrink to 12.
  expect([decimal(stored('2.5'), 0), decimal(stored('120'), 0)]).toEqual(['3', '120']);
  const third = divide(stored(1), stored(3));
  expect([
    decimal(third),
    format(third, 3),
    format(stored('1234567.5'), 2),
    format(stored('1234.5'), 2, false),
  ]).toEqual(['0.333333333333', '0,333', '1.234.567,5', '1234,5']);
  // Equality multiplies crosswise, 1 × 6 against 2 × 3, so a third equals two sixths.
  expect([equal(third, divide(stored(2), stored(6))), equal(third, null), format(null)]).toEqual([true, false, '']);
});

test('without pieces in a carton only the carton has a price', () => {
  // No pieces means no division, so the unit price and its pesos are null while the carton is
  // still 12 × 1450 = 17400. With five pieces the unit is 12 / 5 = 2.4.
  const prices = { cost: null, carton: stored(12), quantity: stored(0), rate: stored(1450), source: 'carton' } as const;
  const { unit, costARS, cartonARS } = convert(prices);
  expect([unit, costARS, decimal(cartonARS)]).toEqual([null, null, '17400']);
  expect(decimal(convert({ ...prices, quantity: stored(5) }).unit)).toBe('2.4');
});

// 12.345 passes because its point groups thousands. 0.345 and 1234.567 can't be groups, so their
// three decimals are too many.
test.each([
  ['1.234,56', true],
  ['12.34', true],
  ['12.345', true],
  ['0.345', false],
  ['12,345', false],
  ['1234.567', false],
  ['', true],
])('as a rate %s has few enough decimals: %s', (text, isAllowed) => {
  expect(ratePrecisionAllowed(text)).toBe(isAllowed);
});

test('random prices come to the cents of exact fractions, and back from the database with the same digits', () => {
  const seed = seedOfTest();
  // An empty list means no price went wrong; otherwise the failure prints what did.
  expect(wronglyConverted(seed, 10_000)).toEqual([]);
});
