/*
 * Runs the midnight watch in a page, with the clock and its timers under the test's control.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { everyMidnight } from './midnight';

beforeEach(() => {
  // Only these two are replaced; the browser's other timing stays real.
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 23, 59, 30), toFake: ['Date', 'setTimeout'] });
});
afterEach(() => {
  vi.useRealTimers();
});

function daysBegun(): string[] {
  const begun: string[] = [];
  everyMidnight(() => begun.push(new Date().toDateString()));
  return begun;
}

test('every day begins once, the year’s first one too', () => {
  const begun = daysBegun();
  vi.advanceTimersByTime(29_000);
  expect(begun).toEqual([]);
  vi.advanceTimersByTime(24 * 3_600_000 + 2000);
  expect(begun).toEqual(['Fri Jan 01 2027', 'Sat Jan 02 2027']);
});

test('a phone that slept over midnight has the new day when it is taken up, and only once', () => {
  const begun = daysBegun();
  // Moves the clock without running the timer, as sleep does.
  vi.setSystemTime(new Date(2027, 0, 1, 8));
  document.dispatchEvent(new Event('visibilitychange'));
  expect(begun).toEqual(['Fri Jan 01 2027']);
  // The timer left from before midnight goes off in this minute and must find the day already
  // counted.
  vi.advanceTimersByTime(60_000);
  expect(begun).toHaveLength(1);
});
