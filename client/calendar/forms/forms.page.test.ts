/*
 * Runs the task and credential forms in a browser against a scripted server, and checks both what
 * the page shows and which writes were sent. The markup is put in and bound once for all tests, so
 * the tests share the form, the calendar state and any reading still under way; the steps before
 * and after each test exist to part them. Most tests queue the server's answers first, then fill
 * and submit the form, and poll, since saving and the reading after it go on in the background.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type CalendarCredential, type CalendarTask, calendarPaths } from '../../../contract/calendar';
import { json, offline, refusal, ScriptedServer, signIn } from '../../core/requests-under-test';
import { provide, services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { calendar } from '../page-state';
import { loadPersonal, personalReady } from '../personal/loading';
import { openCalendarManager } from './managers';
import panel from './panel.html?raw';
import { bindCalendarForms } from './setup';

const rent: CalendarTask = {
  id: 'rent',
  title: '房租',
  recurrence_type: 'monthly',
  monthly_day: 5,
  notes: '',
  start_date: '2027-01-01',
  created_at: '',
  reopened_dates: [],
};
const permit: CalendarCredential = {
  id: 'permit',
  name: '营业执照',
  issued_date: '2026-03-10',
  expiry_date: '2028-03-10',
  issued_time: '',
  expiry_time: '',
  remind_days: 30,
  notes: '带合同',
  remaining_days: 400,
  is_expired: false,
  progress_percent: 40,
  reminder_due: false,
  calendar_date: '2028-03-10',
};

let server: ScriptedServer;

// The key stands outside the panel because folding the form away gives the focus back to it. The
// signal is never aborted, so the listeners last through all tests.
document.body.innerHTML = `<button id="openCalendarTasks">待办事项</button>${panel}`;
bindCalendarForms(new AbortController().signal);

beforeEach(() => {
  // A new server for each test, so that neither queued answers nor recorded requests carry over.
  server = new ScriptedServer();
  vi.stubGlobal('fetch', server.fetch);
  signIn('first');
  provide({
    notice: vi.fn(),
    openSignInPage: vi.fn(),
    showVarnoConfirm: vi.fn(async () => true),
    showVarnoHelp: vi.fn(async () => true),
  });
  Object.assign(calendar, { tasks: [], credentials: [], personalLoaded: true, year: null });
  openCalendarManager('task');
  nothingStored();
});

// What a test has saved is read again behind it: a later reading that has ended keeps that out of the next test.
afterEach(() => {
  nothingStored();
  return loadPersonal();
});

/** What the path lists from now on, after the other answers. */
const stored = (path: string, ...items: object[]): void =>
  server.answer(path, ...Array.from({ length: 9 }, () => json({ items })));
const nothingStored = (): void => {
  for (const path of [calendarPaths.tasks, calendarPaths.credentials, calendarPaths.completions]) stored(path);
};

const field = (id: string): HTMLInputElement => element(`#calendar${id}`);
const save = (kind: 'Task' | 'Credential'): void => element<HTMLFormElement>(`#calendar${kind}Form`).requestSubmit();
const status = (kind: 'Task' | 'Credential'): string => element(`#calendar${kind}Status`).textContent;
/**
 * Writes only, as method, rest of the path and parsed body: a changed task gives ['PUT', '/rent',
 * {…}]. Readings are left out, so a refresh doesn't disturb the comparison.
 */
const sent = (path: string): unknown[] =>
  server.sent
    .filter(({ address, method }) => address.startsWith(path) && method !== 'GET')
    .map(({ address, method, body }) => [method, address.slice(path.length), body && JSON.parse(body)]);

/**
 * The tests type only the title; the monthly type and day 8 are what the form holds by itself.
 */
const taskBody = { title: '电费', notes: '', recurrence_type: 'monthly', monthly_day: 8 } as const;

test('pressed twice, a task is stored once, and the form is free for the next', async () => {
  // The first answer is for the saving, the second for the reading after it, which is why the list
  // then shows another task than the one typed. The blanks around the title must be gone from what
  // is sent.
  server.answer(calendarPaths.tasks, json({ ...rent, id: 'new' }, 201), json({ items: [rent] }));
  field('TaskText').value = ' 电费 ';
  save('Task');
  save('Task');
  await expect.poll(() => status('Task')).toBe('已保存“电费”。');
  expect(sent(calendarPaths.tasks)).toEqual([['POST', '', taskBody]]);
  expect(field('TaskText').value).toBe('');
  await expect.poll(() => element('#calendarTaskList').textContent).toContain('房租');
});

test('what is stored counts as saved when the calendar can’t be read again', async () => {
  // The saving succeeds and only the reading after it fails, so the form reports success and
  // empties itself while the failure goes into a notice.
  server.answer(calendarPaths.tasks, json({ ...rent, id: 'new' }, 201), refusal(503, '', '服务器正忙'));
  field('TaskText').value = '电费';
  save('Task');
  await expect
    .poll(() => vi.mocked(services.notice).mock.calls)
    .toEqual([[expect.stringContaining('服务器正忙'), true]]);
  expect([status('Task'), field('TaskText').value]).toEqual(['已保存“电费”。', '']);
  stored(calendarPaths.tasks, rent);
  // The failed reading has marked the personal data as not loaded, so this asks again and the list
  // catches up.
  await personalReady();
  expect(element('#calendarTaskList').textContent).toContain('房租');
});

test('refused, a task keeps what was typed', async () => {
  server.answer(calendarPaths.tasks, refusal(422, '', '请填写日期。'));
  field('TaskText').value = '电费';
  save('Task');
  await expect.poll(() => status('Task')).toBe('请填写日期。');
  // The form must also be free again, or the typed text couldn't be corrected.
  expect([field('TaskText').value, element('#calendarTaskForm').inert]).toEqual(['电费', false]);
});

test.each([
  [
    'had arrived: it is changed',
    [{ ...rent, ...taskBody, id: 'lost' }],
    ['PUT', '/lost', { ...taskBody, monthly_day: 9 }],
  ],
  ['had not: it is sent', [], ['POST', '', { ...taskBody, monthly_day: 9 }]],
])('after a lost answer the next press looks first whether the task %s', async (_title, found, second) => {
  // A task with the same content was there before the press. It must not be taken for the lost
  // one: in the second case the list holds only this task, and the form has to send again.
  calendar.tasks = [{ ...rent, ...taskBody, history_completion_supported: true }];
  server.answer(
    calendarPaths.tasks,
    offline(),
    json({ items: [{ ...rent, ...taskBody }, ...found] }),
    json(rent, 201),
    json({ items: [] }),
  );
  server.answer(`${calendarPaths.tasks}/lost`, new Response(null, { status: 204 }));
  field('TaskText').value = '电费';
  save('Task');
  await expect.poll(() => status('Task')).toContain('不知道是否已保存');
  // Changed between the presses. The task found has day 8, as first sent, so it has to be
  // recognised by what was sent and not by what the form says now; the second request then carries
  // 9.
  field('TaskMonthlyDay').value = '9';
  save('Task');
  await expect.poll(() => status('Task')).toBe('已保存“电费”。');
  expect(sent(calendarPaths.tasks)).toEqual([['POST', '', taskBody], second]);
});

test('a monthly task that becomes a weekly one says its weekday only', async () => {
  calendar.tasks = [{ ...rent, history_completion_supported: true }];
  openCalendarManager('task');
  await userEvent.click(element('[data-edit-calendar-task]'));
  expect([document.activeElement, field('TaskMonthlyDay').value]).toEqual([field('TaskText'), '5']);
  // The choice is made in the dialog, so this also shows that its change event reaches the form,
  // which swaps the day field for the weekday field.
  await userEvent.click(element('[data-calendar-choice-for="calendarTaskType"]'));
  await userEvent.click(element('[data-calendar-choice="weekly"]'));
  expect(['Weekly', 'Monthly'].map((name) => field(`Task${name}Field`).hidden)).toEqual([false, true]);
  save('Task');
  // The whole body is compared, so a monthly_day left over from the old type would fail here.
  const weekly = { title: '房租', notes: '', recurrence_type: 'weekly', weekday: 2 };
  await expect.poll(() => sent(calendarPaths.tasks)).toEqual([['PUT', '/rent', weekly]]);
});

/**
 * The credential has to be in the state before the manager opens, since the edit key pressed here
 * is drawn from it.
 */
async function editPermit(changes: Partial<CalendarCredential> = {}): Promise<void> {
  calendar.credentials = [{ ...permit, ...changes }];
  openCalendarManager('credential');
  await userEvent.click(element('[data-edit-calendar-credential]'));
}

test.each([
  ['without times has none after editing either', { issued_time: '', expiry_time: '' }],
  ['with a time keeps it', { issued_time: '', expiry_time: '14:30' }],
])('a credential %s', async (_title, times) => {
  server.answer(`${calendarPaths.credentials}/permit`, json({ ...permit, ...times }));
  await editPermit(times);
  save('Credential');
  await expect.poll(() => status('Credential')).toBe('已保存“营业执照”。');
  const { name, issued_date, expiry_date, remind_days, notes } = permit;
  // Times that aren't set are sent as empty texts, not left out.
  const body = { name, issued_date, expiry_date, ...times, remind_days, notes };
  expect(sent(calendarPaths.credentials)).toEqual([['PUT', '/permit', body]]);
});

test('notes that the server hasn’t kept are told, and the next press changes the same credential', async () => {
  // The reply names an id but no notes, which counts as stored without them.
  server.answer(calendarPaths.credentials, json({ id: 'new' }), json({ items: [] }));
  openCalendarManager('credential');
  for (const [name, value] of Object.entries({
    Name: '驾照',
    Issued: '2027-01-02',
    Expiry: '2032-01-02',
    Notes: '预约',
  }))
    field(`Credential${name}`).value = value;
  save('Credential');
  await expect.poll(() => status('Credential')).toContain('备注没有保存');
  // With the id kept in the form, the next press changes this credential instead of adding a
  // second one.
  expect([field('CredentialId').value, field('CredentialNotes').value]).toEqual(['new', '预约']);
});

test('what is wrong in the folded part is shown there, and nothing is sent', async () => {
  // Without notes or times, editing leaves the folded part closed. A field in there can take the
  // focus only after the form has opened it.
  await editPermit({ notes: '' });
  const reminder = field('CredentialRemindDays');
  reminder.value = '4000';
  save('Credential');
  expect([status('Credential'), document.activeElement]).toEqual(['提前提醒请填 0 到 3650 天。', reminder]);
  expect(sent(calendarPaths.credentials)).toEqual([]);
});

test.each([
  [refusal(422, '', '请填写日期。'), '“电费”没有保存：请填写日期。'],
  [refusal(502), '没有收到答复，不知道“电费”是否已保存。请看一下列表里有没有。'],
])('somebody who opens another record while one is being saved keeps it, and reads "$1"', async (reply, text) => {
  // Replaced by the real function once the request is made; until then, calling it would do
  // nothing.
  let arrive = (_reply: Response): void => {};
  server.answer(calendarPaths.tasks, () => new Promise((resolve) => (arrive = resolve)), json({ items: [rent] }));
  calendar.tasks = [{ ...rent, history_completion_supported: true }];
  openCalendarManager('task');
  field('TaskText').value = '电费';
  save('Task');
  // The request must be under way before another record is opened, or there would be no answer to
  // hold back.
  await expect.poll(() => server.sent.length).toBe(1);
  await userEvent.click(element('[data-edit-calendar-task]'));
  arrive(reply);
  // The form now shows the rent, so the message has to name the task it is about. A 422 is a plain
  // refusal; after a 502 nobody can say whether the task was stored.
  await expect.poll(() => status('Task')).toBe(text);
  expect([field('TaskId').value, field('TaskText').value]).toEqual(['rent', '房租']);
});

test('what is deleted leaves the form too; that it was gone already is no failure', async () => {
  await editPermit();
  // Already gone is what the deletion wanted, so the 404 must not bring up the help dialog. The
  // confirmation is answered with yes by the stub.
  server.answer(`${calendarPaths.credentials}/permit`, refusal(404, '', '没有找到'));
  await userEvent.click(element('[data-delete-calendar-credential]'));
  await expect.poll(() => field('CredentialId').value).toBe('');
  expect(services.showVarnoHelp).not.toHaveBeenCalled();
  await expect.poll(() => element('#calendarCredentialList').textContent).toBe('');
});

test('what somebody else has deleted meanwhile can be stored anew', async () => {
  await editPermit();
  server.answer(`${calendarPaths.credentials}/permit`, refusal(404, '', '没有找到'));
  save('Credential');
  await expect.poll(() => status('Credential')).toContain('已在别处删除');
  // Waits for the reading that follows the 404, so that it doesn't take the answers queued next.
  await expect.poll(() => element('#calendarCredentialList').textContent).toBe('');
  server.answer(calendarPaths.credentials, json(permit), json({ items: [permit] }));
  save('Credential');
  await expect.poll(() => status('Credential')).toBe('已保存“营业执照”。');
  // The first press changes the old id; after the 404 the form has dropped it and the second press
  // creates a new record from the same text.
  expect(sent(calendarPaths.credentials)).toEqual([
    ['PUT', '/permit', expect.anything()],
    ['POST', '', expect.anything()],
  ]);
});

test('only the last search is shown, and blanks ask for nothing', async () => {
  let answerFirst = (_reply: Response): void => {};
  // The first search is held open while the second is answered. Its late, empty result must not
  // replace the newer one with "未找到".
  server.answer(
    calendarPaths.credentials,
    () => new Promise((resolve) => (answerFirst = resolve)),
    json({ items: [permit] }),
  );
  const search = (query: string): void => {
    field('CredentialQuery').value = query;
    element<HTMLFormElement>('#calendarCredentialSearch').requestSubmit();
  };
  const result = element('#calendarCredentialSearchResult');
  search('驾照');
  search('营业 执照');
  await expect.poll(() => result.textContent).toContain('营业执照');
  answerFirst(json({ items: [] }));
  await expect.poll(() => result.textContent).not.toContain('未找到');
  // The blank inside the query is kept and encoded.
  expect(server.sent.at(-1)?.address).toBe(`${calendarPaths.credentials}?q=${encodeURIComponent('营业 执照')}`);
  search('  ');
  await expect.poll(() => result.hidden).toBe(true);
  // Still two: a query of blanks hides the result without a request.
  expect(server.sent).toHaveLength(2);
});

test('who folds the form away by keyboard goes on from the key that opened it', async () => {
  element('#closeCalendarTasksBottom').focus();
  await userEvent.keyboard('{Enter}');
  expect(document.activeElement).toBe(element('#openCalendarTasks'));
});
