/*
 * Holds the reckoned holidays against dates written out by hand, and checks over 1900 to 2100 what
 * must be true of each year. yearHolidays works from tables and the year alone, so no clock or
 * database is set up. The last test ties the list of the law to the client's photos.
 */
import { expect, test } from 'vitest';
import { argentinaPhotos } from '../../client/calendar/texts/photos';
import { holidaysOfLaw } from './holiday-law';
import { yearHolidays } from './holidays';

/**
 * Without the year, and in the order of yearHolidays, which is by date.
 */
const daysOfKind = (year: number, kind: string): string[] =>
  yearHolidays(year)
    .items.filter(({ holiday_type }) => holiday_type === kind)
    .map(({ date }) => date.slice(5));

/** Good Friday, and the holidays of 17 June, 17 August, 12 October and 20 November, as each year's calendar had them. */
test.each([
  [2018, '03-30', '06-17', '08-20', '10-15', '11-19'],
  [2019, '04-19', '06-17', '08-17', '10-12', '11-18'],
  [2020, '04-10', '06-15', '08-17', '10-12', '11-23'],
  [2021, '04-02', '06-21', '08-16', '10-11', '11-20'],
  // A Friday whose Monday was a holiday already.
  [2022, '04-15', '06-17', '08-15', '10-10', '11-20'],
  [2023, '04-07', '06-17', '08-21', '10-16', '11-20'],
  [2024, '03-29', '06-17', '08-17', '10-12', '11-18'],
  // By decree on a Friday.
  [2025, '04-18', '06-16', '08-17', '10-10', '11-24'],
  [2026, '04-03', '06-15', '08-17', '10-12', '11-23'],
  [2027, '03-26', '06-21', '08-16', '10-11', '11-20'],
])('%i keeps its movable holidays on the days that were published', (year, ...published) => {
  // The ^ belongs to Viernes Santo alone; the other words may stand anywhere in the name. The
  // items come sorted by date, so the columns above have to follow the course of the year.
  const movable = /^Viernes Santo|Güemes|San Martín|Diversidad|Soberanía/;
  const { items } = yearHolidays(year);
  expect(items.filter((day) => movable.test(day.spanish_name)).map(({ date }) => date.slice(5))).toEqual(published);
});

test('2026 has all its days in order, each of its kind', () => {
  // 17 June 2026 is a Wednesday and goes back to Monday the 15th; 20 November is a Friday and goes
  // on to the 23rd.
  expect(daysOfKind(2026, 'national')).toEqual([
    ...['01-01', '02-16', '02-17', '03-24', '04-02', '04-03', '05-01', '05-25', '06-15', '06-20'],
    ...['07-09', '08-17', '10-12', '11-23', '12-08', '12-25'],
  ]);
  // The same date is among the national days too: Jueves Santo and the Malvinas day meet, and both
  // records stay.
  expect(daysOfKind(2026, 'non_working')).toEqual(['04-02']);
  expect(daysOfKind(2026, 'tourism_non_working')).toEqual(['03-23', '07-10', '12-07']);
  expect(yearHolidays(2026).bridge_days_confirmed).toBe(true);
});

test('bridge days are Mondays and Fridays that were decreed, and years without a decree say so', () => {
  for (let year = 1900; year <= 2100; year += 1) {
    const { items, bridge_days_confirmed } = yearHolidays(year);
    const bridges = items.filter(({ holiday_type }) => holiday_type === 'tourism_non_working');
    expect(bridges).toHaveLength(bridge_days_confirmed ? 3 : 0);
    // A date without a time is read as UTC, so the weekday has to be asked in UTC as well; 1 is
    // Monday and 5 is Friday.
    for (const { date } of bridges) expect([1, 5]).toContain(new Date(date).getUTCDay());
    // The law's 16 entries make 17 days, as Carnaval has two.
    expect(items.length).toBe(year < 2018 ? 0 : 17 + bridges.length);
  }
});

// Here the reckoned moon is 28 and 29, and easterOf takes one off. Without that both Easters would
// come a week later.
test.each([
  [2049, '2049-04-16'],
  [2076, '2076-04-17'],
])('Easter of %i is one of the moon’s two exceptions', (year, friday) => {
  expect(yearHolidays(year).items.find(({ short_name }) => short_name === '受难日')?.date).toBe(friday);
});

test('pages have a photo for each holiday', () => {
  // All bridge days share one photo, under a name that is not in the list of the law.
  const names = [...holidaysOfLaw.map(({ spanish_name }) => spanish_name), 'Día no laborable con fines turísticos'];
  expect(Object.keys(argentinaPhotos).sort()).toEqual(names.sort());
});
