import { shopToday } from '../../ui/dates/buenos-aires-time';
import { twoDigits } from '../../ui/dates/values';

/** The reports' days are the shop's, also on a device that keeps another country's time. */

/** At noon, so that no change of the clocks makes another day of it. */
export const salesToday = (): Date => new Date(`${shopToday()}T12:00:00`);

/** "2026-03-09" */
export function salesIsoDate(date: Date): string {
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

export function salesLocalDate(): string {
  return shopToday();
}

/** This month or one so many months away, "2026-03". */
export function localMonthKey(offset = 0, today = salesToday()): string {
  return salesIsoDate(new Date(today.getFullYear(), today.getMonth() + offset, 1)).slice(0, 7);
}

/** "2026-03-09 18:42" of a sale's time. */
export function salesDetailsMinuteTime(time: unknown, fallback = '—'): string {
  const text = String(time ?? '')
    .trim()
    .replace('T', ' ');
  return text ? text.slice(0, 16) : fallback;
}
