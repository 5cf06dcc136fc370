import type { Day, Minute } from '../../contract/values';
import { invalidInput } from '../requests/errors';

export const dayMs = 86_400_000;
/** Argentina keeps UTC−3 all year round. */
const offsetMs = -3 * 3_600_000;

/** "YYYY-MM-DD HH:MM:SS" as the clock in the shop shows it. */
export const storeTime = (at: number): string => new Date(at + offsetMs).toISOString().slice(0, 19).replace('T', ' ');

/** The same as an instant that names its offset: "2026-03-05T10:11:12-03:00". */
export const storeInstant = (at: number): string => `${storeTime(at).replace(' ', 'T')}-03:00`;

export const storeDay = (at: number): Day => storeTime(at).slice(0, 10);

export const addDays = (day: Day, days: number): Day =>
  new Date(Date.parse(`${day}T00:00:00Z`) + days * dayMs).toISOString().slice(0, 10);

/** From one day to the other; 0 for the same. */
export const daysFrom = (first: Day, last: Day): number => (Date.parse(last) - Date.parse(first)) / dayMs;

/** The instant at which this minute of the store's day begins. */
export const instantOf = (day: Day, minutes = 0): number =>
  Date.parse(`${day}T00:00:00Z`) - offsetMs + minutes * 60_000;

export const isDay = (text: string): boolean =>
  /^\d{4}-\d\d-\d\d$/.test(text) && !Number.isNaN(Date.parse(text)) && addDays(text, 0) === text;

export function instantOfMinute(minute: Minute): number {
  const [day = '', time = ''] = minute.split('T');
  const [, hours, minutes] = /^([01]\d|2[0-3]):([0-5]\d)$/.exec(time) ?? [];
  if (!isDay(day) || hours === undefined) throw invalidInput('请选择正确的日期和时间。');
  return instantOf(day, Number(hours) * 60 + Number(minutes));
}
