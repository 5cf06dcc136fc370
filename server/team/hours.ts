import type { CashierPolicy } from '../../contract/people';
import { dayMs, instantOf, storeDay, storeTime } from '../store/store-time';

const weekdayNames = ['周一', '周二', '周三', '周四', '周五', '周六', '周日'];
const minutesOf = (time: string): number => Number(time.slice(0, 2)) * 60 + Number(time.slice(3));

/** Why a device that signs in at the till can't be used now, with the time at which it can; nothing while it may. */
export function closedUntil(policy: CashierPolicy, now: number): string | undefined {
  const shifts = shiftsAround(policy, now);
  if (shifts.some(({ from, to }) => from <= now && now < to)) return undefined;
  const next = shifts.find(({ from }) => from > now);
  if (!next) return '这台收银设备没有开放时间，请联系店主。';
  const days = (Date.parse(storeDay(next.from)) - Date.parse(storeDay(now))) / dayMs;
  const day = ['今天', '明天'][days] ?? weekdayNames[next.weekday];
  return `现在不在这台收银设备的使用时间内，${day} ${storeTime(next.from).slice(11, 16)} 开放。`;
}

/** From yesterday, whose shift may last beyond midnight, to the same weekday next week. */
function shiftsAround({ weekdays, starts_at, ends_at }: CashierPolicy, now: number) {
  const [start, end] = [minutesOf(starts_at), minutesOf(ends_at)];
  const lasts = end > start ? end - start : end + 24 * 60 - start;
  return [-1, 0, 1, 2, 3, 4, 5, 6, 7].flatMap((days) => {
    const day = storeDay(now + days * dayMs);
    const weekday = (new Date(day).getUTCDay() + 6) % 7;
    const from = instantOf(day, start);
    return weekdays.includes(weekday) ? [{ weekday, from, to: from + lasts * 60_000 }] : [];
  });
}
