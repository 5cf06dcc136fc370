/*
 * Checks the date arithmetic behind the picker, which works on text rather than on `Date` objects.
 * A moment always has day and time, while values and limits have the form of their input, so the
 * cases cover the way from value to moment and back, and then limits, ranges and months.
 */
import { expect, test } from 'vitest';
import {
  baseBounds,
  clamped,
  type DateFormat,
  dateValue,
  isWithin,
  leadingDays,
  momentOf,
  movedToMonth,
  narrowed,
} from './values';

const now = '2026-03-09T18:30:45';
const date: DateFormat = { type: 'date', seconds: false };
const month: DateFormat = { type: 'month', seconds: false };
const time: DateFormat = { type: 'time', seconds: false };
const minutes: DateFormat = { type: 'datetime-local', seconds: false };
const seconds: DateFormat = { type: 'datetime-local', seconds: true };

// What the value lacks is filled in: a time takes its day from `now`, and a day gets midnight. An
// impossible day such as 29 February 2023 counts as no value and gives way to today.
test.each<[DateFormat, string, string]>([
  [date, '2024-02-29', '2024-02-29T00:00:00'],
  [date, '2023-02-29', '2026-03-09T00:00:00'],
  [date, '', '2026-03-09T00:00:00'],
  [month, '2025-11', '2025-11-01T00:00:00'],
  [time, '07:05', '2026-03-09T07:05:00'],
  [seconds, '2025-11-02T07:05:09', '2025-11-02T07:05:09'],
])('an input of %o with %j opens on %s', (format, value, moment) => {
  expect(momentOf(value, format, now)).toBe(moment);
});

test.each([
  [date, '2026-03-09'],
  [month, '2026-03'],
  [time, '18:30'],
  [minutes, '2026-03-09T18:30'],
  [seconds, '2026-03-09T18:30:45'],
])('%o is written as %s', (format, value) => {
  // Cut, not rounded: 18:30:45 without seconds is 18:30.
  expect(dateValue(now, format)).toBe(value);
});

// For 2026 the limits are 2016 to 2031. A value from 2012 pulls the lower one back to the start of
// its own year.
test.each([
  ['ten years back and five ahead', month, {}, '2016-01', '2031-12'],
  ['wider limits change nothing', month, { min: '2000-01', max: '2100-12' }, '2016-01', '2031-12'],
  ['narrower ones do', date, { min: '2026-02-03', max: '2026-03-09' }, '2026-02-03', '2026-03-09'],
  ['the value that stands there can be kept', date, { value: '2012-05-20' }, '2012-01-01', '2031-12-31'],
  ['a time has the limits of its input alone', time, { min: '08:00' }, '08:00', ''],
])('%s', (_, format, input, min, max) => {
  expect(baseBounds(format, { value: '', min: '', max: '', ...input }, 2026)).toEqual({ min, max });
});

test('the other end of a range only ever narrows', () => {
  const bounds = { min: '2026-01-01', max: '2026-03-31' };
  expect(narrowed(bounds, { max: '2026-03-10' }).max).toBe('2026-03-10');
  expect(narrowed(bounds, { max: '2026-04-10' }).max).toBe('2026-03-31');
  // An empty limit is open, so the other end simply takes its place.
  expect(narrowed({ min: '', max: '' }, { min: '08:00' })).toEqual({ min: '08:00', max: '' });
});

test('a limit without seconds means the full minute', () => {
  const bounds = { min: '2026-03-09T10:00', max: '2026-03-09T12:00' };
  expect(isWithin('2026-03-09T10:00:00', bounds)).toBe(true);
  // The limit 12:00 stands for 12:00:00, so one second later is already outside.
  expect(isWithin('2026-03-09T12:00:01', bounds)).toBe(false);
  expect(clamped('2026-03-09T09:59:59', seconds, bounds)).toBe('2026-03-09T10:00:00');
  // For a time only the clock is held to the limit; the day stays in the moment.
  expect(clamped('2026-03-09T18:30:00', time, { min: '', max: '17:15' })).toBe('2026-03-09T17:15:00');
});

// A day that the target month lacks becomes its last one, in leap years the 29th; other days and
// the time stay.
test.each([
  ['2026-01-31T10:00:00', '2026-02', date, '2026-02-28T10:00:00'],
  ['2024-01-31T10:00:00', '2024-02', date, '2024-02-29T10:00:00'],
  ['2026-01-05T10:00:00', '2026-02', date, '2026-02-05T10:00:00'],
])('%s moved to %s stays in that month', (moment, target, format, result) => {
  expect(movedToMonth(moment, target, format)).toBe(result);
});

test('weeks start on Monday', () => {
  // The counts are the empty places before the first: 1 June 2026 is a Monday, 1 March a Sunday
  // and 1 January a Thursday.
  expect(['2026-06', '2026-03', '2026-01'].map(leadingDays)).toEqual([0, 6, 3]);
});
