import type { PayCycle } from '../../../contract/payroll-settlement';
import type { Day } from '../../../contract/values';
import { addDays, daysInMonth, isDay } from '../../ui/dates/values';

/** The days that somebody is paid for at once. */

const longestPeriod = 62;
const dayMs = 86_400_000;

export interface Period {
  readonly start: Day;
  readonly end: Day;
}

/** The period of this cycle that begins on the day, or that the day lies in. */
export function cyclePeriod(cycle: PayCycle, day: Day): Period {
  const month = day.slice(0, 7);
  const lastDay = `${month}-${daysInMonth(month)}`;
  switch (cycle) {
    case 'monthly':
      return { start: `${month}-01`, end: lastDay };
    case 'semi_monthly':
      return day.slice(8) > '15'
        ? { start: `${month}-16`, end: lastDay }
        : { start: `${month}-01`, end: `${month}-15` };
    case 'weekly':
      return { start: day, end: addDays(day, 6) };
    case 'biweekly':
      return { start: day, end: addDays(day, 13) };
    case 'daily':
      return { start: day, end: day };
  }
}

/** Why these days can't be settled together; empty when they can. */
export function periodProblem({ start, end }: Period): string {
  if (!isDay(start) || !isDay(end) || end < start) return '请选择有效的开始日期和结束日期。';
  return dayCount({ start, end }) > longestPeriod ? `一次最多生成 ${longestPeriod} 天。` : '';
}

export function daysOfPeriod(period: Period): Day[] {
  return Array.from({ length: dayCount(period) }, (_, index) => addDays(period.start, index));
}

const dayCount = ({ start, end }: Period): number => Math.round((Date.parse(end) - Date.parse(start)) / dayMs) + 1;

/** 0 is Sunday. */
export const weekdayOf = (day: Day): number => new Date(`${day}T00:00:00Z`).getUTCDay();

/** 0 is Monday, as the rules count. */
export const weekdayFromMonday = (day: Day): number => (weekdayOf(day) + 6) % 7;

export const weekdayName = (day: Day): string => `周${'日一二三四五六'[weekdayOf(day)]}`;

/** "03/15" */
export const shortDay = (day: Day): string => day.slice(5).replace('-', '/');
