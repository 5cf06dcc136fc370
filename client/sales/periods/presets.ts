/*
 * Turns a preset key into its first and last day, both included, and finds the name for a given
 * pair of days. The label is found by working out the presets for today and comparing, so the same
 * pair can be named differently tomorrow.
 */
import { salesIsoDate, salesToday } from '../session/dates';

export const salesRangeNames = {
  today: '今天',
  yesterday: '昨天',
  week: '本周',
  month: '本月',
  '7': '近7天',
  '30': '最近30天',
} as const;
export type SalesRangeKey = keyof typeof salesRangeNames;
export const isSalesRangeKey = (key: string): key is SalesRangeKey => key in salesRangeNames;

interface SalesDates {
  readonly start: string;
  readonly end: string;
}

/** The days of a preset; a week begins on Monday. Any other key is today. */
export function salesPresetDates(key: string, today = salesToday()): SalesDates {
  // `Date` carries an offset over the ends of months and years: 3 March 2026 with -6 gives 25
  // February.
  const day = (offset: number): Date => new Date(today.getFullYear(), today.getMonth(), today.getDate() + offset, 12);
  const range = (start: Date, end: Date): SalesDates => ({ start: salesIsoDate(start), end: salesIsoDate(end) });
  // `getDay` counts from Sunday as 0, so Monday gives 0, Thursday 3 and Sunday 6.
  const sinceMonday = (today.getDay() + 6) % 7;
  switch (key) {
    case 'yesterday':
      return range(day(-1), day(-1));
    case 'week':
      return range(day(-sinceMonday), day(6 - sinceMonday));
    case 'month':
      // Day 0 of the next month is the last of this one, as 29 February in 2024.
      return range(
        new Date(today.getFullYear(), today.getMonth(), 1, 12),
        new Date(today.getFullYear(), today.getMonth() + 1, 0, 12),
      );
    case '7':
      return range(day(-6), day(0));
    case '30':
      return range(day(-29), day(0));
    default:
      return range(day(0), day(0));
  }
}

/** "本周", else "2026-03-01 至 2026-03-04". */
export function salesRangeLabel(start: string, end: string, today = salesToday()): string {
  // The first match wins, so the order matters where two presets cover the same days.
  for (const [key, name] of labelOrder) {
    const dates = salesPresetDates(key, today);
    if (dates.start === start && dates.end === end) return name;
  }
  return start === end ? start : `${start} 至 ${end}`;
}

// An object would put the numbers first.
const labelOrder = (['today', 'yesterday', 'week', 'month', '7', '30'] as const).map(
  (key) => [key, salesRangeNames[key]] as const,
);
