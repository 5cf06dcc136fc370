/*
 * Words a day for the calendar's lists, as a short date or as the days left until it: 2027-07-23
 * seen from 2027-07-20 gives "还有 3 天".
 */
import type { Day } from '../../../contract/values';
import { daysBetween } from '../days';

/** "2月6日", with its year when that isn't today's. */
export function shortDay(day: Day, today: Day): string {
  const [year, month, date] = day.split('-').map(Number);
  return `${day.slice(0, 4) === today.slice(0, 4) ? '' : `${year}年`}${month}月${date}日`;
}

export const distance = (day: Day, today: Day): string =>
  day === today ? '今天' : `还有 ${daysBetween(today, day)} 天`;
