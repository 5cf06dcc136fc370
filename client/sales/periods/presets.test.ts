/*
 * Checks which days a preset key yields and which label a pair of days gets. Both functions are
 * given a fixed today, so the results don't depend on the day of the run.
 */
import { describe, expect, it } from 'vitest';
import { salesPresetDates, salesRangeLabel } from './presets';

/** At noon of a day of this device's calendar. */
const noon = (day: string): Date => new Date(`${day}T12:00:00`);

describe('the days of a preset', () => {
  it.each([
    ['a week runs from Monday to Sunday', 'week', '2026-03-12', '2026-03-09', '2026-03-15'],
    ['on a Sunday it is nearly over', 'week', '2026-03-15', '2026-03-09', '2026-03-15'],
    ['a month runs to its last day', 'month', '2024-02-10', '2024-02-01', '2024-02-29'],
    ['yesterday may lie in another year', 'yesterday', '2026-01-01', '2025-12-31', '2025-12-31'],
    ['seven days include today', '7', '2026-03-03', '2026-02-25', '2026-03-03'],
    ['thirty days include today', '30', '2026-03-30', '2026-03-01', '2026-03-30'],
    ['whatever else is meant begins today', 'custom', '2026-03-12', '2026-03-12', '2026-03-12'],
  ])('%s', (_, key, today, start, end) => {
    expect(salesPresetDates(key, noon(today))).toEqual({ start, end });
  });
});

// Two rows also fix which name wins: on 2026-03-15, a Sunday, the week and the last seven days
// both begin on 03-09, and on 2026-06-30 the month and the last thirty days both begin on 06-01.
it.each([
  ['2026-03-12', '2026-03-12', '2026-03-12', '今天'],
  ['2026-03-15', '2026-03-09', '2026-03-15', '本周'],
  ['2026-06-30', '2026-06-01', '2026-06-30', '本月'],
  ['2026-03-12', '2026-01-02', '2026-01-05', '2026-01-02 至 2026-01-05'],
])('on %s the range from %s to %s is called %s', (today, start, end, label) => {
  expect(salesRangeLabel(start, end, noon(today))).toBe(label);
});
