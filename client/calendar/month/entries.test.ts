/*
 * Checks the order in which the entries of a day are listed: personal items, then Argentine
 * holidays, then Chinese days by type. One test covers the rank of each kind, the other the
 * sorting of a whole day.
 */
import { expect, test } from 'vitest';
import type { HolidayRecord } from '../../../contract/calendar';
import type { CalendarDayItem } from '../services';
import { type CalendarEntry, calendarItemRank, rankedEntries } from './entries';

/**
 * The casts leave out fields that ranking doesn't read; a function that needs more of them would
 * get undefined.
 */
const holiday = (country: HolidayRecord['country'], holiday_type: HolidayRecord['holiday_type']): HolidayRecord =>
  ({ country, holiday_type, is_national_holiday: holiday_type === 'national', date: '2027-02-06' }) as HolidayRecord;
const entry = (item: HolidayRecord): CalendarEntry => ({ kind: 'holiday', date: item.date, item });
const item = (kind: 'task' | 'credential'): CalendarDayItem => ({ kind, date: '2027-02-06' }) as CalendarDayItem;

// The dates are empty because rank depends on kind, country, type and the national flag alone.
test.each([
  [{ kind: 'task', date: '', item: item('task') } as const, 0],
  [{ kind: 'credential', date: '', item: item('credential') } as const, 0],
  [entry(holiday('argentina', 'national')), 1],
  [entry(holiday('argentina', 'tourism_non_working')), 2],
  [entry(holiday('china', 'china_remembrance')), 3],
  [entry(holiday('china', 'china_traditional')), 4],
  [entry(holiday('china', 'china_solar_term')), 5],
])('%o has rank %i', (ranked, rank) => {
  expect(calendarItemRank(ranked)).toBe(rank);
});

// Task and credential both rank 0 and stay as given, which relies on the sort being stable. The
// solar term, rank 5, is passed in first and still ends up behind the national holiday, rank 1.
test('what has the same rank keeps its order', () => {
  const holidays = [holiday('china', 'china_solar_term'), holiday('argentina', 'national')];
  const entries = rankedEntries({ holidays, personal: [item('task'), item('credential')] });
  expect(entries.map(({ kind, item }) => (kind === 'holiday' ? item.country : kind))).toEqual([
    'task',
    'credential',
    'argentina',
    'china',
  ]);
});
