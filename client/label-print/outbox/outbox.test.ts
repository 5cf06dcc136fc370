/*
 * Runs the outbox against a store in memory and follows a label from its registration to done or
 * attention. The rows belong to the test, not to an outbox, so several calls of open act like
 * several pages that share one store. The context object plays the signed-in user and the network,
 * and the print mock plays the printer. Together the cases hold the main rule: a label is claimed
 * before it is printed, and after that no save prints it again.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { StagedPrint, StagedPrintRow } from '../services';
import { createOutbox, type OutboxOptions, type RowStore } from './outbox';

const entry: StagedPrint = {
  ...{ id: 'save-1', identity: 'ana', barcode: '7790001', gid: 42 },
  ...{ savedProductVersion: 'v1', target: 'bluetooth' },
};
/**
 * Another id gives another row; with the same id, the other gid would be refused as a conflict.
 */
const second = { ...entry, id: 'save-2', barcode: '7790002', gid: 43 };

let rows: Map<string, StagedPrintRow>;
let context: { identity: string; online: boolean };
const print = vi.fn<OutboxOptions['print']>();
const onError = vi.fn();

/**
 * Rows are cloned when they are read and when they are stored, so changing a row in hand doesn't
 * change the store.
 */
const store: RowStore = {
  list: async () => structuredClone([...rows.values()]),
  // Nothing is awaited between reading and writing, so two transactions can't mix. If update
  // throws, the promise rejects before the row is touched; if it returns null, the row is deleted.
  async transaction(key, update) {
    const row = update(structuredClone(rows.get(key) ?? null));
    if (row) rows.set(key, structuredClone(row));
    else rows.delete(key);
    return row;
  },
};
/** As each page has one. */
const open = (options: Partial<OutboxOptions> = {}) =>
  createOutbox({ store, context: () => context, print, onError, ...options });
const states = () => [...rows.values()].map(({ state }) => state);

// The reset also takes away what a case made the mock do, so print succeeds at once unless a case
// says otherwise.
beforeEach(() => {
  rows = new Map();
  context = { identity: 'ana', online: true };
  vi.resetAllMocks();
});

const goOffline = () => Object.assign(context, { online: false });
const signInAsOther = () => Object.assign(context, { identity: 'beto' });
/**
 * Stands for a print whose page ended before an answer came.
 */
const never = () => new Promise<never>(() => {});

// The columns after the name are what happens first, the state of the row, its error and the
// number of prints.
test.each<[string, () => unknown, string, string, number]>([
  ['comes out', () => {}, 'done', '', 1],
  ['waits while there is no network', goOffline, 'waiting', '', 0],
  ['waits while somebody else works on the phone', signInAsOther, 'waiting', '', 0],
  [
    'has to be looked after when its printer is off',
    () => print.mockRejectedValue(new Error('打印机没有连接')),
    'attention',
    '打印机没有连接',
    1,
  ],
  [
    'has to be looked after when nobody says what became of it',
    () => print.mockRejectedValue(new Error('')),
    'attention',
    '打印结果尚未确认',
    1,
  ],
])('a label %s', async (_, happen, state, error, prints) => {
  happen();
  const row = await open().complete(entry);
  expect([row?.state, row?.error ?? '', print.mock.calls.length]).toEqual([state, error, prints]);
  // Once it was at the printer, no save brings it there again.
  Object.assign(context, { identity: 'ana', online: true });
  // The printer works again now. A row that waited is printed for the first time, from 0 to 1; one
  // that is done or needs attention isn't taken up again and stays at 1.
  print.mockResolvedValue(null);
  await open().complete(entry);
  expect(print).toHaveBeenCalledTimes(1);
});

test('a page that ends while it prints leaves a label that only a person clears', async () => {
  print.mockImplementation(never);
  const before = open();
  void before.complete(entry);
  await vi.waitFor(() => expect(states()).toEqual(['sending']));
  const [row] = await before.list();
  if (!row) throw new Error('The label is gone.');
  // The page that is printing refuses, since its own label may still come out.
  await expect(before.acknowledge(row)).rejects.toThrow('价签正在打印中，请等打印完成');

  // A new page has its own empty set of running prints. It finds the row as sending but isn't the
  // one sending it, so a person may clear it here.
  const after = open();
  expect(await after.complete(entry)).toMatchObject({ state: 'sending' });
  expect(after.isSending(row)).toBe(false);
  signInAsOther();
  await expect(after.acknowledge(row)).rejects.toThrow('切换');
  context.identity = 'ana';
  expect(await after.acknowledge(row)).toMatchObject({ state: 'done', manually_checked: true });
  expect([await after.list(), print.mock.calls.length]).toEqual([[], 1]);
  await expect(after.acknowledge(row)).rejects.toThrow('已经变化');
});

test('two pages that know of the same save print one label', async () => {
  // Both register the same row, but only the first claim finds it waiting; the other gets the
  // stored row back without printing.
  await Promise.all([open().complete(entry), open().complete(entry)]);
  expect(print).toHaveBeenCalledTimes(1);
});

test('labels come out one after another, and one that fails keeps nobody back', async () => {
  let atOnce = 0;
  print.mockImplementation(async ({ id }) => {
    atOnce += 1;
    // Gives way for a moment, so that a second print running at the same time would raise the
    // count to 2.
    await Promise.resolve();
    expect(atOnce).toBe(1);
    atOnce -= 1;
    if (id === 'save-1') throw new Error('打印机缺纸');
  });
  const outbox = open();
  const both = Promise.all([outbox.complete(entry), outbox.complete(second)]);
  // True without any await before it, because the work is counted as soon as complete is called.
  expect(outbox.hasPendingOutput()).toBe(true);
  await both;
  expect([states(), outbox.hasPendingOutput()]).toEqual([['attention', 'done'], false]);
});

test('what nobody waits for is held back until the phone can print', async () => {
  let turnOn = () => {};
  const whenReady = vi.fn(() => new Promise<void>((on) => (turnOn = on)));
  // The answer comes back while the label still waits; the printing goes on behind it.
  expect(await open({ whenReady }).enqueue(entry)).toMatchObject({ state: 'waiting' });
  await vi.waitFor(() => expect(whenReady).toHaveBeenCalled());
  expect(states()).toEqual(['waiting']);
  turnOn();
  await vi.waitFor(() => expect(states()).toEqual(['done']));
  expect(onError).not.toHaveBeenCalled();
});

test('a save has one label, of one product', async () => {
  const outbox = open();
  // Neither target leaves a row here, so there is nothing to list or print later.
  for (const target of ['none', 'computer'] as const) expect(await outbox.register({ ...entry, target })).toBeNull();
  const row = await outbox.register(entry);
  // A newer version of the same save isn't a conflict: only barcode, gid and target are compared,
  // and the row stored first stays as it was.
  expect(await outbox.register({ ...entry, savedProductVersion: 'v2' })).toEqual(row);
  await expect(outbox.register({ ...entry, gid: 43 })).rejects.toThrow('另一件商品');
  const invalid = [
    { id: '' },
    { identity: '' },
    { barcode: 'A1' },
    { barcode: '1'.repeat(33) },
    { gid: 0 },
    { gid: 1.5 },
  ];
  // The entry is checked before the store is touched, so the single row from above is the only one
  // left at the end.
  for (const changes of invalid) await expect(outbox.register({ ...second, ...changes })).rejects.toThrow('不完整');
  expect(states()).toEqual(['waiting']);
});

test('only what was done long ago is forgotten', async () => {
  const old = { ...entry, updated_at: '2026-01-01T10:00:00Z' };
  // The keys have to be what the outbox builds from identity and id, because forget reads each row
  // again under that key before it deletes it.
  rows.set('["ana","save-1"]', { ...old, state: 'done' });
  rows.set('["ana","save-2"]', { ...old, id: 'save-2', state: 'attention' });
  rows.set('["ana","save-3"]', { ...old, id: 'save-3', state: 'done', updated_at: '2026-03-01T10:00:00Z' });
  // Only save-1 is both done and older than the limit. save-2 is as old but still needs a person,
  // and save-3 is done but newer.
  await open().forget(new Date('2026-02-01'));
  expect([...rows.values()].map(({ id }) => id)).toEqual(['save-2', 'save-3']);
});
