/*
 * Groups movements by the shop's calendar day and labels the groups. timeOf turns a timestamp into
 * an instant to sort by and into the day and clock to show. activityDays sorts once by instant and
 * then files the items in that order, so neither days nor items need sorting again. A movement
 * whose time can't be read is kept, under a key of its own at the end.
 */
import type { MPPaymentRecord } from '../../../contract/payment-notices';
import { buenosAiresTime } from '../../ui/dates/buenos-aires-time';
import { type ActivityItem, activityItem } from './items';

/** When something was, by the shop's clock. */
export interface PaymentTime {
  readonly instant: number;
  /** "2026-03-07" */
  readonly day: string;
  /** "14:05" */
  readonly clock: string;
}

export interface ActivityDay {
  /** The day, or "unknown". */
  readonly key: string;
  readonly label: string;
  readonly items: readonly ActivityItem[];
}

export interface ActivityOptions {
  readonly now?: number;
  /** Whoever looks at one income sees who paid it. */
  readonly showCounterparty?: boolean;
}

function timeOf(timestamp: unknown): PaymentTime | null {
  // A number is refused too: new Date(5) would otherwise be a moment in 1970.
  const date = new Date(typeof timestamp === 'string' ? timestamp : Number.NaN);
  if (Number.isNaN(date.getTime())) return null;
  const [day = '', clock = ''] = buenosAiresTime(date).split('T');
  return { instant: date.getTime(), day, clock: clock.slice(0, 5) };
}

const unknownDay = 'unknown';
/** Of all instants that a date can hold. */
const earliest = -8.64e15;

function dayLabel(key: string, today: string): string {
  if (key === unknownDay) return '日期待确认';
  if (key === today) return '今天';
  // Number drops the leading zero: "2026-03-08" becomes 3月8日 while today is in 2026.
  const [year, month, day] = key.split('-').map(Number);
  const isThisYear = today.startsWith(`${year}-`);
  return `${isThisYear ? '' : `${year}年`}${month}月${day}日`;
}

/** The movements by day, newest first; those without a time come last. */
export function activityDays(
  records: readonly Partial<MPPaymentRecord>[],
  { now = Date.now(), showCounterparty = false }: ActivityOptions = {},
): ActivityDay[] {
  if (!Array.isArray(records)) return [];
  // now must be a valid instant, as toISOString throws on any other.
  const today = timeOf(new Date(now).toISOString())?.day ?? '';
  const timed = records
    .filter((record) => record !== null && typeof record === 'object')
    .map((record) => ({ record, time: timeOf(record.timestamp) }))
    .sort((one, other) => (other.time?.instant ?? earliest) - (one.time?.instant ?? earliest));
  // A Map gives its keys back in the order they were first set, which here is the newest day
  // first.
  const days = new Map<string, ActivityItem[]>();
  for (const { record, time } of timed) {
    const key = time?.day ?? unknownDay;
    const items = days.get(key) ?? [];
    items.push(activityItem(record, time, showCounterparty));
    days.set(key, items);
  }
  return [...days].map(([key, items]) => ({ key, label: dayLabel(key, today), items }));
}
