/*
 * Plays loading, ticking off and reminding through against a scripted server and a small page.
 * Before each test `fetch`, the lists and the markup are set up anew. A test then queues its
 * answers, starts the requests, and looks at `personalItemsOn` or the page for the result.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { type CalendarCredential, type CalendarTask, calendarPaths } from '../../../contract/calendar';
import { json, refusal, ScriptedServer, type SentRequest } from '../../core/requests-under-test';
import { element } from '../../ui/page-under-test';
import { calendar } from '../page-state';
import { changeCompletion } from './completion';
import { loadPersonal, personalReady } from './loading';
import { personalItemsOn } from './occurrences';
import { refreshCredentialReminders } from './reminders';

/**
 * The angle brackets show whether a title reaches the page as text or as markup.
 */
const bill = { id: '17', title: '<电费>', recurrence_type: 'monthly', monthly_day: 8, notes: '' } as const;
/**
 * The start in January 2027 makes the occurrences of 2026 count as done, except the reopened one
 * in December. With a valid start the empty creation time is never looked at.
 */
const task: CalendarTask = { ...bill, start_date: '2027-01-01', created_at: '', reopened_dates: ['2026-12-08'] };
const credential = (id: string, facts: Partial<CalendarCredential> = {}): CalendarCredential => ({
  id,
  name: `证${id}`,
  issued_date: '2026-01-08',
  expiry_date: '2027-01-08',
  issued_time: '',
  expiry_time: '',
  remind_days: 7,
  notes: '',
  remaining_days: 3,
  is_expired: false,
  progress_percent: 140,
  reminder_due: true,
  calendar_date: '2027-01-08',
  ...facts,
});
const done = { item_kind: 'task', item_id: '17', occurrence_date: '2027-01-08' } as const;

let server: ScriptedServer;

beforeEach(() => {
  server = new ScriptedServer();
  vi.stubGlobal('fetch', server.fetch);
  // The reminder remembers here that it was shown; an entry left over could keep the dialog shut
  // in a later test.
  sessionStorage.clear();
  // With `personalLoaded` still true, `personalReady` would return without asking.
  // `pendingCompletions` needs no reset, as `changeCompletion` removes its key after success and
  // failure alike.
  Object.assign(calendar, { tasks: [], credentials: [], personalLoaded: false });
  calendar.completedKeys = new Set();
  calendar.undoneKeys = new Set();
  document.body.innerHTML = `<section id="calendar">日历</section><div id="calendarTaskList"></div><div id="calendarCredentialList"></div>
    <div id="calendarCredentialOverview"></div><button id="calendarDueSummary"></button>
    <dialog id="calendarReminderDialog"><h2 id="calendarReminderTitle"></h2><div id="calendarReminderList"></div></dialog>`;
});

/** One answer for each load. */
function answerLoads(...loads: { credentials?: CalendarCredential[]; completions?: unknown[] }[]): void {
  server.answer(calendarPaths.tasks, ...loads.map(() => json({ items: [task] })));
  server.answer(calendarPaths.credentials, ...loads.map(({ credentials = [] }) => json({ items: credentials })));
  server.answer(calendarPaths.completions, ...loads.map(({ completions = [] }) => json({ items: completions })));
}
/**
 * Tasks come before credentials, so the first item is the bill whenever it occurs on that day.
 */
const isDone = (day = '2027-01-08'): boolean | undefined => personalItemsOn(day)[0]?.completed;
const reminder = (): HTMLDialogElement => element('#calendarReminderDialog');

test('who needs the lists while they are being read waits for the same answer', async () => {
  answerLoads({ credentials: [credential('1')], completions: [done] });
  // The second call gets the promise of the first, and the one after them finds the lists loaded.
  // So three requests are sent, one for each list.
  await Promise.all([personalReady(), personalReady(true)]);
  await personalReady();
  expect(server.sent).toHaveLength(3);
  expect(personalItemsOn('2027-01-08').map(({ kind, completed }) => [kind, completed])).toEqual([
    ['task', true],
    ['credential', false],
  ]);
  // Before the bill existed, and opened again by the user
  expect([isDone('2026-11-08'), isDone('2026-12-08')]).toEqual([true, false]);
  expect(element('#calendarTaskList').textContent).toContain('<电费>');
  // The credential's 140 percent is cut to a full bar.
  expect(element('.calendar-progress-fill').style.width).toBe('100%');
});

test('a load that fails leaves what was there, and the next one asks again', async () => {
  answerLoads({});
  await loadPersonal();
  // One refusal is enough: the three reads are awaited together, before anything in `calendar` is
  // replaced.
  server.answer(calendarPaths.tasks, refusal(503, '', '稍后再试'));
  await expect(loadPersonal()).rejects.toThrow();
  expect(calendar.tasks).toHaveLength(1);
});

test('what was ticked off stays so, though the lists that arrive are from before', async () => {
  answerLoads({}, { completions: [done] });
  let confirm = (_reply: Response): void => {};
  const answer = (reply: (request: SentRequest) => Promise<Response>) => reply;
  // In turn: the first read, held back until `confirm` is called, then the reply to the tick, then
  // the second read.
  server.answer(
    calendarPaths.completions,
    answer(() => new Promise((resolve) => (confirm = resolve))),
    json({}, 200),
    json({ items: [done] }),
  );
  // Has to start before the tick, so that it notes the count of confirmed completions from before.
  const loading = loadPersonal();
  // Raises that count while the read still hangs. When the old, empty list arrives, the load sees
  // the difference and reads all three lists again.
  await changeCompletion({ ...done, completed: true });
  confirm(json({ items: [] }));
  await loading;
  expect(isDone()).toBe(true);
});

test('a tick that the server refuses is taken back', async () => {
  answerLoads({ completions: [done] });
  await loadPersonal();
  server.answer(calendarPaths.completions, refusal(500));
  const change = changeCompletion({ ...done, completed: false });
  // `changeCompletion` runs up to its request before it returns, so the change is visible and
  // pending without waiting.
  expect([isDone(), calendar.pendingCompletions.size]).toEqual([false, 1]);
  await expect(change).rejects.toThrow();
  expect([isDone(), calendar.pendingCompletions.size]).toEqual([true, 0]);
});

test('the reminder comes once, and again when one more permit expires', async () => {
  // Only the first credential is due in the first load; in the second load both are.
  answerLoads(
    { credentials: [credential('1'), credential('2', { reminder_due: false })] },
    { credentials: [credential('1'), credential('2')] },
  );
  // A hidden calendar stops the reminder before it is noted as shown, which is why the same
  // credential can still open it further down.
  element('#calendar').hidden = true;
  await loadPersonal(true);
  expect(reminder().open, 'over the page that the user has gone on to').toBe(false);
  element('#calendar').hidden = false;
  refreshCredentialReminders(true);
  expect([reminder().open, element('#calendarReminderTitle').textContent]).toEqual([true, '证1还有3天到期']);
  reminder().close();
  // Same day and same credentials give the same key in the session, so the dialog stays shut.
  refreshCredentialReminders(true);
  expect(reminder().open).toBe(false);
  // The second credential changes the key, and with two due the title gives their number instead
  // of a name.
  await loadPersonal(true);
  expect([reminder().open, element('#calendarReminderTitle').textContent]).toEqual([true, '2项证件到期提醒']);
  reminder().close();

  // Once both are ticked off nothing is due: the summary hides and the dialog has no reason to
  // open.
  calendar.completedKeys = new Set(['credential:1:2027-01-08', 'credential:2:2027-01-08']);
  refreshCredentialReminders(true);
  expect([reminder().open, element('#calendarDueSummary').hidden]).toEqual([false, true]);
});
