import { calendarPaths, type HolidayRecord, type YearHolidays } from '../../../contract/calendar';
import { calendarRequest } from '../request';
import type { CalendarYear } from '../services';
import { chinaEventsForYear } from './china-events';
import { byDateAndKind, isVisibleCalendarHoliday } from './kinds';

const years = new Map<number, Promise<CalendarYear>>();

/** Everyone gets the same record, which nobody changes. What failed is asked for again by the next call. */
export function loadYear(wanted: number | string): Promise<CalendarYear> {
  const year = Number(wanted);
  const known = years.get(year);
  if (known) return known;
  const reading = readYear(year);
  years.set(year, reading);
  reading.catch(() => years.delete(year));
  return reading;
}

/** What the page knows of a year by itself. */
export const unreadYear = (year: number): CalendarYear => ({
  ...{ year, items: [], data_updated_at: '', bridge_days_confirmed: false },
  china_items: chinaEventsForYear(year),
  is_unread: true,
});

async function readYear(year: number): Promise<CalendarYear> {
  const holidays = await calendarRequest<YearHolidays>(calendarPaths.holidays + year);
  return { ...holidays, china_items: chinaEventsForYear(year) };
}

export function holidaysForMonth({ items }: YearHolidays, year: number, monthIndex: number): HolidayRecord[] {
  return items.filter(({ date }) => Number(date.slice(0, 4)) === year && Number(date.slice(5, 7)) === monthIndex + 1);
}

/** Of both countries, as the calendar shows them. */
export function mergedYearHolidays({ items, china_items }: CalendarYear): HolidayRecord[] {
  return [...items, ...china_items].filter(isVisibleCalendarHoliday).sort(byDateAndKind);
}
