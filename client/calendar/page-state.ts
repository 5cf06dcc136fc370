import type { CalendarCredential, CalendarTask } from '../../contract/calendar';
import type { Month } from '../../contract/values';
import { today } from './days';
import type { CalendarYear } from './services';

interface LoadedTask extends CalendarTask {
  /** The server keeps which occurrences were reopened, so those before the task's start can count as done. */
  history_completion_supported: boolean;
}

/** What the calendar knows, as long as the page lives. */
export const calendar = {
  viewedMonth: today().slice(0, 7) as Month,
  /** The viewed month's, since it was last shown. */
  year: null as CalendarYear | null,
  personalLoaded: false,
  tasks: [] as readonly LoadedTask[],
  credentials: [] as readonly CalendarCredential[],
  /** By `calendarCompletionKey`. */
  completedKeys: new Set<string>(),
  /** Occurrences that the user has marked as not done. */
  undoneKeys: new Set<string>(),
  /** Completions that the server hasn't confirmed yet, and what they change to. */
  pendingCompletions: new Map<string, boolean>(),
  /** How many the server has confirmed. */
  confirmedCompletions: 0,
};
