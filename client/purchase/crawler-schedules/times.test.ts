/*
 * Checks the shop's clock against fixed moments: when a schedule next falls due, and how a moment
 * is written. The table covers the shortest notice, weekdays and the ends of month and year.
 */
import { expect, test } from 'vitest';
import { inAnHour, nextScheduleIso, scheduledTime } from './times';

// 2026-01-05 is a Monday.
test.each<[now: string, time: string, weekday: number | undefined, next: string]>([
  ['2026-01-05T09:29:29', '09:30:00', undefined, '2026-01-05T09:30:00'],
  ['2026-01-05T09:29:30', '09:30:00', undefined, '2026-01-06T09:30:00'],
  ['2026-01-05T09:29:45', '09:30:00', undefined, '2026-01-06T09:30:00'],
  ['2026-01-05T06:00:00', '07:05', undefined, '2026-01-05T07:05:00'],
  ['2026-01-05T06:00:00', '', undefined, '2026-01-05T09:30:00'],
  ['2026-01-05T12:00:00', '09:30:00', 0, '2026-01-12T09:30:00'],
  ['2026-01-05T06:00:00', '09:30:00', 0, '2026-01-05T09:30:00'],
  ['2026-01-05T06:00:00', '09:30:00', 6, '2026-01-11T09:30:00'],
  ['2026-12-31T22:30:00', '09:30:00', undefined, '2027-01-01T09:30:00'],
  ['2028-02-28T22:30:00', '09:30:00', undefined, '2028-02-29T09:30:00'],
])('at %s on the clock of the shop, the next %s (day %s) is %s', (now, time, weekday, next) => {
  // At 09:29:29 there are 31 seconds left and today still counts; at 09:29:30 exactly 30 remain,
  // which isn't more than the limit, so the next day is taken.
  expect(nextScheduleIso(time, weekday, new Date(`${now}-03:00`))).toBe(`${next}-03:00`);
});

test('a time that nobody can read is refused', () => {
  // Such a time parses to NaN, which is later than nothing, so the search runs out of days and
  // throws.
  expect(() => nextScheduleIso('9 y media')).toThrow('请选择正确的时间');
});

test('moments are told by the clock of the shop', () => {
  // 02:20:40Z is 23:20:40 at the shop. An hour later is past midnight, and the seconds are cut,
  // not rounded.
  expect(inAnHour(new Date('2027-01-01T02:20:40Z'))).toBe('2027-01-01T00:20:00');
  expect(scheduledTime('2027-01-01T02:20:00Z')).toBe('2026-12-31 23:20');
  expect(scheduledTime('2027-01-01T02:20:15Z')).toBe('2026-12-31 23:20:15');
});
