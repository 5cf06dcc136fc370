/*
 * Drives followContext with a clock, a context and rows that the tests set by hand. The getters
 * passed in read the outer variables at each call, so a test changes the situation by assigning to
 * them. Reads are counted on the refresh mock, which keeps nothing.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { SaveJobState } from '../queue/job';
import { type Following, followContext } from './following';

const refresh = vi.fn(async () => {});
let context = { identity: 'ana', scope: 'lan', editorScope: '', online: true };
let rows: { state: SaveJobState }[] = [];
let time = 0;
let following: Following;

beforeEach(() => {
  refresh.mockReset().mockResolvedValue();
  context = { identity: 'ana', scope: 'lan', editorScope: '', online: true };
  rows = [];
  time = 0;
  following = followContext({
    context: () => context,
    rows: () => rows,
    refresh,
    now: () => time,
    onError: () => {},
  });
});

test.each([{ identity: 'luis' }, { scope: 'remote' }, { online: false }])(
  'reads the jobs once after %j',
  async (change) => {
    await following.check();
    expect(refresh).not.toHaveBeenCalled();
    context = { ...context, ...change };
    await following.check();
    await following.check();
    expect(refresh).toHaveBeenCalledOnce();
  },
);

test('tries again after a read that failed', async () => {
  refresh.mockRejectedValueOnce(new Error('full'));
  context = { ...context, online: false };
  // The first check rejects and forgets the key, the second finds it due and reads, the third has
  // nothing new: two calls.
  for (let count = 0; count < 3; count += 1) await following.check();
  expect(refresh).toHaveBeenCalledTimes(2);
});

test.each([
  ['whose end on the phone failed', 'confirmed'],
  ['that another page may be sending', 'sending'],
] as const)('looks every five seconds after saves %s, whatever happens meanwhile', async (_what, state) => {
  rows = [{ state }];
  // Counted from 0, the checks at 2000 and 4000 come too early and 6000 reads; 8000 and 10000 are
  // again within five seconds, and 12000 reads a second time.
  for (time = 2000; time <= 12_000; time += 2000) await following.checkAnew();
  expect(refresh).toHaveBeenCalledTimes(2);
});
