/*
 * Follows runs on fake timers against an api that hands out prepared replies. A test fills the
 * replies of a run, calls watchRun, moves the clock and then looks at the notices, the ids that
 * were asked for and the shared state. The services and one small card are set up once; mocks,
 * clock and state are put back before each test.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { ResultRun } from '../../../contract/purchase';
import type { ScopedIdentity } from '../../core/identity';
import { provide } from '../../core/services';
import { type AppState, state } from '../../core/state';
import { element, pretendHidden } from '../../ui/page-under-test';
import { wholesalerCards } from '../wholesalers';
import { wholesalerCard } from './card-markup';
import { rememberRunBranch, restoreRunBranch, watchRun } from './run-watch';

const notice = vi.fn();
const loadSchedules = vi.fn(async () => {});
/** What the server says of each run, in order; the last answer stays. */
let replies: Record<string, (Partial<ResultRun> | Error)[]>;
const asked: string[] = [];

async function api(path: string): Promise<unknown> {
  // The last part of the path is the run's id, which picks its list of replies.
  const id = path.split('/').at(-1) ?? '';
  asked.push(id);
  const next = replies[id] ?? [];
  // Replies are used up until one is left, and that one is given from then on. A run without a
  // list gets the default fields below and no status.
  const reply = next.length > 1 ? next.shift() : next[0];
  if (reply instanceof Error) throw reply;
  return { id, supplier: 'vital', started_at: '2026-01-05T12:00:00Z', processed_count: 0, total_count: 9, ...reply };
}

beforeAll(() => {
  document.body.innerHTML = `<section data-crawler-credential-card="vital">
    <span data-crawler-gist="vital"></span><button data-run-supplier="vital"></button></section>`;
  provide({ api: api as never, notice, loadSchedules, supplierLabel: () => 'Vital' });
  provide({ loadDashboard: async () => {}, loadResultRuns: async () => {} });
  provide({ currentScopedIdentity: () => ({ resource_id: '7' }) as ScopedIdentity });
});
beforeEach(() => {
  // Promises stay real, so the async advance lets awaited replies settle between two timers.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  asked.length = 0;
  notice.mockClear();
  loadSchedules.mockClear();
  pretendHidden(false);
  // The tests reuse the id 'a', and watchRun ignores a run that is already followed, so the last
  // one must be forgotten. With 'crawler' as the target, a run's end reads the schedules again.
  Object.assign(state, { currentRun: null, pollTimer: null, purchaseTarget: 'crawler' } satisfies Partial<AppState>);
});

test('a run is followed to its end, and its card tells how far it has come', async () => {
  replies = {
    a: [
      { status: 'running', processed_count: 4 },
      { status: 'completed', processed_count: 9 },
    ],
  };
  watchRun('a');
  // The second call must start no second round of asking, or 'a' would turn up more than twice
  // below.
  watchRun('a');
  await vi.advanceTimersByTimeAsync(0);
  expect(element('[data-crawler-gist]').textContent).toMatch(/采集中\s+4\/9/);
  expect(notice).not.toHaveBeenCalled();
  // The next poll is due after exactly 5000 ms and gets the second reply.
  await vi.advanceTimersByTimeAsync(5000);
  expect(asked).toEqual(['a', 'a']);
  expect(notice.mock.calls).toEqual([['Vital 采集完成，共 9 件']]);
  expect(loadSchedules).toHaveBeenCalledOnce();
  expect(state.currentRun).toBeNull();
});

test('what ends while nobody looks is told once somebody does', async () => {
  replies = { a: [{ status: 'running' }, { status: 'completed' }] };
  watchRun('a');
  await vi.advanceTimersByTimeAsync(0);
  pretendHidden(true);
  // The timer set at 0 s fires at 5 s, finds the page hidden and waits 10 s more, and so on at 15,
  // 25, 35, 45 and 55 s without asking.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(asked).toEqual(['a']);
  pretendHidden(false);
  // The next look is due at 65 s, within these ten seconds, and finds the run completed.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(notice).toHaveBeenCalledOnce();
});

test('a newer run takes the place of an older one, whose late failure ends nothing', async () => {
  let fail = (_: Error): void => {};
  // Keeps the reject function outside, so that the request for 'a' fails when the test wants it
  // to.
  const late = new Promise<never>((_, reject) => (fail = reject));
  provide({ api: ((path: string) => (path.endsWith('/a') ? late : api(path))) as never });
  replies = { b: [{ status: 'running' }, { status: 'completed' }] };
  watchRun('a');
  watchRun('b');
  // By now 'b' is followed, so the failure of 'a' must bring no notice and must not stop 'b'.
  fail(new Error('away'));
  await vi.advanceTimersByTimeAsync(5000);
  // Put back before the check, because beforeEach doesn't do it and a failed check would leave the
  // changed api to the next tests.
  provide({ api: api as never });
  expect(notice.mock.calls).toEqual([['Vital 采集完成，共 0 件']]);
});

test.each<[string, Partial<ResultRun> | Error, text: string, isError: boolean]>([
  ['failed', { status: 'failed', error: '网站没有响应' }, '网站没有响应', true],
  ['needs somebody', { status: 'needs_attention' }, '需要处理', true],
  ['was read in part', { status: 'partial', error: '只读到一半' }, '只读到一半', false],
  ["can't be asked for", new Error('没有网络'), '没有网络', true],
])('a run that %s says so', async (_, reply, text, isError) => {
  replies = { a: [reply] };
  watchRun('a');
  await vi.advanceTimersByTimeAsync(0);
  // The whole list is compared, so a second notice would fail as well. A run read in part is the
  // one case here not marked as an error.
  expect(notice.mock.calls).toEqual([[expect.stringContaining(text), isError]]);
  expect(state.currentRun).toBeNull();
});

test('the region whose prices are read is still chosen when the page opens again', () => {
  const cards = wholesalerCards.map((card) => wholesalerCard(card).text).join('');
  const choice = (): HTMLSelectElement => element('[data-crawler-credential-card="luvik"] [data-run-branch]');
  document.body.innerHTML = cards;
  // Heard once, so that no listener stays on the body for later tests.
  document.body.addEventListener('change', rememberRunBranch, { once: true });
  choice().value = 'Interior';
  choice().dispatchEvent(new Event('change', { bubbles: true }));
  // Drawing the cards anew throws away the changed select, so the choice can come back from
  // storage alone.
  document.body.innerHTML = cards;
  restoreRunBranch();
  expect(choice().value).toBe('Interior');
});

test('when the line was gone for a moment the cards are read again, and tell how the run goes', async () => {
  replies = { a: [new Error('没有网络')] };
  watchRun('a');
  await vi.advanceTimersByTimeAsync(0);
  // Once, because a failed poll returns before the reload that follows a run's regular end.
  expect(loadSchedules).toHaveBeenCalledOnce();
});
