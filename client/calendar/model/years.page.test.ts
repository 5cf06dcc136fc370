/*
 * Tests how a year is loaded, shared and merged, against a scripted server in place of fetch. The
 * loader remembers years for as long as its module lives, so the two tests use different years;
 * with the same one, the second would get the first one's answer.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { HolidayRecord } from '../../../contract/calendar';
import { json, refusal, ScriptedServer } from '../../core/requests-under-test';
import { holidaysForMonth, loadYear, mergedYearHolidays } from './years';

const server = new ScriptedServer();
const pathOf = (year: number): string => `/api/calendar/holidays/${year}`;
const holiday = (date: string, holiday_type: string): Partial<HolidayRecord> => ({
  date,
  country: 'argentina',
  holiday_type: holiday_type as HolidayRecord['holiday_type'],
  is_national_holiday: holiday_type === 'national',
});

beforeEach(() => vi.stubGlobal('fetch', server.fetch));

test('a year is asked for once, whoever needs it, and again only when that failed', async () => {
  // The first request is refused and the second succeeds.
  server.answer(pathOf(2026), refusal(503, '', '节假日暂时无法读取。'), json({ year: 2026, items: [] }));
  // A number and a text must lead to the same entry, hence one request for both calls and the same
  // object later on.
  const both = await Promise.allSettled([loadYear(2026), loadYear('2026')]);
  expect(both.map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  expect(server.to(pathOf(2026))).toHaveLength(1);
  const [payroll, calendar] = await Promise.all([loadYear(2026), loadYear('2026')]);
  expect(payroll).toBe(calendar);
  expect(await loadYear(2026)).toBe(payroll);
  expect(server.to(pathOf(2026))).toHaveLength(2);
});

test('the holidays of both countries stand together in order; what payroll alone needs stays out', async () => {
  const items = [holiday('2027-03-25', 'non_working'), holiday('2027-02-08', 'national')];
  server.answer(pathOf(2027), json({ year: 2027, items }));
  const year = await loadYear(2027);
  const dates = mergedYearHolidays(year).map(({ date }) => date);
  // The national day of 8 February falls between the Chinese new year on the 6th and 元宵节, fourteen
  // days later.
  expect(dates.slice(0, 5)).toEqual(['2027-02-04', '2027-02-05', '2027-02-06', '2027-02-08', '2027-02-20']);
  expect(dates).not.toContain('2027-03-25');
  // Month 2 is March, counted from zero. This list isn't filtered by visibility, so the
  // non-working day is there.
  expect(holidaysForMonth(year, 2027, 2).map(({ date }) => date)).toEqual(['2027-03-25']);
});
