/*
 * Checks the parts of the history that need no page: how a run is recorded, how records are kept
 * per scope, the triple tap and the formatters. Where time matters it is passed in as numbers, and
 * a map takes the place of the browser's storage, so no test waits or leaves anything behind.
 */
import { expect, test, vi } from 'vitest';
import type { BackupAttemptRecord } from '../copying/services';
import { createTripleTap } from './history';
import { formatBytes, formatDuration } from './history-list';
import { createAttempt, createStore } from './records';

/**
 * Offers the two storage methods that the store uses here; an absent key gives null, as in
 * `localStorage`.
 */
class Memory {
  readonly kept = new Map<string, string>();
  getItem = (key: string): string | null => this.kept.get(key) ?? null;
  setItem = (key: string, value: string): void => void this.kept.set(key, value);
}

// Equal cursors on a ready copy mean there are just differences to fetch. A cursor behind the
// requested one, 25 of 40, or a requested one without a ready copy means an unfinished run.
test.each([
  ['full', {}],
  ['incremental', { ready: true, cursor: 40, request_cursor: 40 }],
  ['resume', { ready: true, cursor: 25, request_cursor: 40 }],
  ['resume', { request_cursor: 40 }],
])('a run is called %s after what the phone had', (mode, initial) => {
  expect(createAttempt({ initial }).finish({}).mode).toBe(mode);
});

test('a run is counted until it ends, and what comes later changes nothing', () => {
  let time = 100;
  const attempt = createAttempt({ now: () => time });
  const page = { events: [{ operation: 'delete' as const, barcode: '1' }] };
  attempt.bytes(1500);
  // A size that isn't a number adds nothing, so the sum stays 1500.
  attempt.bytes(Number.NaN);
  attempt.page(page);
  time += 2500.4;
  // Copied, so that the last comparison would notice if the late calls changed the finished record
  // itself.
  const record = { ...attempt.finish({ complete: true, item_count: 120 }) };
  expect(record).toMatchObject({
    status: 'success',
    duration_ms: 2500,
    response_bytes: 1500,
    deletes: 1,
    item_count: 120,
  });
  attempt.page(page);
  attempt.rebuild();
  expect(attempt.finish({}, new Error('太晚'))).toEqual(record);
});

test('the phone keeps the last 30 runs of each copy, with the beginning of what went wrong', () => {
  const store = createStore(new Memory());
  const failed = createAttempt().finish({}, new Error('错'.repeat(300)));
  // Of 31 runs the first drops out, which leaves 31 down to 2 with the newest in front.
  for (let run = 1; run <= 31; run += 1) expect(store.append('7|1', { ...failed, started_at: run })).toBe(true);
  const kept = store.list('7|1');
  expect(kept.map(({ started_at }) => started_at)).toEqual(Array.from({ length: 30 }, (_, place) => 31 - place));
  expect(kept[0]?.error).toHaveLength(180);
  expect(store.list('7|2')).toEqual([]);
});

test('a phone that keeps nothing, or only what nobody can read, has no history', () => {
  const memory = new Memory();
  const record: BackupAttemptRecord = createAttempt().finish({ complete: true });
  const store = createStore(memory);
  store.append('7', record);
  // The array is never closed, so parsing it fails and the list has to come out empty.
  for (const key of memory.kept.keys()) memory.setItem(key, '[{"status":"running"},null');
  expect(store.list('7')).toEqual([]);
  memory.setItem = () => {
    throw new DOMException('full', 'QuotaExceededError');
  };
  expect(store.append('7', record)).toBe(false);
});

// The third tap at 1000 is too late for a series begun at 0 and starts its own, which 1100 and
// 1200 complete. Of five quick taps the third opens the history, and the last two are too few to
// do so again.
test.each([
  [[0, 400, 800], 1],
  [[0, 400, 1000], 0],
  [[0, 400, 1000, 1100, 1200], 1],
  [[0, 100, 200, 300, 400], 1],
])('taps at %j open the history %i times', (times, opened) => {
  const open = vi.fn();
  const tap = createTripleTap(open);
  for (const time of times) tap(time);
  expect(open).toHaveBeenCalledTimes(opened);
});

test('sizes and times are told in the unit that suits them', () => {
  expect([999, 1500, 2_500_000].map(formatBytes)).toEqual(['999 B', '1.5 KB', '2.50 MB']);
  expect([59_940, 125_000].map(formatDuration)).toEqual(['59.9 秒', '2 分 5 秒']);
});
