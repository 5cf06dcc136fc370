import type { HolidayRecord } from '../../../contract/calendar';
import type { Day } from '../../../contract/values';
import { eventTitle, isChinese, typeKey } from '../model/kinds';
import { personalItemsOn } from '../personal/occurrences';
import type { CalendarDayItem } from '../services';

/** What one day holds. */
export interface DayBucket {
  readonly holidays: readonly HolidayRecord[];
  readonly personal: readonly CalendarDayItem[];
}

/** Of all holidays around it, and of what the account keeps. */
export const bucketOf = (day: Day, holidays: readonly HolidayRecord[]): DayBucket => ({
  holidays: holidays.filter(({ date }) => date === day),
  personal: personalItemsOn(day),
});

export type CalendarEntry =
  | { readonly kind: 'holiday'; readonly date: Day; readonly item: HolidayRecord }
  | { readonly kind: 'task' | 'credential'; readonly date: Day; readonly item: CalendarDayItem };

/** What the user has to do comes first, then what closes shops, then what customers celebrate. */
export function calendarItemRank(entry: CalendarEntry): number {
  if (entry.kind !== 'holiday') return 0;
  if (!isChinese(entry.item)) return entry.item.is_national_holiday ? 1 : 2;
  switch (entry.item.holiday_type) {
    case 'china_remembrance':
      return 3;
    case 'china_traditional':
      return 4;
    default:
      return 5;
  }
}

export function rankedEntries({ holidays, personal }: DayBucket): CalendarEntry[] {
  const entries: CalendarEntry[] = [
    ...personal.map((item) => ({ kind: item.kind, date: item.date, item })),
    ...holidays.map((item) => ({ kind: 'holiday' as const, date: item.date, item })),
  ];
  return entries.sort((one, other) => calendarItemRank(one) - calendarItemRank(other));
}

export const personalName = (item: CalendarDayItem): string =>
  item.kind === 'credential' ? `${item.name}到期` : item.title;

/** With the anniversary, where there is one. */
export const entryName = (entry: CalendarEntry): string =>
  entry.kind === 'holiday' ? eventTitle(entry.item) : personalName(entry.item);

/** The class of its colour. */
export const entryClass = (entry: CalendarEntry): string =>
  entry.kind === 'holiday' ? typeKey(entry.item) : `personal-${entry.kind}`;
