/*
 * Checks the expiry worked out from a duration, and the words for the time that a credential has
 * left.
 */
import { expect, test } from 'vitest';
import type { CalendarCredential } from '../../../contract/calendar';
import { credentialReminderTitle, expiryFromDuration, remainingTime } from './validity';

// Months are added first, then days. One year and three months from 30 November 2024 lead to
// February 2026, cut to the 28th; one more day gives 1 March. Negative numbers and words count as
// 0, and 1.9 as 1.
test.each([
  ['2024-01-31', 0, 1, 0, '2024-02-29'],
  ['2024-02-29', 1, 0, 0, '2025-02-28'],
  ['2024-11-30', '1', '3', '1', '2026-03-01'],
  ['2024-01-31', -1, 'x', 1.9, '2024-02-01'],
  ['2024-01-31', 0, 0, 0, ''],
  ['2024-02-31', 1, 0, 0, ''],
  ['', 1, 0, 0, ''],
])('from %j, %s years, %s months and %s days end on %j', (issued, years, months, days, expiry) => {
  expect(expiryFromDuration(issued, years, months, days)).toBe(expiry);
});

/**
 * Has no `remaining_minutes`, so the words come from the days unless a case adds minutes.
 */
const credential = (facts: Partial<CalendarCredential>): CalendarCredential => ({
  id: '1',
  name: '健康证',
  issued_date: '2026-01-02',
  expiry_date: '2027-01-02',
  issued_time: '',
  expiry_time: '',
  remind_days: 7,
  notes: '',
  remaining_days: 3,
  is_expired: false,
  progress_percent: 99,
  reminder_due: true,
  calendar_date: '2027-01-02',
  ...facts,
});

// 1560 minutes are 1440 and 120, thus 1 day and 2 hours. The title goes by `remaining_days` alone
// and still says 3.
test.each([
  [{ remaining_minutes: 1560 }, '剩余 1 天 2 小时', '健康证还有3天到期'],
  [{ remaining_minutes: -61, is_expired: true, remaining_days: -1 }, '已过期 1 小时 1 分钟', '健康证已过期1天'],
  [{ remaining_minutes: 0, remaining_days: 0 }, '现在到期', '健康证今天到期'],
  [{ remaining_minutes: 0, is_expired: true, remaining_days: 0, name: '' }, '已过期', '证件今天到期'],
  [{ remaining_days: 0 }, '今天到期', '健康证今天到期'],
  [{ remaining_days: 12 }, '剩余 12 天', '健康证还有12天到期'],
  [{ remaining_days: -2, is_expired: true }, '已过期 2 天', '健康证已过期2天'],
])('%j reads "%s"', (facts, remaining, title) => {
  expect([remainingTime(credential(facts)), credentialReminderTitle(credential(facts))]).toEqual([remaining, title]);
});
