/*
 * Checks nextTime against a table of first time, repetition, weekdays and present time. Times are
 * written without an offset, and the helper reads them as Buenos Aires time.
 */
import { expect, test } from 'vitest';
import type { CrawlerScheduleRequest } from '../../../contract/purchase';
import { nextTime } from './times';

// A first time equal to now is already past: once gives null, daily gives tomorrow. Weekdays count
// from Monday as 0, so [2, 6] leads from Monday the 5th to Wednesday the 7th.
test.each<
  [first: string, repeats: CrawlerScheduleRequest['repeat_mode'], weekdays: number[], now: string, next: string | null]
>([
  ['2026-01-05T09:30', 'once', [], '2026-01-05T09:00', '2026-01-05T09:30'],
  ['2026-01-05T09:30', 'once', [], '2026-01-05T09:30', null],
  ['2026-01-05T09:30', 'daily', [], '2026-01-05T09:30', '2026-01-06T09:30'],
  ['2026-01-05T09:30', 'daily', [], '2026-02-28T09:31', '2026-03-01T09:30'],
  ['2026-01-05T09:30', 'weekly', [0], '2026-01-05T09:30', '2026-01-12T09:30'],
  ['2026-01-05T09:30', 'weekly', [2, 6], '2026-01-05T09:00', '2026-01-07T09:30'],
  // Already Tuesday elsewhere.
  ['2026-01-05T23:00', 'weekly', [0], '2026-01-05T22:00', '2026-01-05T23:00'],
])('after %s, %s %j, at %s comes %s', (first, repeat_mode, weekdays, now, next) => {
  const at = (time: string): number => Date.parse(`${time}:00-03:00`);
  // A null is passed through and not parsed as a time.
  expect(nextTime(at(first), { repeat_mode, weekdays }, at(now))).toBe(next && at(next));
});
