import type { Day } from '../../../contract/values';
import { addDays, addMonths, daysInMonth, twoDigits } from '../../ui/dates/values';
import { weekdayOf } from '../days';
import { focusCalendarDay, focusedDay } from '../month/grid';
import { calendar } from '../page-state';
import { shiftCalendarMonth } from './months';

/** The day that a key leads to from another: along the week, to its ends, and to the same day of the next month. */
export function dayForKey(key: string, day: Day): Day | null {
  const fromMonday = (weekdayOf(day) + 6) % 7;
  const days = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7, Home: -fromMonday, End: 6 - fromMonday }[key];
  if (days !== undefined) return addDays(day, days);
  const months = { PageUp: -1, PageDown: 1 }[key];
  if (months === undefined) return null;
  const month = addMonths(day.slice(0, 7), months);
  return `${month}-${twoDigits(Math.min(Number(day.slice(8)), daysInMonth(month)))}`;
}

export async function moveByKey(event: KeyboardEvent): Promise<void> {
  const from = focusedDay();
  const to = from && dayForKey(event.key, from);
  if (!to || event.ctrlKey || event.altKey || event.metaKey) return;
  event.preventDefault();
  const month = to.slice(0, 7);
  if (month !== calendar.viewedMonth) await shiftCalendarMonth(month > calendar.viewedMonth ? 1 : -1);
  // While a year was being read the user may have gone elsewhere.
  if (focusedDay()) focusCalendarDay(to);
}
