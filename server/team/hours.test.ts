/*
 * Checks at which moments a till is open and which opening time a refusal names. The rows cover
 * the first minute, which is open, the last, which is not, shifts across midnight and a shift of a
 * whole day.
 */
import { expect, test } from 'vitest';
import { closedUntil } from './hours';

/** In the shop's time; 2026-09-07 is a Monday. */
test.each<[at: string, weekdays: number[], hours: string, opens: string]>([
  ['07T08:00', [0], '08:00-21:30', 'now'],
  ['07T07:59', [0], '08:00-21:30', '今天 08:00'],
  ['07T21:30', [0, 1], '08:00-21:30', '明天 08:00'],
  ['07T21:30', [0], '08:00-21:30', '周一 08:00'],
  ['07T23:59', [0], '08:00-00:00', 'now'],
  ['08T00:00', [0, 5], '08:00-00:00', '周六 08:00'],
  // A night's work belongs to the day on which it began.
  ['08T01:59', [0], '20:00-02:00', 'now'],
  ['07T01:59', [0], '20:00-02:00', '今天 20:00'],
  ['07T03:00', [0], '00:00-00:00', 'now'],
])('on %s a till for the days %j, %s, opens %s', (at, weekdays, hours, opens) => {
  const [starts_at = '', ends_at = ''] = hours.split('-');
  const policy = { weekdays, starts_at, ends_at, register_ids: [] };
  // The offset is written out, so the machine's own time zone has no effect: '07T08:00' is 11:00
  // UTC.
  const answer = closedUntil(policy, Date.parse(`2026-09-${at}-03:00`));
  if (opens === 'now') expect(answer).toBeUndefined();
  else expect(answer).toContain(opens);
});
