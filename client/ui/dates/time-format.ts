import { twoDigits } from './values';

/** A moment as lists show it: 03-07 14:05:09, with the year in front when it isn't this one. Device time. */
export function preciseTime(value: unknown, fallback = '暂无', now = new Date()): string {
  if (!value) return fallback;
  const time = new Date(typeof value === 'number' || value instanceof Date ? value : String(value));
  if (Number.isNaN(time.getTime())) return fallback;
  const day = `${twoDigits(time.getMonth() + 1)}-${twoDigits(time.getDate())}`;
  const clock = [time.getHours(), time.getMinutes(), time.getSeconds()].map(twoDigits).join(':');
  const year = time.getFullYear();
  return `${year === now.getFullYear() ? '' : `${String(year).padStart(4, '0')}-`}${day} ${clock}`;
}
