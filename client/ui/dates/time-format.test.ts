/*
 * Checks that `preciseTime` leaves out the current year and gives the fallback for empty or
 * unreadable values.
 */
import { expect, test } from 'vitest';
import { preciseTime } from './time-format';

/**
 * Passed in as the present, so 2026 counts as this year whenever the test runs.
 */
const now = new Date(2026, 5, 1);

test.each<[unknown, string]>([
  [new Date(2026, 2, 7, 14, 5, 9).getTime(), '03-07 14:05:09'],
  ['2026-03-07T14:05:09', '03-07 14:05:09'],
  [new Date(2025, 11, 31, 23, 59, 59).toISOString(), '2025-12-31 23:59:59'],
  ['', '—'],
  [0, '—'],
  [null, '—'],
  ['soon', '—'],
])('shows %j as %s', (value, shown) => {
  expect(preciseTime(value, '—', now)).toBe(shown);
});
