/*
 * Checks the rules for single days without a page: which record counts for a date, what a day
 * usually is, which hours it gets and what is pointed out about it. Records come from `record`,
 * rules from `normalizePayrollRules`, so a case names only what it changes. Days go through
 * `attendanceDay`, which fills in the rest.
 */
import { expect, test } from 'vitest';
import type { HolidayRecord } from '../../../contract/calendar';
import type { DayStatus, PayrollRules } from '../../../contract/payroll-settlement';
import { normalizePayrollRules } from '../settlement/rules';
import { attendanceDay, differences, holidaysByDate, ordinaryHolidays, usualStatus } from './days';

const record = (date: string, is_national_holiday: boolean, short_name: string): HolidayRecord => ({
  ...{ date, is_national_holiday, short_name, year: 2026, country: 'argentina', chinese_name: '', spanish_name: '' },
  ...{ subtitle: '', holiday_type: is_national_holiday ? 'national' : 'non_working', applies_holiday_pay: true },
  ...{ description_zh: '', source: '', updated_at: '' },
});
const rules = normalizePayrollRules();
const malvinas = record('2026-04-02', true, '马岛');
const maundyThursday = record('2026-04-02', false, '圣周四');

// Both orders are needed: the national record must neither be overwritten by a later one nor be
// kept out by an earlier one.
test.each([[[malvinas, maundyThursday]], [[maundyThursday, malvinas]]])(
  'a national holiday stays one beside another record of its day',
  (records) => {
    expect(holidaysByDate(records).get('2026-04-02')).toBe(malvinas);
  },
);

// Rest weekdays count from Monday as 0, so 3 is Thursday. A national holiday comes before a weekly
// rest, while another kind of holiday leaves the day as work.
test.each<[string, string, Partial<PayrollRules>, DayStatus]>([
  ['a Thursday', '2026-04-09', {}, 'work'],
  ['a Sunday', '2026-04-05', {}, 'fixed_paid_rest'],
  ['a Sunday', '2026-04-05', { fixedRestPaid: false }, 'fixed_unpaid_rest'],
  ['a Monday that is free every week', '2026-04-06', { fixedRestWeekdays: [0] }, 'fixed_paid_rest'],
  ['a national holiday', '2026-04-02', {}, 'holiday_off'],
  ['a national holiday on a free weekday', '2026-04-02', { fixedRestWeekdays: [3] }, 'holiday_off'],
  ['a day on which some work', '2026-04-03', {}, 'work'],
])('%s, %s, with %o is %s', (_, day, rules, status) => {
  const holidays = holidaysByDate([malvinas, maundyThursday, record('2026-04-03', false, '桥假')]);
  expect(usualStatus(day, holidays, normalizePayrollRules(rules))).toBe(status);
});

// One half is enough to name the day: `holiday_work` beside `work` still has a half at the
// ordinary wage. An absent half has no work to pay.
test.each<[DayStatus, DayStatus, string[]]>([
  ['holiday_off', 'holiday_off', []],
  ['holiday_work', 'absent', []],
  ['holiday_work', 'work', ['2026-04-02']],
  ['overtime', 'overtime', ['2026-04-02']],
])('a national holiday of %s and %s is one paid as an ordinary day: %o', (firstTurnoStatus, secondTurnoStatus, odd) => {
  const days = ['2026-04-02', '2026-04-03'].map((date) =>
    attendanceDay(date, 'work', rules, { date, firstTurnoStatus, secondTurnoStatus }),
  );
  // 3 April has the same halves but is never named, as its record isn't a national one.
  expect(ordinaryHolidays(days, holidaysByDate([malvinas, record('2026-04-03', false, '桥假')]))).toEqual(odd);
});

test('hours come from the halves that somebody was there, unless they are known', () => {
  const date = '2026-04-06';
  const hoursOf = (earlier: object) => attendanceDay(date, 'work', rules, { date, ...earlier }).actualHours;
  // Both halves present give 2 / 2 of the standard 8 hours, one gives 1 / 2 of them. A known 0 is
  // kept, since only a missing value is reckoned anew.
  expect(hoursOf({})).toBe(8);
  expect(hoursOf({ secondTurnoStatus: 'absent' })).toBe(4);
  expect(hoursOf({ actualHours: 0 })).toBe(0);
});

// Two equal halves are named once, without saying which half; a single differing half is named
// with its side. Actual hours are not pointed out, even when they are 3 instead of 8.
test.each([
  [{}, []],
  [{ firstTurnoStatus: 'absent', secondTurnoStatus: 'absent' }, ['缺勤']],
  [{ secondTurnoStatus: 'paid_leave', overtimeHours: 1.5 }, ['下半带薪休假', '加班 1,5 h']],
  [{ actualHours: 3, note: '盘点' }, ['盘点']],
] as const)('of %o stands out %o', (earlier, special) => {
  const date = '2026-04-06';
  expect(differences(attendanceDay(date, 'work', rules, { date, ...earlier }), 'work')).toEqual(special);
});
