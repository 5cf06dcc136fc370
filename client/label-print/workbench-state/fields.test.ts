/*
 * Checks nextDay at the ends of months and years, with and without a leap day, and with texts it
 * must refuse.
 */
import { expect, test } from 'vitest';
import { nextDay } from './fields';

test('the day after is counted on the calendar, whatever the clocks do', () => {
  expect(['2026-09-07', '2026-12-31', '2028-02-28', '2026-02-28'].map(nextDay)).toEqual([
    '2026-09-08',
    '2027-01-01',
    '2028-02-29',
    '2026-03-01',
  ]);
});

test.each(['', '2026-02-30', '2026-13-01', '07/09/2026'])('%j is no day', (day) => {
  expect(() => nextDay(day)).toThrow('请选择有效日期');
});
