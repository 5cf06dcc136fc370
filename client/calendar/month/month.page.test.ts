/*
 * Runs the drawn month, the day dialogs and the reading of a year against the page's real markup,
 * with a scripted server in place of fetch. The tests draw a built year directly with
 * `renderCalendarMonth`, or go through `refreshCalendar`, which reaches the same function as a
 * provided service. Both work on the shared `calendar` object, so the setup before each test puts
 * back the state that these tests change. Answers that a test holds open let it look at the page
 * between a request and its reply.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { type CalendarTask, calendarPaths, type HolidayRecord } from '../../../contract/calendar';
import { json, refusal, ScriptedServer } from '../../core/requests-under-test';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import dialogs from '../page/dialogs.html?raw';
import panel from '../page/panel.html?raw';
import { calendar } from '../page-state';
import type { CalendarYear } from '../services';
import { openDetail } from './day';
import { openPressedDay, renderCalendarMonth, tapGuard } from './grid';
import { refreshCalendar } from './refresh';

/**
 * Due on the 8th of each month since 2020, so it falls on 2027-02-08, the day that the holidays
 * below share. The angle brackets show that a title arrives as text: read as markup, they would be
 * gone from the label.
 */
const bill: CalendarTask = {
  ...{ id: '17', title: '<电费>', recurrence_type: 'monthly', monthly_day: 8, notes: '' },
  ...{ start_date: '2020-01-01', created_at: '', reopened_dates: [] },
};
/**
 * `facts` is spread last and so wins over every default, even over the year taken from the date.
 */
const holiday = (date: string, facts: Partial<HolidayRecord> = {}): HolidayRecord => ({
  ...{ date, year: Number(date.slice(0, 4)), country: 'argentina', chinese_name: '狂欢节', short_name: '狂欢节' },
  ...{ spanish_name: 'Carnaval', subtitle: '', holiday_type: 'national', is_national_holiday: true },
  ...{ applies_holiday_pay: true, description_zh: '', source: '', updated_at: '' },
  ...facts,
});
/**
 * The year stays 2027 whatever the items say. A test that loads another one has to overwrite it,
 * as `refreshCalendar` compares it with the viewed month.
 */
const yearOf = (items: HolidayRecord[] = [], china_items: HolidayRecord[] = []): CalendarYear => ({
  ...{ year: 2027, data_updated_at: '2026-12-01T00:00:00Z', bridge_days_confirmed: false },
  ...{ items, china_items },
});

let server: ScriptedServer;

beforeEach(() => {
  // The section is needed around the panel: a failed refresh looks for awaited places inside
  // `#calendar`, and the repeat runs only while that element is visible.
  document.body.innerHTML = `<section id="calendar">${panel}</section>${dialogs}`;
  // The page's setup doesn't run here, so the grid gets its click listener by hand. The markup is
  // new for each test, so none is bound twice.
  element('#calendarGrid').addEventListener('click', openPressedDay);
  server = new ScriptedServer();
  vi.stubGlobal('fetch', server.fetch);
  provide({ renderCalendarMonth, renderHolidayDirectories: () => {}, renderUpcomingDates: async () => {} });
  // Changed in place, because the modules under test hold this same object.
  Object.assign(calendar, { personalLoaded: true, tasks: [], year: null, viewedMonth: '2027-02' });
  calendar.completedKeys = new Set();
  calendar.undoneKeys = new Set();
  // A test that broke off with the guard still set would otherwise make the next one's presses
  // count for nothing.
  tapGuard.until = 0;
});

const day = (date: string): HTMLElement => element(`[data-calendar-day="${date}"]`);
const press = (selector: string): void => element(selector).click();

// Weeks begin on Monday. February 2027 starts on one and needs no empty cell, August 2027 starts
// on a Sunday and needs six, and February 2028 starts on a Tuesday in a leap year.
test.each([
  ['2027-02', 0, 28, '2027年 二月'],
  ['2027-08', 6, 31, '2027年 八月'],
  ['2028-02', 1, 29, '2028年 二月'],
])('%s has %i empty days before its %i', (month, before, days, title) => {
  calendar.viewedMonth = month;
  renderCalendarMonth(yearOf());
  // The first seven children are the weekday names. Without them, the index of the first real day
  // equals the number of empty cells.
  const cells = [...element('#calendarGrid').children].slice(7);
  expect(cells.findIndex((cell) => cell.matches('[data-calendar-day]'))).toBe(before);
  expect([cells.length - before, element('#calendarMonthTitle').textContent]).toEqual([days, title]);
});

test('a day names two things and counts the others; one with nothing opens nothing', () => {
  calendar.tasks = [{ ...bill, history_completion_supported: true }];
  // With an empty `short_name`, these two have to be named by `chinese_name`.
  const festivals = ['春节', '元宵节'].map((chinese_name) =>
    holiday('2027-02-08', { ...{ country: 'china', holiday_type: 'china_traditional', short_name: '' }, chinese_name }),
  );
  renderCalendarMonth(yearOf([holiday('2027-02-08')], festivals));
  const full = day('2027-02-08');
  expect([...full.querySelectorAll('.calendar-label')].map((label) => label.textContent)).toEqual(['<电费>', '狂欢节']);
  // Four entries share the day: the bill, one holiday and two festivals. Two have labels, so two
  // are left to count.
  expect(full.querySelector('.calendar-more')?.textContent).toBe('还有 2 项');
  expect(full.ariaLabel).toBe('2027/02/08 · 星期一，<电费>，狂欢节，春节，元宵节');

  // Two presses that must open nothing, for different reasons: this day has no entries, and the
  // full one is pressed while the guard lies a minute ahead.
  day('2027-02-09').click();
  tapGuard.until = Date.now() + 60_000;
  full.click();
  expect(document.querySelector('dialog[open]')).toBeNull();
  tapGuard.until = 0;
  full.click();
  // One holiday and two festivals make three; the bill isn't counted in the title and stands under
  // its own heading.
  expect(element('#holidayDetailTitle').textContent).toBe('同日有 3 项');
  expect(element('#holidayDetailDescription').textContent).toContain('待办与证件到期');
});

test('payroll opens a holiday with its Spanish name, and without what to stock', () => {
  // The goods are given on purpose: their absence from the text then shows that they were left
  // out, not that there were none.
  openDetail(holiday('2027-02-08', { supermarket_tip: { goods: ['木炭'] } }), true);
  expect(element('#holidayDetailTitle').textContent).toBe('狂欢节Carnaval');
  expect(element('#holidayDetailDescription').textContent).not.toContain('木炭');
});

test('the answer for a year that is no longer viewed is dropped', async () => {
  // Does nothing until the request for 2031 comes in; then it becomes the function that settles
  // that request.
  let answerLate = (_reply: Response): void => {};
  const reply = (year: number) => json({ ...yearOf([holiday(`${year}-03-01`)]), year });
  server.answer(`${calendarPaths.holidays}2031`, () => new Promise<Response>((resolve) => (answerLate = resolve)));
  server.answer(`${calendarPaths.holidays}2032`, reply(2032));
  calendar.viewedMonth = '2031-03';
  // Not awaited, since it hangs on the open answer while the user goes on to 2032.
  const first = refreshCalendar();
  calendar.viewedMonth = '2032-03';
  await refreshCalendar();
  // 2032 is already on show. The late year finds another one viewed, so neither the month nor the
  // status line may change.
  answerLate(reply(2031));
  await first;
  expect([calendar.year?.year, element('#calendarMonthTitle').textContent]).toEqual([2032, '2032年 三月']);
  expect(element('#calendarStatus').textContent).toBe('数据更新：2026-12-01 · 阿根廷桥假待官方公布后补充');
});

test('a month is there at once, and what could not be read comes once the server answers', async () => {
  // Only the timeouts are faked, so that the ten seconds before a repeat can be skipped.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const status = element('#calendarStatus');
  const year = json({ ...yearOf([holiday('2034-01-05')]), year: 2034 });
  const failure = (): Response => refusal(503, '', '稍后再试');
  // Used up in this order: the opening fails, the pressed button fails too, and the repeat that
  // comes by itself gets the year.
  server.answer(`${calendarPaths.holidays}2034`, failure(), failure(), year);
  calendar.viewedMonth = '2034-01';
  const opening = refreshCalendar();
  // Checked before anything is awaited: the month is drawn from an unread year in the same call.
  expect([element('#calendarMonthTitle').textContent, day('2034-01-31').isConnected]).toEqual(['2034年 一月', true]);
  await opening;
  // A 503 is no refusal of the 4xx kind, so the line promises to go on by itself.
  expect([status.className, status.textContent]).toEqual([
    expect.stringContaining('error'),
    expect.stringMatching(/恢复后会自动补上：稍后再试/),
  ]);
  expect(element('.calendar-side').textContent).not.toContain('近期重要日期…');
  press('#calendarStatus button');
  await expect.poll(() => status.textContent).toContain('稍后再试');
  // As long as `pauseAfterFailureMs`; a shorter step would leave the repeat waiting.
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  await expect.poll(() => status.textContent).toContain('数据更新');
  expect(day('2034-01-05').textContent).toContain('狂欢节');
});

test('a tick shows at once wherever the bill stands, and is taken back when it cannot be saved', async () => {
  const alert = vi.fn(async () => true);
  window.LumatraDialog = { alert, confirm: alert, close: () => {} };
  calendar.tasks = [{ ...bill, history_completion_supported: true }];
  calendar.year = yearOf([holiday('2027-02-08')]);
  renderCalendarMonth(calendar.year);
  day('2027-02-08').click();
  // Puts the same bill into the other dialog as well, so that a tick has two places to keep in
  // step.
  const copy = element('#holidayDetailDescription .calendar-day-detail').cloneNode(true);
  element('#calendarDayItems').append(copy);
  // Reads each toggle in the document, so the length of the list also tells in how many places the
  // bill stands.
  const states = (): (string | null)[] =>
    [...document.querySelectorAll('.calendar-complete-button')].map((toggle) => toggle.getAttribute('aria-pressed'));

  let refuse = (_reply: Response): void => {};
  // The first save stays open until the test refuses it; the second succeeds.
  server.answer(calendarPaths.completions, () => new Promise<Response>((resolve) => (refuse = resolve)), json({}));
  press('#holidayDetailDescription .calendar-complete-button');
  // Pressed again while the first save is under way: it neither turns the tick back nor sends a
  // second request.
  press('#holidayDetailDescription .calendar-complete-button');
  expect([states(), server.sent.length]).toEqual([['true', 'true'], 1]);
  element<HTMLDialogElement>('#holidayDetailDialog').close();
  // Opened anew before the answer, the dialog must still show the tick that is waiting to be
  // saved.
  day('2027-02-08').click();
  expect(states()).toEqual(['true', 'true']);
  refuse(refusal(500, '', '没有保存'));
  await vi.waitFor(() => expect(alert).toHaveBeenCalledOnce());
  expect(states()).toEqual(['false', 'false']);
  // The toggle can be pressed again after the failure, and carries the server's words as its
  // title.
  expect(element<HTMLButtonElement>('.calendar-complete-button')).toMatchObject({ title: '没有保存', disabled: false });

  press('#holidayDetailDescription .calendar-complete-button');
  await vi.waitFor(() => expect(day('2027-02-08').querySelector('.calendar-personal-alert')).toBeNull());
  expect(states()).toEqual(['true', 'true']);
});
