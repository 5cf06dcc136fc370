/*
 * Writes moments in Chinese by the Buenos Aires clock, whatever the time zone of the device.
 */
import { buenosAiresTime } from '../../ui/dates/buenos-aires-time';

/** "3月8日", by the shop's clock. */
export function dayText(time: Date): string {
  const [, month, day] = buenosAiresTime(time).slice(0, 10).split('-').map(Number);
  return `${month}月${day}日`;
}

/** "2026年3月8日 00:30" */
export function fullTime(time: Date): string {
  const text = buenosAiresTime(time);
  return `${Number(text.slice(0, 4))}年${dayText(time)} ${text.slice(11, 16)}`;
}

export function momentText(instant: string | null | undefined): string {
  // A null passed straight to Date would give 1970; the empty text gives an invalid date instead.
  const time = new Date(instant ?? '');
  return Number.isNaN(time.getTime()) ? '时间待确认' : fullTime(time);
}
