/*
 * Runs the page on its own markup against a pretended server and checks what is seen after
 * presses, changes of shop, slow answers and failures. `answer` replies from the variables below,
 * which the tests change, and notes each path in `asked`. The page is started once for the whole
 * run; before each test the form, the figures and the labels are put back and the page is opened
 * anew. By setting `held`, a test keeps one request waiting and so decides in which order answers
 * arrive.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import {
  type ScaleLabelRecord,
  type ScaleLabelRow,
  type ScaleTrackingSummary,
  usualScaleRule,
} from '../../../contract/scale-labels';
import type { ScopedIdentity } from '../../core/identity';
import { nextTurn } from '../../core/next-turn';
import { provide, services } from '../../core/services';
import type { DatabaseDetection } from '../../database/services';
import { element, pretendHidden } from '../../ui/page-under-test';
import { scalePage } from '../scale-labels-page/state';
import { journalKey, openScanJournal } from '../scale-labels-scan/journal';
import dialogs from './dialogs.html?raw';
import panel from './panel.html?raw';
import { start } from './start';

/**
 * The values fit together: the first seven digits of the barcode are the product code 2001234, and
 * the next five, 01250, are 1250 whole pesos, which makes 125000 in minor units.
 */
const label = (changes: Partial<ScaleLabelRecord> = {}): ScaleLabelRecord => ({
  id: '31',
  status: 'unsold',
  product_name: 'VACÍO',
  barcode: '2001234012508',
  created_at: '2026-03-08T15:00:00Z',
  amount_minor: 125_000,
  needs_review: false,
  age_seconds: 90_000,
  product_code: '2001234',
  rule_version: 1,
  registered_at: '2026-03-08T15:00:00Z',
  due_at: '2026-03-15T15:00:00Z',
  sold_at: null,
  receipt_no: '',
  cashier: '',
  register: '',
  match_method: null,
  was_overdue: false,
  void_reason: '',
  void_note: '',
  events: [],
  explanation: 'unsold',
  ...changes,
});

/** The server, with a shop of its own for each resource. */
let shop = '7';
let listed: ScaleLabelRow[] = [];
let total = 0;
let summary: ScaleTrackingSummary;
let detailed: ScaleLabelRecord;
let exceptions: object[] = [];
let asked: string[] = [];
let fails = false;
/** What can't be read, though the rest can. */
let broken = 'nothing';
let isConfigured = true;
/** Holds the next answer back. */
let held: Promise<void> | null = null;

async function answer(path: string): Promise<unknown> {
  const below = path.replace('/api/scale-labels', '');
  asked.push(below);
  // Taken before the wait, so that a held answer about the settings is for the shop that was
  // chosen when it was asked.
  const ofShop = shop;
  const waits = held;
  // Emptied before waiting: one request is held back, and those after it are answered at once.
  held = null;
  await waits;
  // What is written arrives; only then the line breaks.
  if ((fails && !below.endsWith('/resolve')) || below.startsWith(broken)) throw new TypeError('Failed to fetch');
  if (below === '/settings') {
    // With `manage` alone the empty list offers the setup instead of saying that there are no
    // labels yet.
    const permissions = isConfigured ? ['read', 'scan', 'void'] : ['manage'];
    return { configured: isConfigured, store_id: ofShop, permissions, rule: usualScaleRule, sync_mode: 'active' };
  }
  if (below === '/summary') return summary;
  if (below.startsWith('?')) return { items: listed, page: Number(new URLSearchParams(below).get('page')), total };
  // A shop that isn't set up waits for nothing here.
  if (below.startsWith('/exceptions')) return isConfigured ? exceptions : new Promise(() => {});
  return detailed;
}

const closeCamera = vi.fn();
/**
 * Times are written with no-break spaces; plain ones make the expected texts easier to write.
 */
const text = (selector: string): string => (element(selector).textContent ?? '').replaceAll('\u00a0', ' ').trim();
const rows = (): string[] =>
  [...document.querySelectorAll('#scaleList [data-scale-id] .two-lines')].map((row) => row.textContent);
/**
 * The list is the one resource that is asked for by a bare query, so a question mark at the start
 * tells it apart. Without such a path the result is an empty object.
 */
const lastQuery = (): Record<string, string> =>
  Object.fromEntries(new URLSearchParams(asked.findLast((path) => path.startsWith('?'))));
/** As every five seconds. */
const look = (): boolean => window.dispatchEvent(new Event('focus'));
const isRead = (): Promise<void> => vi.waitFor(() => expect(asked.some((path) => path.startsWith('?'))).toBe(true));

beforeAll(() => {
  // The navigation and its badges lie outside the panel and the dialogs, so they are written out
  // here.
  document.body.innerHTML = `<nav aria-label="页面区域"></nav><b class="hidden" id="toolsNavBadge"></b><b class="hidden" id="scaleNavBadge"></b>
    <main><section class="tab-panel active" id="scaleTracking">${panel}</section></main>${dialogs}`;
  summary = { total: 0, unsold: 0, today_sold: 0, overdue: 0, voided: 0, exceptions: 0, sources: [] };
  provide({
    api: answer as typeof services.api,
    currentScopedIdentity: () => ({ account_key: '1', store_id: shop, resource_id: shop }) as ScopedIdentity,
  });
  // Must come before the page starts, so that its intervals run only when a test moves the time.
  // Timeouts stay real.
  vi.useFakeTimers({ toFake: ['setInterval', 'Date'] });
  start();
  provide({ closeScaleSetup: () => {}, stopBatchScan: closeCamera });
});

beforeEach(async () => {
  // `broken` and `exceptions` aren't put back here: a test that changes them has to do so itself,
  // or the next ones inherit it.
  [shop, fails, isConfigured, held, total] = ['7', false, true, null, 75];
  listed = [label()];
  detailed = label();
  summary = { total: 75, unsold: 70, today_sold: 3, overdue: 2, voided: 0, exceptions: 0, sources: [] };
  element<HTMLFormElement>('#scaleFilters').reset();
  closeCamera.mockClear();
  await services.activateScalePage();
  // Emptied after the opening, so that a test finds only the questions it caused.
  asked = [];
});

test('the labels of a shop that was left disappear, whatever is still on its way, and no other camera is closed', async () => {
  let letGo: () => void = () => {};
  held = new Promise((resolve) => (letGo = resolve));
  const late = services.loadScaleRecords();
  // The rejection is checked further down; without this it could count as unhandled until then.
  late.catch(() => {});
  shop = '8';
  listed = [label({ id: '32', product_name: 'ASADO' })];
  look();
  await vi.waitFor(() => expect(rows()).toEqual(['ASADO']));
  letGo();
  // The overtaken reading of the old shop must fail and not end quietly, since loadScaleRecords
  // passes an error on when the shop has changed.
  await expect(late).rejects.toThrow('已切换');
  expect(rows()).toEqual(['ASADO']);
  expect(scalePage.config?.store_id).toBe('8');
  expect(closeCamera).not.toHaveBeenCalled();
});

test('a shop that is chosen while the page opens is the one that it opens for', async () => {
  let letGo: () => void = () => {};
  held = new Promise((resolve) => (letGo = resolve));
  const opened = services.activateScalePage();
  // Changed while the first answer is held back, so the opening begins with one shop and has to
  // end with the other.
  shop = '8';
  letGo();
  await opened;
  expect([rows(), scalePage.config?.store_id]).toEqual([['VACÍO'], '8']);
  expect(element<HTMLButtonElement>('#scaleStart').disabled).toBe(false);
});

test('a page that has just opened waits for its shop, and closes nothing once it is there', async () => {
  const closed = vi.fn();
  let find = (): void => {};
  const search = new Promise<void>((resolve) => (find = resolve));
  provide({
    closeScaleSetup: closed,
    databaseDetection: { whenSettled: () => search } as Partial<DatabaseDetection> as DatabaseDetection,
  });
  shop = '';
  const opened = services.activateScalePage();
  // Gives the page a turn in which it could ask too early, while no shop is known.
  await nextTurn();
  shop = '7';
  find();
  await opened;
  look();
  // Finding the shop must not count as leaving one: the setup isn't closed, and the settings are
  // asked for once, even after another look.
  expect([closed.mock.calls.length, asked.filter((path) => path === '/settings').length]).toEqual([0, 1]);
  expect(scalePage.config?.store_id).toBe('7');
});

test('a shop without labels can be set up as soon as its list says so', async () => {
  isConfigured = false;
  [listed, total] = [[], 0];
  const pressed = vi.fn();
  // The key in the empty list is expected to press the start button, so that is where the press is
  // listened for.
  element('#scaleStart').addEventListener('click', pressed, { once: true });
  const opened = services.activateScalePage();
  // Tried again until the empty list has been drawn with its key.
  await vi.waitFor(() => element('[data-scale-key="setup"]').click());
  expect(pressed).toHaveBeenCalledOnce();
  // This would never end if the opening waited for the exceptions, which get no answer in a shop
  // that isn't set up.
  await opened;
});

test('labels that wait on this device are told of as soon as the page opens', async () => {
  const place = { key: journalKey('1', '7'), owner: 'a closed window', sessionId: 'morning' };
  // One label waits in the queue while `count` is 3; the message has to tell of the one.
  const queue = [{ barcode: '2001234012508', requestId: 'a' }];
  openScanJournal(place)({ version: 2, queue, seen: {}, count: 3 });
  await services.activateScalePage();
  expect(text('#scaleMessage')).toContain('还有 1 张标签没有保存');
  localStorage.removeItem(place.key);
});

test('the list stays current by itself, but not under the hands of somebody who types', async () => {
  const search = element<HTMLInputElement>('#scaleFilters [name="query"]');
  search.focus();
  await services.loadScaleRecords();
  asked = [];
  // The reading above made the old value the field's default through takeFilters. The new value
  // differs from it, so something stands there that wasn't asked for yet.
  search.value = 'asa';
  look();
  expect(asked).toEqual([]);
  search.value = 'asado';
  element<HTMLFormElement>('#scaleFilters').requestSubmit();
  await isRead();
  expect(lastQuery()).toMatchObject({ query: 'asado', page: '1' });
  // Found: the cursor may stay in the field
  await vi.waitFor(() => {
    // Emptied at each try, so that only a question caused by this very look can fulfil the
    // expectation.
    asked = [];
    look();
    expect(lastQuery()).toMatchObject({ query: 'asado' });
  });
});

test('what is shown stays while the connection is gone, and the page says so', async () => {
  fails = true;
  look();
  await vi.waitFor(() => expect(text('#scaleLiveStatus')).toContain('更新失败，当前显示旧记录'));
  expect(rows()).toEqual(['VACÍO']);
  // This reading fails too, and turnPage has to put the page number back.
  element('#scaleNext').click();
  await vi.waitFor(() => expect(text('#scaleMessage')).toBe('连接请求失败，请检查网络后重试'));
  fails = false;
  // Still on the first page: the second was never seen
  element('#scaleNext').click();
  // The 75 labels reach into a second page but not beyond it, so the button for the next page is
  // off there.
  await vi.waitFor(() => expect(text('#scalePageLine')).toBe('第 2 页，共 75 张'));
  expect([text('#scaleMessage'), element<HTMLButtonElement>('#scaleNext').disabled]).toEqual(['', true]);
});

test('labels that were read stay when what doesn’t match them can’t be read', async () => {
  // Only paths that begin like this fail; the figures and the list are read as usual.
  broken = '/exceptions';
  await services.activateScalePage();
  expect([rows(), text('#scaleExceptionList')]).toEqual([['VACÍO'], expect.stringContaining('没有读取成功')]);
  broken = 'nothing';
  // The line that tells of the failure carries its own button, which reads the exceptions again.
  element('#scaleExceptionList button').click();
  await vi.waitFor(() => expect(text('#scaleExceptionList')).toContain('都对得上'));
});

test('a figure shows the labels that it counts', async () => {
  element('[data-scale-stat="today_sold"]').click();
  await isRead();
  const { status, date_field, start, end } = lastQuery();
  expect([status, date_field]).toEqual(['sold', 'sold_at']);
  // That is one day in milliseconds: the filter has today as both start and end, and momentsOf
  // moves the end to the next midnight.
  expect(Date.parse(end ?? '') - Date.parse(start ?? '')).toBe(86_400_000);
  element('[data-scale-stat="overdue"]').click();
  await vi.waitFor(() => expect(lastQuery()).toMatchObject({ status: 'overdue' }));
  // The days of the figure before must be gone. For `overdue` the date fields are emptied, and
  // empty days are left out of the query.
  expect(lastQuery()).not.toHaveProperty('start');
});

test('a label tells its story, also where an event was damaged', async () => {
  // The first event's detail breaks off in the middle of its JSON; it still has to be listed, with
  // its time alone.
  detailed = label({
    status: 'sold',
    explanation: 'sold',
    product_name: '<img src=x>',
    events: [
      { type: 'registered', created_at: '2026-03-08T15:00:00Z', detail: '{"receipt_no":' },
      { type: 'voided', created_at: '2026-03-08T16:00:00Z', detail: '{"reason":"damaged","note":"漏了"}' },
      { type: 'sold', created_at: '2026-03-08T17:00:00Z', detail: '{"receipt_no":"0001-7"}' },
    ],
  });
  element('#scaleList [data-scale-id]').click();
  await vi.waitFor(() => expect(element<HTMLDialogElement>('#scaleDetail').open).toBe(true));
  const events = [...document.querySelectorAll('#scaleDetail ol span')].map((event) => event.textContent);
  // The times are those of the shop, three hours behind UTC: 15:00Z becomes 12:00.
  expect(events).toEqual([
    '2026-03-08\u00a0\u00a012:00',
    '2026-03-08\u00a0\u00a013:00 · 包装破损或变质 · 漏了',
    '2026-03-08\u00a0\u00a014:00 · 订单 0001-7',
  ]);
  // The name has to arrive as text. Taken as markup, it would be an image and not appear in the
  // text at all.
  expect(text('#scaleDetailBody')).toContain('<img src=x>');
  // The age of 90000 seconds is 25 hours, so one day and one hour.
  expect(text('#scaleDetailBody')).toContain('1 天 1 小时');
  expect(element('#scaleVoidForm').hidden).toBe(true);
});

test('a label that is read slowly opens over no other page', async () => {
  let letGo: () => void = () => {};
  held = new Promise((resolve) => (letGo = resolve));
  // The test before may have left it open, and whether it is open is what counts here.
  element<HTMLDialogElement>('#scaleDetail').close();
  element('#scaleList [data-scale-id]').click();
  // The page is left while the label is still being read.
  element('#scaleTracking').classList.remove('active');
  letGo();
  await nextTurn();
  expect(element<HTMLDialogElement>('#scaleDetail').open).toBe(false);
  // Put back by hand, since the preparation before each test doesn't touch this class.
  element('#scaleTracking').classList.add('active');
});

test('a result that is being written stays while the one before is kept', async () => {
  const exception = (id: string): object => ({ id, detail: `差异 ${id}`, created_at: '', label_id: null, context: {} });
  const note = (id: string): HTMLInputElement => element<HTMLInputElement>(`[data-exception-note="${id}"]`);
  exceptions = [exception('1'), exception('2')];
  element<HTMLDetailsElement>('#scaleExceptions').open = true;
  await services.activateScalePage();
  let letGo: () => void = () => {};
  held = new Promise((resolve) => (letGo = resolve));
  // The request that records this result is the one held back, which leaves time to type the next
  // note.
  element('[data-resolve="1"]').click();
  note('2').value = '已补登';
  note('2').focus();
  // From here on the server no longer lists the first one, as after a recorded result.
  exceptions = [exception('2')];
  letGo();
  await vi.waitFor(() => expect(document.querySelectorAll('[data-exception-note]')).toHaveLength(1));
  // The first entry goes before the list is read anew. This turn lets that reading finish, since
  // it replaces the fields and could lose the text.
  await nextTurn();
  expect([note('2').value, document.activeElement]).toEqual(['已补登', note('2')]);
  exceptions = [];
});

test('a result that is recorded is gone from the list, and no failure is told, though nothing can be read anew', async () => {
  exceptions = [{ id: '1', detail: '差异', created_at: '', label_id: null, context: {} }];
  await services.activateScalePage();
  asked = [];
  // Paths that end in `/resolve` are still answered, so the result is recorded and only the
  // readings after it fail.
  fails = true;
  element('[data-resolve="1"]').click();
  await isRead();
  await nextTurn();
  expect([document.querySelector('[data-resolve]'), text('#scaleMessage')]).toEqual([null, '']);
  exceptions = [];
});

test('while sales are only compared, a label names the one that was found for it', async () => {
  // The status is still `unsold` though a sale is known by time and receipt, so the explanation
  // has to name that sale.
  detailed = label({ needs_review: true, sold_at: '2026-03-08T17:00:00Z', receipt_no: '0001-7' });
  element('#scaleList [data-scale-id]').click();
  await vi.waitFor(() =>
    expect(text('.scale-explanation')).toContain('2026-03-08  14:00 卖出过一张这样的标签，订单 0001-7'),
  );
});

test('what lies too long is told beside the tabs, and the number goes when the trays do', async () => {
  // Both badges take their number from `overdue` in the summary, which is 2 before each test.
  expect([text('#scaleNavBadge'), text('#toolsNavBadge'), element('#scaleHomeAlert').hidden]).toEqual([
    '2',
    '2',
    false,
  ]);
  summary = { ...summary, overdue: 0 };
  await services.loadScaleRecords();
  expect(element('#scaleNavBadge').classList.contains('hidden')).toBe(true);
  expect(element('#scaleHomeAlert').hidden).toBe(true);
});

test('the number is there as soon as the page knows its shop', async () => {
  // The opening before each test has already written the number; only an emptied badge shows that
  // it is written again.
  element('#scaleNavBadge').textContent = '';
  window.dispatchEvent(new Event('varno:catalog-connected'));
  await vi.waitFor(() => expect(text('#scaleNavBadge')).toBe('2'));
});

test('the number is asked for again when the page learns meanwhile whose it is', async () => {
  let letGo: () => void = () => {};
  held = new Promise((resolve) => (letGo = resolve));
  // Without settings the page has to learn anew which shop it is for, and the shop changes while
  // the first answer is held back.
  scalePage.config = null;
  element('#scaleNavBadge').textContent = '';
  window.dispatchEvent(new Event('varno:catalog-connected'));
  shop = '8';
  letGo();
  await vi.waitFor(() => expect(text('#scaleNavBadge')).toBe('2'));
});

test('other pages ask for the number once a minute, and where there are no labels once a day', async () => {
  const minute = 60_000;
  const questionsIn = async (minutes: number): Promise<number> => {
    asked = [];
    // Goes minute by minute with a turn after each, so that an answer is taken in before the next
    // minute passes. One jump over the whole time would leave no room for answers.
    for (let passed = 0; passed < minutes; passed += 1) {
      vi.advanceTimersByTime(minute);
      await nextTurn();
    }
    return asked.length;
  };
  // While the page itself is open it reads far more often, so it is left before counting.
  element('#scaleTracking').classList.remove('active');
  expect(await questionsIn(3)).toBe(3);
  pretendHidden(true);
  // A hidden window asks nothing at all.
  expect(await questionsIn(3)).toBe(0);
  pretendHidden(false);
  summary = { ...summary, total: 0, overdue: 0 };
  // The first question learns that there are no labels left, and the next is due a day later. So
  // each of the two spans of 1440 minutes holds exactly one.
  expect(await questionsIn(24 * 60)).toBe(1);
  expect(await questionsIn(24 * 60)).toBe(1);
  element('#scaleTracking').classList.add('active');
});
