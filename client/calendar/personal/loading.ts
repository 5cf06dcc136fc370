import {
  type CalendarCompletion,
  type CalendarCredential,
  type CalendarTask,
  calendarPaths,
} from '../../../contract/calendar';
import { holdCurrent } from '../../core/current';
import { services } from '../../core/services';
import { calendar } from '../page-state';
import { calendarRequest } from '../request';
import { calendarCompletionKey, completionKey, rememberCompletion } from './completion';
import { renderCredentialList, renderCredentialOverview } from './credentials';
import { refreshCredentialReminders } from './reminders';
import { renderTaskList } from './tasks';

interface Items<Item> {
  items?: Item[];
}
const readItems = async <Item>(path: string): Promise<Item[]> => (await calendarRequest<Items<Item>>(path)).items ?? [];

let loads = 0;
let shownLoad = 0;

/** Reads the account's tasks and credentials, and what of them is done. When it fails, everything stays as it was. */
export async function loadPersonal(mayRemind = false): Promise<void> {
  loads += 1;
  const load = loads;
  const [tasks, credentials, completions] = await readPersonal();
  // A later one that has ended knows more.
  if (load < shownLoad) return;
  shownLoad = load;
  showPersonal(tasks, credentials, completions);
  refreshCredentialReminders(mayRemind);
}

/** Once more when the user has ticked something off meanwhile: the lists may be from before. */
async function readPersonal(): Promise<[CalendarTask[], CalendarCredential[], CalendarCompletion[]]> {
  const isCurrent = holdCurrent(() => calendar.confirmedCompletions);
  const lists = await Promise.all([
    readItems<CalendarTask>(calendarPaths.tasks),
    readItems<CalendarCredential>(calendarPaths.credentials),
    readItems<CalendarCompletion>(calendarPaths.completions),
  ]);
  return isCurrent() ? lists : readPersonal();
}

function showPersonal(
  tasks: CalendarTask[],
  credentials: CalendarCredential[],
  completions: CalendarCompletion[],
): void {
  calendar.tasks = tasks.map((task) => ({
    ...task,
    history_completion_supported: Array.isArray(task.reopened_dates),
  }));
  calendar.credentials = credentials;
  calendar.completedKeys = new Set(completions.map(completionKey));
  calendar.undoneKeys = new Set(
    tasks.flatMap(({ id, reopened_dates }) =>
      (reopened_dates ?? []).map((day) => calendarCompletionKey('task', id, day)),
    ),
  );
  // What is still on its way stays as the user sees it.
  for (const [key, completed] of calendar.pendingCompletions) rememberCompletion(key, completed);
  calendar.personalLoaded = true;
  renderTaskList();
  renderCredentialList();
  renderCredentialOverview();
}

/** Perhaps as they were yesterday. */
export const isPersonalKnown = (): boolean => calendar.personalLoaded || shownLoad > 0;

let firstLoad: Promise<void> | null = null;

/** For whoever shows them: they are asked for once, however often that happens meanwhile. */
export function personalReady(mayRemind = false): Promise<void> {
  if (calendar.personalLoaded) return Promise.resolve();
  firstLoad ??= loadPersonal(mayRemind).finally(() => {
    firstLoad = null;
  });
  return firstLoad;
}

/** After something was saved or deleted. */
export async function reloadCalendarPersonal(): Promise<void> {
  await loadPersonal();
  if (!calendar.year) return;
  services.renderCalendarMonth(calendar.year);
  await services.renderUpcomingDates();
}
