/*
 * Checks that a schedule keeps just the day of its own recurrence, and that the note appears for
 * rare days.
 */
import { expect, test } from 'vitest';
import { rareDayNote, scheduleOf } from './schedule';

/**
 * All four days are filled in at once, so a field that leaked into another recurrence would fail
 * `toEqual`.
 */
const chosen = { monthlyDay: '31', weekday: '7', yearlyDate: '2000-02-29', onceDate: '2027-03-08' };

test.each([
  ['monthly', { recurrence_type: 'monthly', monthly_day: 31 }, '没有 31 号的月份不会提醒。'],
  ['weekly', { recurrence_type: 'weekly', weekday: 7 }, ''],
  ['yearly', { recurrence_type: 'yearly', task_date: '2000-02-29' }, '2月29日只在闰年提醒。'],
  ['once', { recurrence_type: 'once', task_date: '2027-03-08' }, ''],
])('a %s task says only its own day, and when that day is rare', (recurrence, schedule, note) => {
  expect(scheduleOf(recurrence, chosen)).toEqual(schedule);
  expect(rareDayNote(scheduleOf(recurrence, chosen))).toBe(note);
});
