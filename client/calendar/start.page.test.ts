import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { calendarPaths, type HolidayRecord } from '../../contract/calendar';
import { json, ScriptedServer } from '../core/requests-under-test';
import { element } from '../ui/page-under-test';
import dialogs from './page/dialogs.html?raw';
import panel from './page/panel.html?raw';
import { calendar } from './page-state';
import type { Calendar } from './services';
import { start } from './start';

const server = new ScriptedServer();
const yearPath = (year: number): string => calendarPaths.holidays + year;
const labourDay: HolidayRecord = {
  date: '2027-05-01',
  year: 2027,
  country: 'argentina',
  chinese_name: '劳动节',
  short_name: '劳动节',
  spanish_name: 'Día del Trabajo',
  subtitle: '',
  holiday_type: 'national',
  is_national_holiday: true,
  applies_holiday_pay: true,
  description_zh: '',
  source: '',
  updated_at: '',
  supermarket_tip: { goods: ['木炭', '<b>'] },
};
const published = (): Calendar => {
  const object = window.VarnoCalendar;
  if (!object || !('openDetail' in object)) throw new Error('The calendar has not started.');
  return object;
};

beforeEach(() => {
  vi.stubGlobal('fetch', server.fetch);
  server.sent.length = 0;
  for (const year of [2026, 2027, 2028])
    server.answer(
      yearPath(year),
      json({ year, items: year === 2027 ? [labourDay] : [], data_updated_at: '2026-12-01' }),
    );
  answerLists();
});
afterEach(() => {
  vi.useRealTimers();
});

const lists = [calendarPaths.tasks, calendarPaths.credentials, calendarPaths.completions];
function answerLists(): void {
  for (const path of lists) server.answer(path, json({ items: [] }));
}
const asked = (): string[] => server.sent.map(({ address }) => address);

test('payroll reads a period over the new year and shows a holiday, before the calendar was ever opened', async () => {
  document.body.innerHTML = dialogs;
  start();
  const years = await Promise.all([2026, 2027].map((year) => published().loadYear(year)));
  published().openDetail(years.flatMap(({ items }) => items)[0] ?? labourDay, true);
  const detail = element<HTMLDialogElement>('#holidayDetailDialog');
  expect([detail.open, element('#holidayDetailTitleText').textContent]).toEqual([true, '劳动节']);
  expect(detail.textContent).not.toContain('木炭');
  published().openDetail(labourDay);
  expect(element('.holiday-supermarket-tip').textContent).toContain('木炭、<b>');
  detail.close();
  expect(asked()).toEqual([yearPath(2026), yearPath(2027)]);
});

test('a press on the tab, which arrives twice, asks for everything once, and again only on another day', async () => {
  document.body.innerHTML = `<button data-tools-tab="calendar"><i>历</i></button><section id="calendar">${panel}</section>${dialogs}`;
  const pressOn = async (day: string): Promise<void> => {
    vi.setSystemTime(new Date(`${day}T12:00:00`));
    element('[data-tools-tab] i').click();
    await published().activate();
  };
  calendar.viewedMonth = '2028-01';
  await pressOn('2028-01-31');
  expect(asked().sort()).toEqual([...lists, yearPath(2028)].sort());
  await pressOn('2028-01-31');
  expect(asked()).toHaveLength(4);

  answerLists();
  await pressOn('2028-02-01');
  expect(asked().slice(4).sort()).toEqual([...lists].sort());
  expect(element('#calendarMonthTitle').textContent).toBe('2028年 二月');
});

test('a bill written down on another device is there once this one is taken up again', async () => {
  await published().activate();
  answerLists();
  const bill = {
    id: '7',
    title: '付肉款',
    notes: '',
    recurrence_type: 'monthly',
    monthly_day: 2,
    start_date: '2026-01-01',
  };
  server.answer(calendarPaths.tasks, json({ items: [bill] }));
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.waitFor(() => expect(element('#calendarGrid').textContent).toContain('付肉款'));
});

test('whoever has ticked off a bill by keyboard goes on from its day', async () => {
  const day = (): HTMLElement => element('[data-calendar-day$="-02"]');
  const opened = day();
  opened.focus();
  opened.click();
  element('#calendarDayItems .calendar-complete-button').click();
  await vi.waitFor(() => expect(opened.isConnected).toBe(false));
  element<HTMLDialogElement>('#calendarDayDialog').close();
  await vi.waitFor(() => expect(document.activeElement).toBe(day()));
});
