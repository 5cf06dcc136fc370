import { twoDigits } from '../../ui/dates/values';

/** The reports' days are those of the device's own calendar. */

/** "2026-03-09" */
export function salesIsoDate(date: Date): string {
  return `${date.getFullYear()}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

export function salesLocalDate(): string {
  return salesIsoDate(new Date());
}

/** This month or one so many months away, "2026-03". */
export function localMonthKey(offset = 0, today = new Date()): string {
  return salesIsoDate(new Date(today.getFullYear(), today.getMonth() + offset, 1)).slice(0, 7);
}

/** "2026-03-09 18:42" of a sale's time. */
export function salesDetailsMinuteTime(time: unknown, fallback = '—'): string {
  const text = String(time ?? '')
    .trim()
    .replace('T', ' ');
  return text ? text.slice(0, 16) : fallback;
}
