/*
 * Drives the attendance panel in a real browser page, with a calendar whose answers the tests give
 * by hand. A request for a year lands in `years` and stays open until it is answered or failed, so
 * a test can act while the holidays are still on their way. The panel and its listeners are set up
 * once and live through all tests, which is why the same week is drawn afresh before each of them,
 * with no holidays known. Results are read back from the controls through `readAttendanceRows`.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { HolidayRecord } from '../../../contract/calendar';
import type { PayrollAttendanceDay } from '../../../contract/payroll-settlement';
import { startWithPage } from '../../core/later-areas';
import { element } from '../../ui/page-under-test';
import rulesPanel from '../rules/panel.html?raw';
import { readAttendanceRows } from './grid';
import { applyCycleDates, loadPeriodHolidays } from './loading';
import panel from './panel.html?raw';
import { startAttendance } from './start';

type Year = { items: Partial<HolidayRecord>[] };

let years: { year: number; answer(year: Year): void; fail(error: Error): void }[] = [];
const openDetail = vi.fn();

// `startBulkTools` passes over elements that it can't find, so the markup has to be in the
// document before anything is started.
beforeAll(() => {
  startWithPage('calendar', () => {});
  document.body.innerHTML = rulesPanel + panel;
  startAttendance();
});

beforeEach(async () => {
  await page.viewport(1280, 800);
  years = [];
  const loadYear = (year: number): Promise<Year> =>
    new Promise((answer, fail) => {
      years.push({ year, answer, fail });
    });
  Object.assign(window, { VarnoCalendar: { loadYear, openDetail } });
  // Monday to Sunday: 2 April is the fourth day, so it has index 3 in `firstHalves`.
  setPeriod('2026-03-30', '2026-04-05');
  // `false` drops the rows that the test before has left, and the empty answer replaces its
  // holidays.
  await loaded(loadPeriodHolidays(false));
  years = [];
});

const malvinas = {
  date: '2026-04-02',
  is_national_holiday: true,
  short_name: '马岛<b>',
  holiday_type: 'national',
} as const;
const field = (day: string, name: string): HTMLInputElement => element(`[data-day="${day}"] [data-field="${name}"]`);
const status = (): string => element('#payrollHolidayStatus').textContent;

function setPeriod(start: string, end: string): void {
  element<HTMLInputElement>('#payrollStartDate').value = start;
  element<HTMLInputElement>('#payrollEndDate').value = end;
}

/**
 * Answers all years asked for so far with the same items. It has to wait for a request first, as
 * `loadYear` asks the calendar only after `areaReady`. A test over two years waits for both by
 * itself before it calls this.
 */
async function loaded(load: Promise<void>, ...items: Year['items']): Promise<void> {
  await vi.waitFor(() => expect(years.length).toBeGreaterThan(0));
  for (const { answer } of years.splice(0)) answer({ items });
  await load;
}

const firstHalves = (): string[] => readAttendanceRows().map(({ firstTurnoStatus }) => firstTurnoStatus);

test('what somebody types while the calendar is slow stays, and so does the cursor', async () => {
  const load = loadPeriodHolidays();
  await userEvent.selectOptions(field('2026-03-31', 'firstTurnoStatus'), 'absent');
  field('2026-04-02', 'note').focus();
  // 2 April has not been touched, so it is drawn again as a holiday, while 31 March no longer
  // reads as it was drawn and is kept. The rows stay the same elements, else the focus would be
  // lost.
  await loaded(load, malvinas);
  expect(firstHalves()).toEqual(['work', 'absent', 'work', 'holiday_off', 'work', 'work', 'fixed_paid_rest']);
  expect(document.activeElement).toBe(field('2026-04-02', 'note'));
});

test('a draft keeps its days, though the holidays for the ones before it come last', async () => {
  const opening = applyCycleDates();
  await vi.waitFor(() => expect(years).toHaveLength(1));
  // Taking the request out of `years` keeps `loaded` from answering it along with the next one.
  const [slow] = years.splice(0);
  setPeriod('2026-04-01', '2026-04-02');
  const draft = ['2026-04-01', '2026-04-02'].map(
    (date): PayrollAttendanceDay => ({
      ...{ date, weekday: 3, firstTurnoStatus: 'work', secondTurnoStatus: 'absent', plannedHours: 6, actualHours: 0 },
      ...{ lateMinutes: 15, overtimeHours: 0, makeupHours: 0.5, note: '"><b>' },
    }),
  );
  await loaded(loadPeriodHolidays(false, draft), malvinas);
  // The count of loads has moved on, so this late, empty answer must not replace the holidays of
  // the draft.
  slow?.answer({ items: [] });
  await opening;
  // The draft says weekday 3 for both days, but the weekday is reckoned from the date: 3 for
  // Wednesday, 1 April, and 4 for the day after.
  expect(readAttendanceRows()).toEqual(draft.map((day, index) => ({ ...day, weekday: 3 + index })));
  expect(element('[data-day="2026-04-02"]').className).toContain('national');
});

test('nothing of the settlement before stays, even if the page is opened anew before the holidays have come', async () => {
  field('2026-03-31', 'lateMinutes').value = '45';
  // Not awaited on purpose: its rows are removed at once, before the second load asks to keep what
  // is there. That one finds only fresh rows.
  void applyCycleDates();
  await loaded(loadPeriodHolidays(true));
  expect(readAttendanceRows().some(({ lateMinutes }) => lateMinutes > 0)).toBe(false);
});

test('days of older periods, with one status for all of it, open as usual ones with their hours', async () => {
  // `attendanceDay` doesn't read `status`, so both halves fall back to the usual status of the
  // day, here that of a holiday.
  const wholeDay = { date: '2026-04-02', status: 'absent', plannedHours: 6, lateMinutes: 5 };
  await loaded(loadPeriodHolidays(false, [wholeDay]), malvinas);
  const day = readAttendanceRows().find(({ date }) => date === wholeDay.date);
  expect(day).toMatchObject({ firstTurnoStatus: 'holiday_off', plannedHours: 6, lateMinutes: 5 });
});

test('without the calendar the days can be filled in, with the holidays that were known', async () => {
  await loaded(loadPeriodHolidays(), malvinas);
  const load = loadPeriodHolidays(false);
  await vi.waitFor(() => expect(years).toHaveLength(1));
  // A failed load leaves `periodHolidays` alone, so the rows drawn when it began still go by the
  // answer before.
  years[0]?.fail(new Error('没有网络'));
  await load;
  expect(status()).toBe('节假日读取失败：没有网络');
  expect(firstHalves()[3]).toBe('holiday_off');
});

test('holidays of both years are marked, and tell about themselves', async () => {
  setPeriod('2026-12-20', '2027-01-05');
  const load = loadPeriodHolidays(false);
  await vi.waitFor(() => expect(years.map(({ year }) => year)).toEqual([2026, 2027]));
  const newYear = { ...malvinas, date: '2027-01-01' };
  // Both years get both records; `holidaysByDate` keeps one for each date, which leaves two
  // buttons enabled.
  await loaded(load, { ...malvinas, date: '2026-12-25' }, newYear);
  expect(element('#payrollHolidayMonthTitle').textContent).toBe('2026年12月 · 本期节假日');
  expect(document.querySelectorAll('#payrollHolidayCalendar button:enabled')).toHaveLength(2);
  // Strip buttons have no `data-day` around them, so this presses the badge in the row.
  element('[data-day="2027-01-01"] [data-payroll-holiday]').click();
  expect(openDetail).toHaveBeenCalledWith(newYear, true);
});

test('too long a period says so, and leaves the range for many days as it was', async () => {
  // 31 days of January, 28 of February and 4 of March make 63, one more than allowed. The message
  // takes the place of the rows, and the fields for many days are not reached.
  setPeriod('2026-01-01', '2026-03-04');
  await loaded(loadPeriodHolidays());
  expect(element('#payrollAttendanceBody').textContent).toBe('一次最多生成 62 天。');
  expect(element<HTMLInputElement>('#payrollBulkEnd').value).toBe('2026-04-05');
  expect(readAttendanceRows()).toEqual([]);
});

test('many days are set at once; an open end sets none', () => {
  element<HTMLSelectElement>('#payrollBulkStatus').value = 'unpaid_leave';
  const [end, set] = [element<HTMLInputElement>('#payrollBulkEnd'), element('#applyPayrollBulk')];
  // No date is less than or equal to an empty text, so the range holds no day.
  end.value = '';
  set.click();
  expect(firstHalves()).not.toContain('unpaid_leave');
  end.value = '2026-03-31';
  set.click();
  // Counted from Monday as 0, 4 is Friday: 3 April in this week.
  element<HTMLSelectElement>('#payrollBulkWeekday').value = '4';
  element('#applyPayrollWeekday').click();
  const days = readAttendanceRows().filter(({ secondTurnoStatus }) => secondTurnoStatus === 'unpaid_leave');
  expect(days.map(({ date }) => date)).toEqual(['2026-03-30', '2026-03-31', '2026-04-03']);
});

test('Enter and the arrows lead through the days, on the phone through the fields of one', async () => {
  field('2026-03-30', 'lateMinutes').focus();
  // Down to 31 March and 1 April, then up twice to where it began. The arrows must not step the
  // numbers as a browser does by itself, or 20 and 30 would not stay.
  await userEvent.keyboard('10{Enter}20{ArrowDown}30{ArrowUp}{ArrowUp}');
  expect(readAttendanceRows().map(({ lateMinutes }) => lateMinutes)).toEqual([10, 20, 30, 0, 0, 0, 0]);
  expect(document.activeElement).toBe(field('2026-03-30', 'lateMinutes'));
  await page.viewport(390, 844);
  await userEvent.keyboard('{Enter}');
  expect(document.activeElement).toBe(field('2026-03-30', 'overtimeHours'));
});

test('a day shows no more hours than it has', async () => {
  await userEvent.fill(field('2026-03-30', 'overtimeHours'), '90');
  // The number is bounded once the field is left, by the field's own `max`.
  await userEvent.tab();
  expect(readAttendanceRows()[0]?.overtimeHours).toBe(24);
  expect(field('2026-03-30', 'overtimeHours').value).toBe('24');
});
