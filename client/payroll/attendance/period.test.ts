/*
 * Checks where pay periods begin and end, which ones are refused, and how their days are listed.
 */
import { expect, test } from 'vitest';
import type { PayCycle } from '../../../contract/payroll-settlement';
import { cyclePeriod, daysOfPeriod, periodProblem } from './period';

// Covers the ends that are easy to miss: a leap February, the 15th and 16th on either side of the
// half month, and periods that run into the next year.
test.each<[PayCycle, string, string, string]>([
  ['monthly', '2028-02-10', '2028-02-01', '2028-02-29'],
  ['semi_monthly', '2027-02-15', '2027-02-01', '2027-02-15'],
  ['semi_monthly', '2027-02-16', '2027-02-16', '2027-02-28'],
  ['weekly', '2026-12-28', '2026-12-28', '2027-01-03'],
  ['biweekly', '2026-12-25', '2026-12-25', '2027-01-07'],
  ['daily', '2026-12-31', '2026-12-31', '2026-12-31'],
])('%s from %s: %s to %s', (cycle, day, start, end) => {
  expect(cyclePeriod(cycle, day)).toEqual({ start, end });
});

// December and January make exactly 62 days, which is still allowed; one day more is not. 30
// February counts as no date.
test.each([
  ['2026-12-01', '2027-01-31', ''],
  ['2026-12-01', '2027-02-01', '一次最多生成 62 天。'],
  ['2026-03-02', '2026-03-01', '请选择有效的开始日期和结束日期。'],
  ['2026-02-30', '2026-03-01', '请选择有效的开始日期和结束日期。'],
  ['', '2026-03-01', '请选择有效的开始日期和结束日期。'],
])('from "%s" to %s: "%s"', (start, end, problem) => {
  expect(periodProblem({ start, end })).toBe(problem);
});

test('a period goes on into the new year', () => {
  const days = daysOfPeriod({ start: '2026-12-20', end: '2027-01-05' });
  // Index 11 is 20 + 11, the last of December: 12 days there and 5 in January.
  expect([days.length, days[11], days[12]]).toEqual([17, '2026-12-31', '2027-01-01']);
});
