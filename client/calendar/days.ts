import type { Day } from '../../contract/values';
import { deviceTime, twoDigits } from '../ui/dates/values';

/**
 * Days are texts here, "2027-02-06", and months "2027-02": they sort by time, and no change of the clocks can shift them.
 * What steps and counts them stands in `ui/dates/values`.
 */

export const monthNames = '一月 二月 三月 四月 五月 六月 七月 八月 九月 十月 十一月 十二月'.split(' ');
/** From Sunday, as `weekdayOf` counts. */
export const weekdayNames = [...'日一二三四五六'].map((name) => `星期${name}`);
/** Between a date and its weekday, a name and its anniversary, the halves of a status. */
export const separator = ' · ';

/** The device's own. */
export const today = (): Day => deviceTime().slice(0, 10);

export const dayOf = (date: Date): Day => deviceTime(date).slice(0, 10);

const dayMs = 86_400_000;
const utcOf = (day: Day): number => Date.parse(`${day}T00:00:00Z`);

/** 0 Sunday to 6 Saturday. */
export const weekdayOf = (day: Day): number => new Date(utcOf(day)).getUTCDay();

export const daysBetween = (from: Day, to: Day): number => (utcOf(to) - utcOf(from)) / dayMs;

/** "2027/02/06 · 星期六" */
export const dayWithWeekday = (day: Day): string =>
  `${day.replaceAll('-', '/')}${separator}${weekdayNames[weekdayOf(day)] ?? ''}`;

/** Of numbers from 1. */
export const dayFrom = (year: number, month: number, day: number): Day =>
  `${String(year).padStart(4, '0')}-${twoDigits(month)}-${twoDigits(day)}`;
