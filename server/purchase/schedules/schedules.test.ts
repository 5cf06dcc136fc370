/*
 * Tests planned crawls through the HTTP routes of a whole test shop, with a clock that the tests
 * move by hand. One shop and one data directory serve all tests; the clock is set back before each
 * test and the schedules are deleted after it. plan sends a request with defaults that a test
 * overrides in part, planned reads the list back, and reach lets the scheduler tick once at a
 * given time.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import {
  type CrawlerSchedule,
  type CrawlerScheduleRequest,
  purchasePaths,
  type ResultRun,
} from '../../../contract/purchase';
import { startTestShop, type TestShop, type Visitor } from '../../shop-under-test';
import { testPaths } from '../../test-controls';

/** A Monday, in Buenos Aires. */
const morning = '2026-01-05T09:00:00-03:00';

let dataDir: string;
let shop: TestShop;
let owner: Visitor;

/**
 * Also used within a test to restart the server: with the same dataDir it finds the schedules that
 * were stored before.
 */
async function open(): Promise<void> {
  shop = await startTestShop({ dataDir, demoProducts: 400 });
  owner = await shop.signedIn();
}

beforeAll(async () => {
  // setTimeout isn't faked and goes on in real time; only the date and the scheduler's interval
  // stand still until a test moves them.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] });
  vi.setSystemTime(morning);
  vi.stubEnv('TEST_CONTROLS', '1');
  dataDir = mkdtempSync(join(tmpdir(), 'shop-'));
  await open();
});
beforeEach(() => vi.setSystemTime(morning));
afterEach(async () => {
  // Deleting a schedule that is running is refused, and the answer isn't checked here. The test
  // that leaves a crawl running therefore stands last; one placed after it would still find that
  // schedule.
  for (const { id } of await planned()) await owner.send('DELETE', `${purchasePaths.crawlerSchedules}/${id}`);
});
afterAll(async () => {
  await shop.stop();
  rmSync(dataDir, { recursive: true });
  vi.unstubAllEnvs();
  vi.useRealTimers();
});

const plan = (given: Partial<CrawlerScheduleRequest> = {}) =>
  owner.post<CrawlerSchedule & { detail: string }>(purchasePaths.crawlerSchedules, {
    ...{
      supplier: 'luvik',
      branch: 'AMBA',
      scheduled_for: '2026-01-05T09:30:00-03:00',
      repeat_mode: 'daily',
      weekdays: [],
    },
    ...given,
  });
const planned = async (): Promise<CrawlerSchedule[]> =>
  (await owner.get<CrawlerSchedule[]>(purchasePaths.crawlerSchedules)).body;

/** The clock reaches this time, and the server looks at it. */
function reach(time: string): void {
  vi.setSystemTime(time);
  // Setting the time fires no timer. Advancing by one whole interval gives exactly one tick,
  // however much of the interval had passed, and leaves the clock five seconds after the given
  // time.
  vi.advanceTimersByTime(5000);
}

test('prices are read at their time, also after a restart', async () => {
  await plan();
  await shop.stop();
  await open();
  reach('2026-01-05T09:29:00-03:00');
  // One minute early: the tick has looked and started nothing.
  expect((await owner.get<ResultRun[]>(purchasePaths.crawlerRuns)).body).toEqual([]);

  reach('2026-01-05T09:30:00-03:00');
  // The crawl goes on after the tick, so its end has to be waited for.
  await vi.waitFor(async () => expect(await planned()).toMatchObject([{ status: 'completed', error: null }]));
  expect((await owner.get<ResultRun[]>(purchasePaths.resultRuns)).body).toMatchObject([
    { supplier: 'luvik', branch: 'AMBA' },
  ]);
});

test('what was missed says so; a daily one goes on', async () => {
  await plan();
  await plan({ repeat_mode: 'once' });
  // 90 minutes late, well over the ten that the scheduler still accepts.
  reach('2026-01-05T11:00:00-03:00');
  const missed = { status: 'missed', error: '05/01 09:30 系统当时没有运行，错过了这次采集。' };
  // The daily one comes first because it is still active; the one-time schedule is over once it
  // was missed, and keeps its old time.
  expect(await planned()).toMatchObject([
    { ...missed, repeat_mode: 'daily', scheduled_for: '2026-01-06T09:30:00-03:00' },
    { ...missed, repeat_mode: 'once', scheduled_for: '2026-01-05T09:30:00-03:00' },
  ]);
});

test('a failed reading says why', async () => {
  await plan({ supplier: 'vital', branch: null });
  reach('2026-01-05T09:30:00-03:00');
  await vi.waitFor(async () =>
    expect(await planned()).toMatchObject([{ status: 'failed', error: '请先保存登录账号和密码。' }]),
  );
});

test('a wholesaler has at most eight times; those that are over or switched off leave room', async () => {
  await plan({ repeat_mode: 'once' });
  // Seven daily times from 10:00 to 16:00 make eight with the single one at 09:30, so the next is
  // refused. The limit counts by supplier, hence carrefour still gets a place.
  for (let hour = 10; hour < 17; hour += 1) await plan({ scheduled_for: `2026-01-05T${hour}:00:00-03:00` });
  expect(await plan()).toMatchObject({ status: 409, body: { detail: '每个供应商最多 8 个定时，请先删除不用的。' } });
  expect((await plan({ branch: null, supplier: 'carrefour' })).status).toBe(200);

  // The supplier has to be checked too: carrefour's schedule at 09:30 is also daily and would be
  // found before the one at 10:00.
  const [first] = (await planned()).filter(
    (schedule) => schedule.supplier === 'luvik' && schedule.repeat_mode === 'daily',
  );
  const path = `${purchasePaths.crawlerSchedules}/${first?.id}`;
  expect((await owner.post(`${path}/toggle`)).body).toMatchObject({ enabled: false });
  expect((await plan()).status).toBe(200);
  // The place that was freed by switching off has been taken by the new schedule, so switching on
  // again finds no room.
  expect((await owner.post(`${path}/toggle`)).status).toBe(409);
  expect((await owner.send('DELETE', path)).status).toBe(204);
});

test('a schedule and its switch that arrive twice count once', async () => {
  const { body } = await plan();
  expect((await plan()).body.id).toBe(body.id);
  const path = `${purchasePaths.crawlerSchedules}/${body.id}/toggle`;
  // With the wanted state in the request a repeat changes nothing; without it the second false
  // would switch the schedule on.
  for (const enabled of [false, false, true, true]) {
    expect((await owner.post(path, { enabled })).body).toMatchObject({ enabled });
  }
  expect(await planned()).toHaveLength(1);
});

test.each<[what: string, given: Partial<CrawlerScheduleRequest>, status: number]>([
  ['in the past', { repeat_mode: 'once', scheduled_for: '2026-01-05T08:59:00-03:00' }, 409],
  ['without its offset', { scheduled_for: '2026-01-05T09:30:00' }, 400],
  ['on no day', { repeat_mode: 'weekly', weekdays: [] }, 400],
  ['for a store that there is not', { branch: 'Rosario' }, 400],
  ['for a website that nobody reads', { supplier: 'tokin' }, 409],
  ['for an unknown page', { supplier: 'nadie' }, 404],
])('a schedule %s is refused', async (_what, given, status) => {
  expect((await plan(given)).status).toBe(status);
  // A refusal must come before the insert and leave no row behind.
  expect(await planned()).toEqual([]);
});

test('while prices are being read the next time is planned already', async () => {
  await plan();
  await owner.post(testPaths.crawls, { pause_ms: 60_000 });
  reach('2026-01-05T09:30:00-03:00');
  // No waiting is needed: the tick stores both the next time and the running status before reach
  // returns. The pause keeps the crawl from ending first.
  expect(await planned()).toMatchObject([{ status: 'running', scheduled_for: '2026-01-06T09:30:00-03:00' }]);
});
