/*
 * Runs the page loop against a phone kept in memory and a list of prepared replies, then checks
 * the requests, the reports and the outcome. run hands out the replies in order, turns a failure
 * into its message so that it can be compared like a result, and drives fake timers through the
 * waits between reads. Phone, reports and requests are new for each test, but add up when one test
 * runs twice.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ProductFeedPage } from '../../../contract/backup';
import { runProductBackup } from './page-loop';
import type { ProductBackupReport } from './services';

/** A phone that counts: each change moves its cursor on by one, and the last page makes its copy whole. */
class CountingPhone {
  requested = 0;
  complete = false;
  /** A phone that never confirms. */
  doubts = false;

  /**
   * Only request_cursor moves while cursor stays 0, so a loop that went on from cursor would ask
   * for the first page again.
   */
  status = (): string =>
    JSON.stringify({ cursor: 0, request_cursor: this.requested, complete: this.complete, item_count: this.requested });
  getProductBackupStatus = this.status;
  applyProductBackupPage = (_resource: string, text: string): string => {
    const { events, has_more }: ProductFeedPage = JSON.parse(text);
    this.requested += events.length;
    // Once whole, the copy stays whole: neither a later page nor a rebuild takes that back.
    this.complete ||= !has_more && !this.doubts;
    return this.status();
  };
  rebuildProductBackup = (): string => {
    this.requested = 0;
    return this.status();
  };
}

/**
 * Leaving out the second number makes a last page. Any number, even 0 or -1, promises more, so
 * page(500, 0) is not the end.
 */
const page = (changes: number, remaining?: number): unknown => ({
  events: Array.from({ length: changes }, () => ({ operation: 'upsert' })),
  has_more: remaining !== undefined,
  remaining: remaining ?? 0,
  item_count: 1000,
});
const failure = (status: number, message = ''): Error => Object.assign(new Error(message), { status });
const lostCursor = failure(409, '游标已失效，请重新备份全部商品。');

let phone: CountingPhone;
let reports: ProductBackupReport[];
let requests: [cursor: number, isFirst: boolean][];

beforeEach(() => {
  vi.useFakeTimers();
  phone = new CountingPhone();
  reports = [];
  requests = [];
});
afterEach(() => vi.useRealTimers());

async function run(...replies: unknown[]): Promise<unknown> {
  const running = runProductBackup({
    resourceId: '7',
    native: phone,
    requestPage: async (cursor, isFirst) => {
      requests.push([cursor, isFirst]);
      // When the replies run out this gives undefined, which the loop refuses as unreadable, so a
      // request too many ends the run.
      const reply = replies.shift();
      if (reply instanceof Error) throw reply;
      return reply;
    },
    onStatus: (report) => reports.push(report),
    onPage: () => {},
    onRebuild: () => {},
  }).catch((error: Error) => error.message);
  // The timers have to be driven before the result is awaited, or a run that waits for its next
  // try would never settle.
  await vi.runAllTimersAsync();
  return running;
}

test('the copy is fetched page by page, and tells how far it is where the server says what is left', async () => {
  expect(await run(page(300, 700), page(500, 0), page(200, -1), page(1))).toMatchObject({ complete: true });
  expect(requests).toEqual([
    [0, true],
    [300, false],
    [800, false],
    [1000, false],
  ]);
  // The first report comes before any page. Then 300 of 300 + 700 makes 30%; 800 of 800 + 0 would
  // make 100 but is held at 99 while more is promised; -1 left gives no figures; the last page
  // brings the total to 1001.
  expect(reports.map(({ state, progress, total_events }) => [state, progress, total_events])).toEqual([
    ['running', undefined, undefined],
    ['running', 30, 1000],
    ['running', 99, 800],
    ['running', undefined, undefined],
    ['complete', 100, 1001],
  ]);
});

test('a run that was broken off goes on where it stopped', async () => {
  phone.requested = 300;
  await run(page(1));
  expect(requests).toEqual([[300, true]]);
});

test('a page is read three times when the network or the computer is away, each time after a longer wait', async () => {
  const begun = Date.now();
  expect(await run(failure(503), failure(0, '连接请求失败，请检查网络后重试'), page(1))).toMatchObject({
    complete: true,
  });
  // The fake clock moves only by the waits, so this is exact: 800 ms before the second read and
  // 1600 ms before the third.
  expect(Date.now() - begun).toBe(800 + 1600);
  expect(reports.flatMap(({ retry_attempt }) => retry_attempt ?? [])).toEqual([1, 2]);
});

test('a phone whose place the server has forgotten begins anew, once', async () => {
  phone.requested = 300;
  expect(await run(lostCursor, page(2, 1), page(1))).toMatchObject({ complete: true });
  expect(requests).toEqual([
    [300, true],
    [0, true],
    [2, false],
  ]);
  // Each run may begin anew once, so this one survives its first refusal and ends with the second.
  expect(await run(lostCursor, lostCursor)).toContain('游标已失效');
});

test.each([
  ['a refusal', [failure(404, '没有')], '没有', 1],
  ['a failure that lasts', [failure(502, '坏'), failure(502, '坏'), failure(502, '坏')], '坏', 3],
  ['a read that was given up', [new DOMException('停', 'AbortError')], '停', 1],
  ['a page without its changes', [{ has_more: false }], '无法读取', 1],
  ['an empty page that promises more', [page(0, 5)], '没有继续', 1],
])('%s ends the run', async (_name, replies, message, reads) => {
  // The good page at the end would complete the copy if the loop went on, so the number of reads
  // and the incomplete phone show that it stopped.
  expect(await run(...replies, page(1))).toContain(message);
  expect(requests).toHaveLength(reads);
  expect(phone.complete).toBe(false);
});

test('a copy that the phone does not confirm is none', async () => {
  // The last page is applied, but the status still says incomplete, and the loop must believe that
  // rather than has_more.
  phone.doubts = true;
  expect(await run(page(1))).toBe('手机尚未确认完整商品备份');
});
