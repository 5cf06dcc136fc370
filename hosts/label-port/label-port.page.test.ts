import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { PrinterState } from '../../client/core/host/bridges';
import type { LabelPrintJob } from '../../contract/label-print';
import type { PrinterFaults } from '../label-printers/faults';
import { labelCounts } from '../label-printers/printed-labels';
import { writeBesidePhone } from '../records';
import { openLabelPort } from './open';
import { beltProfile, Store, whiteLabel } from './store-under-test';

let store: Store;
let page = new AbortController();
let call: <Answer>(action: string, parameters?: object) => Promise<Answer>;

/** As after a reload: the app begins with nothing but what it has stored. */
function openPage(): void {
  // The old page ends first, so that two pages don't work on the same records at once.
  page.abort();
  page = new AbortController();
  const port = openLabelPort(undefined, page.signal);
  const answers = new Map<string, (reply: { ok: boolean; data: unknown; error: string }) => void>();
  port.onmessage = ({ data }) => {
    const reply = JSON.parse(String(data));
    answers.get(reply.id)?.(reply);
  };
  call = (action, parameters = {}) =>
    new Promise((resolve, reject) => {
      // Entries stay in the map after their reply, so its size gives a fresh id each time: call-0,
      // call-1 and so on. Replies are matched by id and may arrive in another order than the
      // calls.
      const id = `call-${answers.size}`;
      answers.set(id, ({ ok, data, error }) => (ok ? resolve(data as never) : reject(new Error(error))));
      port.postMessage(JSON.stringify({ id, action, resource_id: 'db-1', ...parameters }));
    });
}

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
  // Set between the clearing and the opening, so that the new page finds the belt printer chosen
  // and held.
  writeBesidePhone('label-printer', 'belt');
  sessionStorage.setItem('stand-in:held-label-printer', 'belt');
  store = new Store();
  openPage();
});

afterEach(() => {
  // Before the mocks go, so that the page's work has been ended when window.fetch is the real one
  // again.
  page.abort();
  vi.restoreAllMocks();
});

/**
 * Replaces the whole set of faults, so an empty object makes the printer well again.
 */
const beltHas = (faults: PrinterFaults): void => writeBesidePhone('printer-faults', { belt: faults });
const fillPhone = (): void => writeBesidePhone('full', true);
/** How many labels lie in front of the printers for a job or a save. */
const countFor = (source: string): number =>
  Object.values(labelCounts()[source] ?? {}).reduce((sum, count) => sum + count, 0);

const job = { job_id: 'job-1' };
const print = (): Promise<LabelPrintJob> => call('print', job);
const label = {
  ...{ save_request_id: 'save-1', profile_id: beltProfile.id, barcode: '779', gid: 7 },
  ...{ printed_at: '2026-09-07T12:00:00Z', paper: { width_mm: 40, height_mm: 30 }, ...whiteLabel },
};
/**
 * The save id is the same in each call, so a second call is a repeat and not a second label.
 */
const printNow = () => call('label_print_immediate', { label });

test('a job comes out once, however often the page asks, and the server hears of it', async () => {
  // Both calls share one run. After the reload below that run is gone from memory, and the stored
  // record has to answer instead.
  const [first, second] = await Promise.all([print(), print()]);
  expect(first).toEqual(second);
  expect(first).toMatchObject({ status: 'SUBMITTED_TO_OS', problem: '', result_sync_pending: false });
  openPage();
  await call('print_editor_job', job);
  expect(await print()).toMatchObject({ status: 'SUBMITTED_TO_OS' });
  // Three products with two copies each.
  expect(countFor('job-1')).toBe(6);
  expect(store.heard).toEqual(['take', 'SUBMITTED_TO_OS']);
});

test('a lost answer is asked for again, and the labels come out once', async () => {
  // Reading the job has no body and doesn't use this up, so it is the answer to the take that is
  // lost. The second take carries the same take id and gets the labels again.
  store.lostAnswers = 1;
  await print();
  expect(countFor('job-1')).toBe(6);
  expect(store.heard).toEqual(['take', 'take', 'SUBMITTED_TO_OS']);
});

describe('labels that can’t come out', () => {
  test.each<[string, () => void]>([
    ['连不上打印机', () => beltHas({ isOff: true })],
    ['打印机缺纸，没有打印。', () => beltHas({ labelsLeft: 0 })],
    ['打印机的盖子没有盖好，没有打印。', () => beltHas({ isCoverOpen: true })],
    ['手机存储空间不足', fillPhone],
    ['连接请求失败', () => (store.isLineDown = true)],
  ])('stay with the server, and can be sent later: %s', async (reason, fail) => {
    fail();
    await expect(print()).rejects.toThrow(reason);
    // Not even a take. The printer faults stop the job when the printer is made ready, the full
    // phone when the record is written, and the dead line when the job is read.
    expect(store.heard).toEqual([]);
    writeBesidePhone('printer-faults', {});
    localStorage.removeItem('stand-in:full');
    store.isLineDown = false;
    expect(await print()).toMatchObject({ status: 'SUBMITTED_TO_OS' });
    expect(countFor('job-1')).toBe(6);
  });

  // The last two numbers are the labels that came out and the products of which nothing was sent.
  // With two copies each, 3 labels are both of a and one of b, so c alone is unsent; 1 label
  // leaves b and c. With 6 all are out and just the empty roll is mentioned.
  test.each<[PrinterFaults, LabelPrintJob['status'], string, number, number]>([
    [{ labelsLeft: 3 }, 'DELIVERY_UNCERTAIN', '打印机缺纸，可能没有全部打印。请核对纸张，缺少的可以补打。', 3, 1],
    [{ diesHalfway: true }, 'DELIVERY_UNCERTAIN', '打印机断开了，可能没有全部打印。请核对纸张，缺少的可以补打。', 1, 2],
    [{ labelsLeft: 6 }, 'SUBMITTED_TO_OS', '打印机缺纸，请核对纸张。', 6, 0],
  ])('a printer with %o: %s', async (faults, status, problem, papers, unsent) => {
    beltHas(faults);
    const printed = await print();
    expect(printed).toMatchObject({ status, problem });
    const items = printed.items.map((item) => item.status);
    expect(items).toEqual([
      ...Array<string>(3 - unsent).fill(status),
      ...Array<string>(unsent).fill('FAILED_BEFORE_SUBMIT'),
    ]);
    beltHas({});
    // The printer is well again, yet the missing labels must not follow: the record already has an
    // outcome.
    await print();
    expect(countFor('job-1')).toBe(papers);
    expect(store.heard).toEqual(['take', status]);
  });

  test('the editor’s, which waits for no question, is given up before the first byte', async () => {
    beltHas({ labelsLeft: 0 });
    const reply = { status: 'FAILED_BEFORE_SUBMIT', problem: '打印机缺纸，没有打印。' };
    expect(await call('print_editor_job', job)).toEqual(reply);
    beltHas({});
    // This path takes the job before it looks at the printer, so the failure is recorded as the
    // job's outcome, and the same reply comes back although there is paper now.
    expect(await call('print_editor_job', job)).toEqual(reply);
    expect(countFor('job-1')).toBe(0);
  });
});

test('a page that was closed in the middle leaves a job that nobody is sure of', async () => {
  beltHas({ isSilent: true });
  // The page is closed before this is answered, so nobody waits for it and a rejection is
  // swallowed.
  print().catch(() => {});
  await expect.poll(() => countFor('job-1')).toBe(2);
  openPage();
  beltHas({});
  // No call asks for this: the new page finds the record marked as interrupted and tells it by
  // itself.
  await expect.poll(() => store.heard).toEqual(['take', 'DELIVERY_UNCERTAIN']);
  expect(await print()).toMatchObject({ status: 'DELIVERY_UNCERTAIN' });
  expect(countFor('job-1')).toBe(2);
});

test('without a line the phone keeps what came out and what was confirmed, and tells it in this order', async () => {
  const confirm = (confirmed_copies: number) =>
    call('confirm', { ...job, item_id: 'item-a', confirmed_copies, confirmation_id: `confirm-${confirmed_copies}` });
  // The take is still answered; from then on each request fails, so the result and the
  // confirmations stay on the phone.
  store.breaksOnceTaken = true;
  expect(await call('print_editor_job', job)).toEqual({ status: 'SUBMITTED_TO_OS', problem: '' });
  expect(await confirm(1)).toEqual({ confirmation_sync_pending: true, all_confirmed: false });
  await confirm(2);
  // The counts are totals and not additions: after 2 of 2, a 1 would take a label back.
  await expect(confirm(1)).rejects.toThrow('累计已出纸张数不能减少或超过本任务张数');
  openPage();
  expect(await call('print_status', job)).toMatchObject({
    ...{ status: 'SUBMITTED_TO_OS', result_sync_pending: true, confirmation_sync_pending: true },
    items: [{ status: 'CONFIRMED_PRINTED', confirmed_copies: 2 }, {}, {}],
  });

  store.isLineDown = false;
  // Stands for the browser's own event and sets off the telling. The result has to go first, as
  // the server confirms nothing that it doesn't know to be printed.
  window.dispatchEvent(new Event('online'));
  await expect.poll(() => store.heard).toEqual(['take', 'SUBMITTED_TO_OS', 'confirm 1', 'confirm 2']);
  expect(await call('print_status', job)).toMatchObject({ confirmation_sync_pending: false });
});

test('a save has one label, and the server hears what became of both', async () => {
  await call('label_prepare_immediate', { barcode: '779' });
  const replies = await Promise.all([printNow(), printNow()]);
  expect(replies).toEqual(Array(2).fill({ status: 'SUBMITTED_TO_OS', problem: '' }));
  store.isLineDown = true;
  const mark = (save_state: string, saved_version: string | null) =>
    call('label_mark_immediate_save', { save_request_id: 'save-1', save_state, saved_version });
  await mark('confirmed', 'v2');
  // A failure that comes after the confirmation doesn't replace it: the server hears of v2 below
  // and of no failure.
  await mark('failed', null);
  store.isLineDown = false;
  openPage();
  expect(await printNow()).toEqual(replies[0]);
  expect(countFor('save-1')).toBe(1);
  await expect.poll(() => store.heard).toEqual(['SUBMITTED_TO_OS saving', 'SUBMITTED_TO_OS confirmed v2']);
});

test('a full phone prints no label that it can’t remember', async () => {
  // Prepared while there is still room, so that it is the printing that meets the full phone.
  await call('label_prepare_immediate', { barcode: '779' });
  fillPhone();
  await expect(printNow()).rejects.toThrow('手机存储空间不足');
  expect(countFor('save-1')).toBe(0);
});

describe('the line to the printer', () => {
  const status = (): Promise<PrinterState> => call('status');

  test('stays over a reload, is missed when the printer is off, and comes back with it', async () => {
    expect(await status()).toMatchObject({ phase: 'connected', bluetooth_address: 'DC:0D:30:52:A1:4F' });
    beltHas({ isOff: true });
    await expect.poll(status).toMatchObject({ phase: 'failed', bluetooth_address: '', immediate_ready: false });
    beltHas({});
    await expect.poll(status).toMatchObject({ phase: 'connected', connected_id: 'belt' });
    // Unlike a printer that was switched off, one that was let go on purpose isn't connected
    // again, not even by a reload.
    await call('disconnect');
    openPage();
    expect(await status()).toMatchObject({ phase: 'idle', connected_id: '' });
  });

  test('a search finds what is switched on, and keeps what the phone knows from before', async () => {
    // The belt printer is listed because it is bonded, though the search can't discover it; hm is
    // the other way round.
    beltHas({ isOff: true });
    expect(await call('scan', { mode: 'ble' })).toMatchObject({ phase: 'scanning', devices: [] });
    await expect.poll(status).toMatchObject({
      devices: [
        { id: 'belt', bonded: true, discovered: false },
        { id: 'hm', bonded: false, discovered: true },
      ],
    });
  });

  test('whoever leaves the page ends a connection that isn’t made, but not a label that waits for it', async () => {
    expect(await call('connect', { device_id: 'hm' })).toMatchObject({ phase: 'connecting' });
    await call('label_leave');
    expect(await status()).toMatchObject({ phase: 'idle' });
    const printing = print();
    // Leaving has to fall into the time of connecting, or the test would show nothing about a
    // label that waits.
    await expect.poll(status).toMatchObject({ phase: 'connecting' });
    await call('label_leave');
    expect(await printing).toMatchObject({ status: 'SUBMITTED_TO_OS' });
  });
});
