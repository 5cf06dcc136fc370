import { buenosAiresTime } from '../../ui/dates/buenos-aires-time';
import { addDays } from '../../ui/dates/values';

/** Schedules go by the shop's clock, wherever the device believes to be. */

/** In the order of their numbers: 0 is Monday. */
export const weekdayNames = ['周一', '周二', '周三', '周四', '周五', '周六', '周日'] as const;

export const defaultTime = '09:30:00';
const hourMs = 3_600_000;
/** Nearer than this it would have passed before it is saved. */
const shortestNoticeMs = 30_000;

const weekdayOf = (day: string): number => (new Date(`${day}T00:00:00Z`).getUTCDay() + 6) % 7;

/** "2026-01-05T07:05:00-03:00"; inputs leave out seconds that are 0. */
export function baIso(day: string, time: string): string {
  const given = time || defaultTime;
  return `${day}T${/^\d\d:\d\d:\d\d$/.test(given) ? given : `${given}:00`}-03:00`;
}

/** The next time that the shop's clock shows this, on that day of the week if one is given. */
export function nextScheduleIso(time: string, weekday?: number, now = new Date()): string {
  const today = buenosAiresTime(now).slice(0, 10);
  for (let offset = 0; offset <= 8; offset += 1) {
    const day = addDays(today, offset);
    const next = baIso(day, time);
    const isWanted = weekday === undefined || weekdayOf(day) === weekday;
    if (isWanted && Date.parse(next) > now.getTime() + shortestNoticeMs) return next;
  }
  throw new Error('请选择正确的时间。');
}

/** What a date-time input holds at first: in an hour, on the minute. */
export const inAnHour = (now = new Date()): string =>
  `${buenosAiresTime(new Date(now.getTime() + hourMs)).slice(0, 16)}:00`;

/** "2026-01-05 07:05", with the seconds where there are any. */
export const scheduledTime = (instant: string): string =>
  buenosAiresTime(new Date(instant)).replace('T', ' ').replace(/:00$/, '');
