/*
 * Gathers the entries of today and the 180 days after it, day by day, so the result is in order of
 * date and, within a day, in the order of rankedEntries.
 */
import type { HolidayRecord } from '../../../contract/calendar';
import type { Day } from '../../../contract/values';
import { addDays } from '../../ui/dates/values';
import { bucketOf, type CalendarEntry, rankedEntries } from '../month/entries';

const daysAhead = 180;

/**
 * 2027-07-20 gives 2028-01-16. The list includes this day, hence the one added to its length.
 */
export const lastUpcomingDay = (today: Day): Day => addDays(today, daysAhead);

/** What comes within six months, today included. */
export const upcomingEntries = (today: Day, holidays: readonly HolidayRecord[]): CalendarEntry[] =>
  Array.from({ length: daysAhead + 1 }, (_, days) => rankedEntries(bucketOf(addDays(today, days), holidays))).flat();
