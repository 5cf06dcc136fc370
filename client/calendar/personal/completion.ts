import {
  type CalendarCompletion,
  type CalendarCompletionChange,
  type CalendarTask,
  calendarPaths,
} from '../../../contract/calendar';
import type { Day } from '../../../contract/values';
import { buenosAiresTime } from '../../ui/dates/buenos-aires-time';
import { calendar } from '../page-state';
import { calendarRequest, sending } from '../request';

/** Which occurrences of tasks and credentials are done. */

export const calendarCompletionKey = (kind: string, id: string, date: Day): string => `${kind}:${id}:${date}`;

export const completionKey = ({ item_kind, item_id, occurrence_date }: CalendarCompletion): string =>
  calendarCompletionKey(item_kind, item_id, occurrence_date);

/** What a monthly task would have asked for before it existed counts as done, until the user reopens it. */
export function calendarTaskOccurrenceCompleted(
  task: CalendarTask & { history_completion_supported?: boolean },
  day: Day,
  completed: ReadonlySet<string> = calendar.completedKeys,
  undone: ReadonlySet<string> = calendar.undoneKeys,
): boolean {
  const key = calendarCompletionKey('task', task.id, day);
  if (undone.has(key)) return false;
  if (completed.has(key)) return true;
  if (!task.history_completion_supported || task.recurrence_type !== 'monthly') return false;
  return day < startOf(task);
}

/** Nothing sorts before the empty text. */
function startOf({ start_date, created_at }: CalendarTask): Day {
  if (/^\d{4}-\d\d-\d\d$/.test(start_date)) return start_date;
  const created = new Date(created_at);
  return Number.isNaN(created.getTime()) ? '' : buenosAiresTime(created).slice(0, 10);
}

/**
 * Shown at once, and taken back when the server refuses. While one is on its way for an occurrence, `pendingCompletions`
 * has its key.
 */
export async function changeCompletion(change: CalendarCompletionChange): Promise<void> {
  const key = completionKey(change);
  const wasCompleted = calendar.completedKeys.has(key);
  const wasUndone = calendar.undoneKeys.has(key);
  calendar.pendingCompletions.set(key, change.completed);
  rememberCompletion(key, change.completed);
  try {
    await calendarRequest(calendarPaths.completions, sending('POST', change));
    calendar.confirmedCompletions += 1;
  } catch (error) {
    rememberCompletion(key, wasCompleted, wasUndone);
    throw error;
  } finally {
    calendar.pendingCompletions.delete(key);
  }
}

export function rememberCompletion(key: string, isCompleted: boolean, isUndone = !isCompleted): void {
  toggle(calendar.completedKeys, key, isCompleted);
  toggle(calendar.undoneKeys, key, isUndone);
}

function toggle(keys: Set<string>, key: string, isIn: boolean): void {
  if (isIn) keys.add(key);
  else keys.delete(key);
}
