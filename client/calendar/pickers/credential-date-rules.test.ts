/*
 * Checks the date rules at their edges: the weeks of a month's page, the count of days in both
 * directions, the reasons for refusing a date, and the pages of years.
 */
import { expect, test } from 'vitest';
import {
  daysOnPage,
  expiryAfter,
  firstYearOfPage,
  refusalOfDate,
  validityDays,
  yearsFrom,
} from './credential-date-rules';

// August 2027 has six days before its first: 6 + 31 = 37, rounded up to 42. December 9999 has two,
// which makes 33 and rounds up to 35, but the two days after the last year are dropped.
test.each([
  ['begins on a Monday and has 28 days', '2027-02', 28, '2027-02-01', '2027-02-28'],
  ['begins on a Sunday and has 31 days', '2027-08', 42, '2027-07-26', '2027-09-05'],
  ['ends all time', '9999-12', 33, '9999-11-29', '9999-12-31'],
])('whole weeks from Monday on, for a month that %s', (_title, month, count, first, last) => {
  const days = daysOnPage(month);
  expect([days.length, days[0], days.at(-1)]).toEqual([count, first, last]);
});

const issued = '2024-02-29';

test.each([
  ['0', { day: issued }],
  ['007', { day: '2024-03-07' }],
  ['365', { day: '2025-02-28' }],
  ['365000', { day: '3023-07-02' }],
  ['365001', { refusal: expect.stringContaining('365000') }],
  ['', { refusal: expect.stringContaining('有效天数') }],
  ['1.5', { refusal: expect.stringContaining('整数') }],
])('what is valid for "%s" days ends then', (days, told) => {
  expect(expiryAfter(issued, days)).toEqual(told);
});

test('days count from the issue, and none are told without one or before it', () => {
  expect(expiryAfter('', '30')).toEqual({ refusal: expect.stringContaining('先选择发证日期') });
  // Thirty days would still reach 9999-12-31; the thirty-first falls into year 10000.
  expect(expiryAfter('9999-12-01', '31')).toEqual({ refusal: expect.stringContaining('太远') });
  expect([validityDays(issued, '2025-02-28'), validityDays(issued, '2024-02-28'), validityDays('', issued)]).toEqual([
    '365',
    '',
    '',
  ]);
});

test.each([
  ['the day of issue', '2025-03-10', ''],
  ['the day before', '2025-03-09', '早于发证日期'],
  ['after the last that is allowed', '2031-01-01', '可选范围'],
  ['a year that was never meant', '0999-01-01', '年份'],
])('as its end: %s', (_title, day, refusal) => {
  const limits = { issued: day < '1000' ? '' : '2025-03-10', min: '', max: '2030-12-31T00:00' } as const;
  expect(refusalOfDate(day, limits)).toContain(refusal);
  // Any text contains the empty one, so an accepted day needs this exact comparison.
  if (!refusal) expect(refusalOfDate(day, limits)).toBe('');
});

test('pages of years stay between 1 and 9999', () => {
  // The last full page begins at 9999 - 12 + 1 = 9988.
  expect([2020, -2, 9995].map((wanted) => firstYearOfPage(wanted))).toEqual([2020, 1, 9988]);
  expect(yearsFrom(9988).at(-1)).toBe(9999);
});
