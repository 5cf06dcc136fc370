/*
 * Drives the calendar from outside, through the requests of one test shop that all tests share,
 * with the date held still. Before each test the clock returns to noon and the visitor's items are
 * deleted. The other account's calendar is not cleared, so tests must leave nothing in it. The
 * owner's holds the demonstration and is only read.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import {
  type CalendarCompletion,
  type CalendarCredential,
  type CalendarCredentialInput,
  type CalendarTask,
  type CalendarTaskInput,
  calendarPaths,
} from '../../contract/calendar';
import { modulePaths, staffPaths } from '../../contract/staff-page';
import type { Id } from '../../contract/values';
import { startTestShop, type TestShop, type Visitor } from '../shop-under-test';
import { signedInPhone } from '../staff/phone-under-test';

const { tasks, credentials, completions } = calendarPaths;
/**
 * With its offset, so that it is the same instant in whatever zone the tests run.
 */
const noon = '2026-03-20T12:00:00-03:00';

let shop: TestShop;
/** Nothing is in their calendars yet. */
let visitor: Visitor;
let other: Visitor;
beforeAll(async () => {
  // Only Date is replaced; real timers go on, so nothing that waits for one hangs. The clock is
  // set before the shop starts, so that what is written at the start is dated by it too.
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.setSystemTime(noon);
  shop = await startTestShop({ demoProducts: 5 });
  [visitor, other] = await Promise.all([shop.signedIn('LINMEI'), shop.signedIn('NUEVA')]);
});
beforeEach(async () => {
  // The test before may have left the clock at another time.
  vi.setSystemTime(noon);
  for (const path of [tasks, credentials])
    for (const { id } of await list(path)) await visitor.send('DELETE', `${path}/${id}`);
});
afterAll(async () => {
  await shop.close();
  vi.useRealTimers();
});

/**
 * The default for `who` is read at each call, so it finds the visitor that beforeAll has set by
 * then.
 */
const list = async <Item = { id: Id }>(path: string, who = visitor): Promise<Item[]> =>
  (await who.get<{ items: Item[] }>(path)).body.items;

const bill: CalendarTaskInput = { title: '交电费', recurrence_type: 'monthly', monthly_day: 8, notes: 'Medidor <3>' };
/**
 * At noon on 20 March exactly 7 days are left, as many as remind_days, so the reminder is already
 * due.
 */
const permit: CalendarCredentialInput = {
  ...{ name: '营业执照', issued_date: '2025-03-20', expiry_date: '2026-03-27', issued_time: '', expiry_time: '' },
  ...{ remind_days: 7, notes: 'Municipalidad' },
};
/**
 * Does not look at the status: a refusal shows only in what the test expects of the body.
 */
const add = async <Item extends { id: Id }>(path: string, item: object): Promise<Item> =>
  (await visitor.post<Item>(path, item)).body;

test('a calendar has an end, for what is new, until something is deleted', async () => {
  // As many as mostItems allows for one kind. The titles differ, or they would be taken for
  // repeats of one another.
  const many = Array.from({ length: 500 }, (_, index) => ({ ...bill, title: `${index}` }));
  const [first] = await Promise.all(many.map((task) => add<CalendarTask>(tasks, task)));
  expect(await visitor.post(tasks, bill)).toMatchObject({ status: 409, body: { code: 'LIST_FULL' } });
  // The clock stands still, so this is a repeat of the first task: it gets that task back instead
  // of being refused for want of room.
  expect(await visitor.post(tasks, many[0])).toMatchObject({ status: 201, body: first });
  await visitor.send('DELETE', `${tasks}/${first?.id}`);
  expect((await visitor.post(tasks, bill)).status).toBe(201);
});

test('what is sent again after a lost answer is there once, and a minute later it is something new', async () => {
  for (const [path, item] of [
    [tasks, bill],
    [credentials, permit],
  ] as const) {
    // Sent together, so that the two requests compete for the same insert.
    const answers = await Promise.all([add(path, item), add(path, item)]);
    expect(answers[0]).toEqual(answers[1]);
    expect(answers[0]).toMatchObject(item);
    expect(await list(path)).toEqual([answers[0]]);
    // Exactly 60 seconds later the first no longer counts, as add() looks for created_at above now
    // - 60 000.
    vi.setSystemTime('2026-03-20T12:01:00-03:00');
    await add(path, item);
    expect(await list(path)).toHaveLength(2);
    // Otherwise the second round would begin at 12:01, and its third request would pass for a
    // repeat.
    vi.setSystemTime(noon);
  }
});

// The permit that expires on 2025-03-19 is the edge of its rule: without times it ends at 00:00 on
// the 20th, the very instant at which it begins.
test.each<[string, string, object, string]>([
  ['a task without a name', tasks, { ...bill, title: ' ' }, 'title'],
  ['a task on the 32nd', tasks, { ...bill, monthly_day: 32 }, 'monthly_day'],
  [
    'a task on a day that doesn’t exist',
    tasks,
    { ...bill, recurrence_type: 'once', task_date: '2026-02-30' },
    'task_date',
  ],
  ['a permit that ends before it begins', credentials, { ...permit, expiry_date: '2025-03-19' }, 'expiry_date'],
  ['a permit that ends at 25 o’clock', credentials, { ...permit, expiry_time: '25:00' }, 'expiry_time'],
])('refuses %s, and names the field', async (_title, path, item, field) => {
  expect(await visitor.post(path, item)).toMatchObject({ status: 400, body: { field } });
  // A refused request has stored nothing.
  expect(await list(path)).toEqual([]);
});

test('a task that gets another recurrence keeps no day of the one before', async () => {
  const { id } = await add<CalendarTask>(tasks, bill);
  const weekly = { title: '交电费', recurrence_type: 'weekly', weekday: 7, notes: '' };
  // Sends the old monthly_day along on purpose, to see that it is dropped.
  expect((await visitor.send('PUT', `${tasks}/${id}`, { ...weekly, monthly_day: 8 })).status).toBe(204);
  const [task] = await list<CalendarTask>(tasks);
  expect(task).toMatchObject(weekly);
  expect(task).not.toHaveProperty('monthly_day');
});

test('a bill that moves to another day is open from this month on, and stays done in those before', async () => {
  const { id, start_date } = await add<CalendarTask>(tasks, bill);
  expect(start_date).toBe('2026-03-20');
  // Each change starts from the bill as it was, so the second call also puts the old title back.
  const changeTo = async (change: Partial<CalendarTaskInput>) => {
    await visitor.send('PUT', `${tasks}/${id}`, { ...bill, ...change });
    return (await list<CalendarTask>(tasks))[0]?.start_date;
  };
  vi.setSystemTime('2026-07-10T12:00:00-03:00');
  // Another title leaves the start where it was, months after the task was made.
  expect(await changeTo({ title: '交电费和水费' })).toBe('2026-03-20');
  // Another day moves the start to the first of the current month, not to today.
  expect(await changeTo({ monthly_day: 9 })).toBe('2026-07-01');
});

test('a day is ticked off once, opened again, and forgotten with its task', async () => {
  const { id } = await add<CalendarTask>(tasks, bill);
  const day: CalendarCompletion = { item_kind: 'task', item_id: id, occurrence_date: '2026-03-08' };
  const mark = async (completed: boolean) => {
    expect((await visitor.post(completions, { ...day, completed })).status).toBe(204);
    return [await list(completions), (await list<CalendarTask>(tasks))[0]?.reopened_dates];
  };
  // Pressing twice must give the same as pressing once. The pair holds the days done and the days
  // opened again.
  for (let press = 0; press < 2; press += 1) expect(await mark(true)).toEqual([[day], []]);
  // The day leaves the completions but stays known as reopened.
  for (let press = 0; press < 2; press += 1) expect(await mark(false)).toEqual([[], ['2026-03-08']]);
  // Ticked off once more, so that the empty list at the end comes from the deletion.
  await mark(true);
  await visitor.send('DELETE', `${tasks}/${id}`);
  expect(await list(completions)).toEqual([]);
});

// The reminder begins with the store's midnight at 7 days left, and the permit holds through the
// last second of its last day.
test.each([
  ['2026-03-19T23:59:59-03:00', 8, false, false],
  ['2026-03-20T00:00:00-03:00', 7, true, false],
  ['2026-03-27T23:59:59-03:00', 0, true, false],
  ['2026-03-28T00:00:00-03:00', -1, true, true],
])('at %s a permit has %i days left', async (now, remaining_days, reminder_due, is_expired) => {
  // Made at noon before the clock moves: only the time of reading counts, even where it lies
  // before the creation.
  await add(credentials, permit);
  vi.setSystemTime(now);
  const [found] = await list<CalendarCredential>(credentials);
  expect(found).toMatchObject({ remaining_days, reminder_due, is_expired, calendar_date: '2026-03-27' });
  // The permit has no time of expiry, so no minutes are given.
  expect(found).not.toHaveProperty('remaining_minutes');
});

// The permit runs for 36 hours, or 2160 minutes, so 18 hours leave 1080 and make 50 %. Thirty
// seconds before the end, progress rounds up to 100 and the minutes are cut to 0, yet it still
// holds. After the end progress stays at 100 while the minutes go below zero.
test.each([
  ['2026-03-20T00:00:00-03:00', 0, 2160, false],
  ['2026-03-20T18:00:00-03:00', 50, 1080, false],
  ['2026-03-21T11:59:30-03:00', 100, 0, false],
  ['2026-03-21T12:30:00-03:00', 100, -30, true],
])('at %s %i %% of a permit with times have run', async (now, progress_percent, remaining_minutes, is_expired) => {
  const times = { issued_date: '2026-03-20', issued_time: '00:00', expiry_date: '2026-03-21', expiry_time: '12:00' };
  await add(credentials, { ...permit, ...times });
  vi.setSystemTime(now);
  expect(await list(credentials)).toMatchObject([{ progress_percent, remaining_minutes, is_expired }]);
});

test('permits are found by name and notes, the first to run out before the others', async () => {
  // Added from the last to expire to the first, so the expected order can only come from sorting.
  for (const [name, expiry_date] of [
    ['健康证', '2027-01-01'],
    ['Habilitación', '2026-12-01'],
    ['营业执照', '2026-11-01'],
  ])
    await add(credentials, { ...permit, name, expiry_date });
  const search = async (query: string) =>
    (await list<CalendarCredential>(`${credentials}?q=${encodeURIComponent(query)}`)).map(({ name }) => name);
  expect(await search('')).toEqual(['营业执照', 'Habilitación', '健康证']);
  // One word is in the name and the other in the notes, and neither capitals nor accents matter.
  // All three share the notes, so the name decides.
  expect(await search('habilitacion municip')).toEqual(['Habilitación']);
  // A percent sign is no wildcard: words are looked for with includes().
  expect(await search('100%')).toEqual([]);
});

test('nobody finds, changes, ticks off or deletes what belongs to another account', async () => {
  const { id } = await add<CalendarTask>(tasks, bill);
  const { id: permitId } = await add<CalendarCredential>(credentials, permit);
  expect([await list(tasks, other), await list(credentials, other)]).toEqual([[], []]);
  const mark = { item_kind: 'task', item_id: id, occurrence_date: '2026-04-08', completed: true };
  // The last attempt is the visitor's own permit under the path for tasks: the kind has to fit as
  // well as the account.
  const attempts = [
    other.send('PUT', `${tasks}/${id}`, bill),
    other.send('DELETE', `${tasks}/${id}`),
    other.post(completions, mark),
    other.send('PUT', `${credentials}/${permitId}`, permit),
    other.send('DELETE', `${credentials}/${permitId}`),
    visitor.send('DELETE', `${tasks}/${permitId}`),
  ];
  // 404 and not 403, so that the answer does not tell whether such an item exists.
  expect((await Promise.all(attempts)).map(({ status }) => status)).toEqual(attempts.map(() => 404));
  expect([await list(tasks), await list(credentials), await list(completions)]).toMatchObject([
    [{ id }],
    [{ id: permitId }],
    [],
  ]);
});

test('the demonstration has a permit that soon runs out, and one that has', async () => {
  const owner = await shop.signedIn();
  const states = (await list<CalendarCredential>(credentials, owner)).map(({ reminder_due, is_expired }) => [
    reminder_due,
    is_expired,
  ]);
  // By expiry: 9 days ago, then in 6, 50 and 425 days. What has expired still counts as due.
  expect(states).toEqual([
    [true, true],
    [true, false],
    [false, false],
    [false, false],
  ]);
  expect(await list(tasks, owner)).toHaveLength(5);
});

test('staff to whom the calendar is open read what the owner has to do, without his notes', async () => {
  const manager = await signedInPhone(shop, '9001000001');
  const read = { method: 'GET', path: modulePaths.calendar, query: {}, body: null };
  const { status, body } = await manager.ask<{ items: CalendarTask[] }>(staffPaths.app, read);
  expect([status, body.items.length]).toEqual([200, 5]);
  // Joined, the notes of all tasks must give no text at all.
  expect(body.items.map(({ notes }) => notes).join('')).toBe('');
  const butcher = await signedInPhone(shop, '6001000001');
  // This member of the staff is refused the same request altogether.
  expect((await butcher.ask(staffPaths.app, read)).status).toBe(403);
  // Being allowed to read the tasks does not open the credentials.
  expect((await manager.ask(staffPaths.app, { ...read, path: credentials })).status).toBe(403);
});
