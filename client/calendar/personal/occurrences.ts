/*
 * Decides what falls on a day and whether it is done. `personalItemsOn` filters the lists in
 * `calendar` and returns copies with kind, date and completion added, so the stored records stay
 * as they were.
 */
import type { CalendarTask } from '../../../contract/calendar';
import type { Day } from '../../../contract/values';
import { dayOf, weekdayOf } from '../days';
import { calendar } from '../page-state';
import type { CalendarDayItem } from '../services';
import { calendarCompletionKey, calendarTaskOccurrenceCompleted } from './completion';

/** Without end or beginning. The 31st is skipped in shorter months, never moved to their last day. */
export function occursOn(task: CalendarTask, day: Day): boolean {
  switch (task.recurrence_type) {
    case 'once':
      return task.task_date === day;
    case 'yearly':
      // Compares month and day only: 2024-02-29 becomes 02-29, which common years don't have, so
      // they are skipped.
      return task.task_date?.slice(5) === day.slice(5);
    case 'monthly':
      return Number(task.monthly_day) === Number(day.slice(8));
    case 'weekly':
      // Tasks number Sunday as 7, so a weekday of 0 is turned into that.
      return Number(task.weekday) === (weekdayOf(day) || 7);
    default:
      return false;
  }
}

export const taskOccursOn = (task: CalendarTask, day: Date): boolean => occursOn(task, dayOf(day));

/** What the account keeps for a day: tasks first, then credentials. */
export function personalItemsOn(date: Day): CalendarDayItem[] {
  const tasks = calendar.tasks
    .filter((task) => occursOn(task, date))
    .map((task) => ({ ...task, kind: 'task', date, completed: calendarTaskOccurrenceCompleted(task, date) }) as const);
  const credentials = calendar.credentials
    .filter(({ calendar_date }) => calendar_date === date)
    .map((credential) => {
      // Only a tick counts here; the rule about occurrences before a start is for tasks.
      const completed = calendar.completedKeys.has(calendarCompletionKey('credential', credential.id, date));
      return { ...credential, kind: 'credential', date, completed } as const;
    });
  return [...tasks, ...credentials];
}
