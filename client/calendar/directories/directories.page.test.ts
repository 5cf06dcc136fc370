/*
 * Draws the upcoming lists, the facts above the month and the yearly holiday lists into the real
 * page markup, with the clock held at 20 July 2027 and the holidays answered by a scripted server.
 * Tasks are put straight into the shared calendar state, so the tests set what they need before
 * drawing.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type CalendarTask, calendarPaths, type HolidayRecord } from '../../../contract/calendar';
import { json, ScriptedServer } from '../../core/requests-under-test';
import { element } from '../../ui/page-under-test';
import dialogs from '../page/dialogs.html?raw';
import panel from '../page/panel.html?raw';
import { calendar } from '../page-state';
import { renderHolidayDirectories } from './holiday-lists';
import { renderUpcomingDates } from './upcoming';

const newYear: HolidayRecord = {
  ...{ date: '2028-01-01', year: 2028, country: 'argentina', chinese_name: '元旦', short_name: '元旦' },
  ...{ spanish_name: 'Año Nuevo', subtitle: '', holiday_type: 'national', is_national_holiday: true },
  ...{ applies_holiday_pay: true, description_zh: '', source: '', updated_at: '' },
};
const once = (title: string, task_date: string): CalendarTask & { history_completion_supported: boolean } => ({
  ...{ id: title, title, recurrence_type: 'once', task_date, notes: '', start_date: '', created_at: '' },
  ...{ reopened_dates: [], history_completion_supported: true },
});

beforeEach(() => {
  // Months count from 0 here, so 6 is July. Only Date is faked; timers and promises run on as
  // usual.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2027, 6, 20, 12) });
  document.body.innerHTML = `${panel}${dialogs}`;
  const server = new ScriptedServer();
  vi.stubGlobal('fetch', server.fetch);
  // 180 days from 20 July reach into January, so both years are asked for and each needs an
  // answer.
  for (const year of [2027, 2028])
    server.answer(
      calendarPaths.holidays + year,
      json({ year, items: year === 2028 ? [newYear] : [], data_updated_at: '', bridge_days_confirmed: false }),
    );
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Entry names stand in strong elements; the closing line about where the list ends has none and
 * isn't counted.
 */
const names = (list: string): (string | null)[] =>
  [...element(list).querySelectorAll('strong')].map((name) => name.textContent);

test('what comes within 180 days is listed, into the next year, and what is due stands above the month', async () => {
  // 16 January 2028 is exactly 180 days after 20 July 2027 and still belongs to the list; the 17th
  // is day 181 and must be missing.
  calendar.tasks = [once('最后一天', '2028-01-16'), once('太远', '2028-01-17'), once('今天的事', '2027-07-20')];
  await renderUpcomingDates();
  const all = names('#calendarUpcomingFullList');
  expect([all[0], all.at(-1)]).toEqual(['今天的事', '最后一天']);
  expect(all).toContain('元旦');
  expect(names('#calendarUpcomingList')).toEqual(all.slice(0, 5));
  expect(element('#openCalendarUpcoming').hidden).toBe(false);
  expect(element('#calendarUpcomingFullList').textContent).toContain('2028年1月1日');
  const near = [...element('#calendarNearDays').children].map((fact) => fact.querySelector('dd')?.textContent);
  // In order: today, tomorrow, the next holiday after tomorrow, and the first thing still to be
  // done.
  expect(near).toEqual(['不是节假日', '不是节假日', '元旦', '今天的事']);

  element('#calendarUpcomingList button').click();
  expect(element<HTMLDialogElement>('#calendarDayDialog').open).toBe(true);
});

test('holidays are told though nobody knows yet what is to be done', async () => {
  // With the tasks unread, the facts must not claim that nothing is to be done.
  Object.assign(calendar, { tasks: [], personalLoaded: false });
  await renderUpcomingDates();
  expect(names('#calendarUpcomingFullList')).toContain('元旦');
  expect(element('#calendarNearDays').textContent).toMatch(/最近要办\s*还没有读到/);
});

test('the list says up to when it goes, where six months are more than it holds', async () => {
  // The range covers 181 days, so each of the two weekdays comes at least 25 times: 50 entries or
  // more, against the 40 that the dialog holds.
  const weekly = [1, 2].map((weekday) => ({ ...once(`${weekday}`, ''), recurrence_type: 'weekly' as const, weekday }));
  calendar.tasks = weekly;
  await renderUpcomingDates();
  const list = element('#calendarUpcomingFullList');
  const last = list.querySelector('button:last-of-type time')?.textContent;
  expect([names('#calendarUpcomingFullList').length, list.lastElementChild?.textContent]).toEqual([
    40,
    expect.stringContaining(`到 ${last} 为止`),
  ]);
});

test('a year without holidays says so, and a pressed one opens', () => {
  // The Chinese list is empty and the Argentine one has a record, so one call shows both the empty
  // text and a button to press.
  const year = { year: 1899, items: [newYear], china_items: [], data_updated_at: '', bridge_days_confirmed: false };
  renderHolidayDirectories(year);
  expect(element('#calendarChinaDirectorySummary').textContent).toBe('1899 年 · 0 个日期');
  expect(element('#calendarChinaDirectoryList').textContent).toContain('没有');
  element('#calendarArgentinaDirectoryList button').click();
  expect(element('#holidayDetailTitleText').textContent).toBe('元旦');
});
