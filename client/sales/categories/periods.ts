/*
 * Works out the date ranges of consecutive days, weeks, months or years to compare, and writes a
 * range as short text. Each range but the present one ends the day before the next begins, so they
 * leave no gap and don't overlap. Dates are calculated at noon local time, which keeps a clock
 * change from moving them to another day.
 */
import type { CategoryPeriod } from '../services';
import { salesIsoDate, salesToday } from '../session/dates';

export type PeriodUnit = 'day' | 'week' | 'month' | 'year';

const names: Readonly<Record<PeriodUnit, readonly [now: string, before: string, unit: string]>> = {
  day: ['今天', '昨天', '天'],
  week: ['本周', '上周', '周'],
  month: ['本月', '上月', '个月'],
  year: ['今年', '去年', '年'],
};

const counts: readonly number[] = [2, 4, 6, 8, 10, 12];

/** The first day of the present period, or of one so many before it. Weeks begin on Monday. */
function startOf(today: Date, unit: PeriodUnit, offset: number): Date {
  const [year, month, day] = [today.getFullYear(), today.getMonth(), today.getDate()];
  const starts = {
    day: () => new Date(year, month, day - offset, 12),
    // Sunday is 0 for getDay, so the shift by 6 makes it 6 days after Monday, and a Wednesday 2.
    week: () => new Date(year, month, day - ((today.getDay() + 6) % 7) - 7 * offset, 12),
    // A negative month rolls into the year before: January with an offset of 2 is November.
    month: () => new Date(year, month - offset, 1, 12),
    year: () => new Date(year - offset, 0, 1, 12),
  };
  return starts[unit]();
}

const dayBefore = (date: Date): Date => new Date(date.getFullYear(), date.getMonth(), date.getDate() - 1, 12);

/** The oldest first. The present period ends today, the others are whole. */
export function salesCategoryComparisonRanges(
  wantedCount = 2,
  unit: PeriodUnit = 'day',
  today = salesToday(),
): Omit<CategoryPeriod, 'data'>[] {
  // A count that isn't offered, such as 3, becomes 2.
  const count = counts.includes(wantedCount) ? wantedCount : 2;
  const [now, before, unitName] = names[unit];
  return Array.from({ length: count }, (_, index) => {
    const offset = count - 1 - index;
    const start_date = salesIsoDate(startOf(today, unit, offset));
    // On 10 March the month at offset 1 ends the day before 1 March, whatever the length of
    // February.
    const end_date = salesIsoDate(offset === 0 ? today : dayBefore(startOf(today, unit, offset - 1)));
    return {
      offset,
      label: [now, before][offset] ?? `前${offset}${unitName}`,
      start_date,
      end_date,
      range_text: start_date === end_date ? start_date : `${start_date} 至 ${end_date}`,
    };
  });
}

/** "2026-03-01–03-31", over New Year "25/12-29–26/01-04" */
export function salesCategorySummaryDate({
  start_date: start,
  end_date: end,
}: Pick<CategoryPeriod, 'start_date' | 'end_date'>): string {
  if (start === end) return start;
  if (start.slice(0, 4) === end.slice(0, 4)) return `${start}–${end.slice(5)}`;
  // Only the first hyphen is replaced: "2025-12-29" becomes "25/12-29".
  const short = (date: string): string => date.slice(2).replace('-', '/');
  return `${short(start)}–${short(end)}`;
}
