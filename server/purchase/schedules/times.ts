import type { CrawlerScheduleRequest } from '../../../contract/purchase';
import { dayMs, storeDay } from '../../store/store-time';

type Repeats = Pick<CrawlerScheduleRequest, 'repeat_mode' | 'weekdays'>;

/** 0 is Monday, in Buenos Aires. */
const weekday = (at: number): number => (new Date(`${storeDay(at)}T00:00:00Z`).getUTCDay() + 6) % 7;

/** The next time after now at the same hour of the shop's clock, which is never put forward or back; null for none. */
export function nextTime(first: number, { repeat_mode, weekdays }: Repeats, now: number): number | null {
  if (repeat_mode === 'once') return first > now ? first : null;
  let next = first > now ? first : first + Math.ceil((now + 1 - first) / dayMs) * dayMs;
  if (repeat_mode === 'weekly') while (!weekdays.includes(weekday(next))) next += dayMs;
  return next;
}
