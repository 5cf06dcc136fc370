/*
 * Checks `everyMidnight` by turning a fake clock over two midnights, beginning half a minute
 * before New Year.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { everyMidnight } from './midnight';

afterEach(() => {
  vi.useRealTimers();
});

test('every day begins once, the year’s first one too', () => {
  vi.useFakeTimers({ now: new Date(2026, 11, 31, 23, 59, 30) });
  const begun: string[] = [];
  everyMidnight(() => begun.push(new Date().toDateString()));
  // Stops at 23:59:59; the next advance ends just after the second midnight.
  vi.advanceTimersByTime(29_000);
  expect(begun).toEqual([]);
  vi.advanceTimersByTime(24 * 3_600_000 + 2000);
  expect(begun).toEqual(['Fri Jan 01 2027', 'Sat Jan 02 2027']);
});
