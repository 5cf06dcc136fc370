/*
 * Checks on which days a task occurs, how its rhythm reads, and when an occurrence counts as done.
 * Both tables vary one base task and pass everything in, so neither needs a server or a page.
 */
import { expect, test } from 'vitest';
import type { CalendarTask } from '../../../contract/calendar';
import { calendarCompletionKey, calendarTaskOccurrenceCompleted } from './completion';
import { taskOccursOn } from './occurrences';
import { recurrenceText } from './tasks';

/**
 * Created at noon in Buenos Aires on 20 March 2025. Without a start of its own, that day divides
 * earlier occurrences from later ones.
 */
const task = (facts: Partial<CalendarTask>): CalendarTask => ({
  id: '17',
  title: '电费',
  recurrence_type: 'monthly',
  notes: '',
  start_date: '',
  created_at: '2025-03-20T15:00:00Z',
  reopened_dates: [],
  ...facts,
});

// Each row has the facts, the expected words, days on which the task occurs and days on which it
// doesn't.
test.each([
  [{ monthly_day: 31 }, '每月 31 号', ['2027-01-31', '2027-03-31'], ['2027-02-28', '2027-04-30']],
  [{ monthly_day: 29 }, '每月 29 号', ['2028-02-29'], ['2027-02-28', '2027-03-01']],
  [
    { recurrence_type: 'yearly', task_date: '2024-02-29' },
    '每年 2 月 29 日',
    ['2020-02-29', '2028-02-29'],
    ['2027-02-28', '2027-03-01'],
  ],
  [{ recurrence_type: 'weekly', weekday: 7 }, '每周星期日', ['2027-01-03'], ['2027-01-02', '2027-01-04']],
  [{ recurrence_type: 'weekly', weekday: 1 }, '每周星期一', ['2027-01-04'], ['2027-01-03']],
  [
    { recurrence_type: 'once', task_date: '2027-01-02' },
    '2027/01/02 · 星期六 · 仅一次',
    ['2027-01-02'],
    ['2028-01-02'],
  ],
] as const)('%j: "%s"', (facts, words, days, otherDays) => {
  // Read as local time late in the evening: in Buenos Aires it is already the next day in UTC, so
  // a day taken from UTC would fail here.
  const occursOn = (day: string): boolean => taskOccursOn(task(facts), new Date(`${day}T23:30:00`));
  expect(recurrenceText(task(facts))).toBe(words);
  expect([days.map(occursOn), otherDays.map(occursOn)]).toEqual([days.map(() => true), otherDays.map(() => false)]);
});

const keys = (...days: string[]): Set<string> => new Set(days.map((day) => calendarCompletionKey('task', '17', day)));
/**
 * Without this flag, the rule about occurrences before the start is never reached.
 */
const monthly = { ...task({ monthly_day: 8 }), history_completion_supported: true };

// After the title come the bill, the day, the days ticked off, the days reopened and the expected
// answer. An unknown creation time makes the start empty, and no day sorts before that.
test.each([
  ['before the task existed', monthly, '2025-03-08', [], [], true],
  ['since then', monthly, '2025-04-08', [], [], false],
  ['before, and reopened', monthly, '2025-03-08', [], ['2025-03-08'], false],
  ['ticked off', monthly, '2025-04-08', ['2025-04-08'], [], true],
  ['with a start of its own', { ...monthly, start_date: '2025-05-01' }, '2025-04-08', [], [], true],
  // In Buenos Aires it was still the 7th.
  ['on the day it was made', { ...monthly, created_at: '2025-04-08T01:00:00Z' }, '2025-04-08', [], [], false],
  ['made at an unknown time', { ...monthly, created_at: '' }, '2025-03-08', [], [], false],
  ['where none can be reopened', { ...monthly, history_completion_supported: false }, '2025-03-08', [], [], false],
  ['weekly', { ...monthly, recurrence_type: 'weekly' as const }, '2025-03-08', [], [], false],
])('a monthly bill %s', (_title, bill, day, completed, undone, isDone) => {
  expect(calendarTaskOccurrenceCompleted(bill, day, keys(...completed), keys(...undone))).toBe(isDone);
});
