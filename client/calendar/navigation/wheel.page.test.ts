/*
 * Opens the year and month wheels in a laid-out page, scrolls or presses them, and checks the
 * selection and the month that is shown after confirming. The stylesheets are loaded because the
 * wheels are read from heights and positions. Scrolling takes effect only in a later frame, so the
 * tests wait before they look.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { calendarPaths } from '../../../contract/calendar';
import { json, ScriptedServer } from '../../core/requests-under-test';
import { provide } from '../../core/services';
import { element, nextFrame } from '../../ui/page-under-test';
import { renderCalendarMonth } from '../month/grid';
import dialogs from '../page/dialogs.html?raw';
import panel from '../page/panel.html?raw';
import '../../ui/look/components.css';
import './wheel.css';
import { calendar } from '../page-state';
import { shiftCalendarMonth } from './months';
import { bindCalendarWheels, confirmCalendarWheel, openCalendarWheel } from './wheel';

beforeEach(() => {
  document.body.innerHTML = `${panel}${dialogs}`;
  const server = new ScriptedServer();
  vi.stubGlobal('fetch', server.fetch);
  // Confirming a wheel reads the chosen year, so the years that the tests go to need an answer.
  for (const year of [1900, 2035, 2100])
    server.answer(
      calendarPaths.holidays + year,
      json({ year, items: [], data_updated_at: '', bridge_days_confirmed: false }),
    );
  provide({ renderCalendarMonth, renderHolidayDirectories: () => {}, renderUpcomingDates: async () => {} });
  calendar.personalLoaded = true;
  bindCalendarWheels(new AbortController().signal);
});

const selected = (): string | null => element('#calendarWheelSelection').textContent;
const row = (column: string, value: number): HTMLElement => element(`${column} [data-wheel-value="${value}"]`);

test('the wheels open on the viewed month and reach from 1900 to 2100', async () => {
  calendar.viewedMonth = '2035-11';
  openCalendarWheel();
  // The wheels are put in place and read in the frame after the dialog opens; before it the
  // selection isn't filled in.
  await nextFrame();
  expect(selected()).toBe('2035年 11月');
  element('#calendarYearWheel').scrollTop = 0;
  element('#calendarMonthWheel').scrollTop = 0;
  await vi.waitFor(() => expect(selected()).toBe('1900年 1月'));
  await confirmCalendarWheel();
  expect(element('#calendarMonthTitle').textContent).toBe('1900年 一月');
  // December 1899 lies outside the offered range, so the viewed month stays as it was.
  await shiftCalendarMonth(-1);
  expect(calendar.viewedMonth).toBe('1900-01');

  openCalendarWheel();
  await nextFrame();
  // Far beyond the end: the browser stops at the last row, 2100. The month wheel keeps the January
  // it was opened on.
  element('#calendarYearWheel').scrollTop = 1e6;
  await vi.waitFor(() => expect(selected()).toBe('2100年 1月'));
});

test('a pressed year counts before the wheel has come there', async () => {
  calendar.viewedMonth = '1900-01';
  openCalendarWheel();
  await nextFrame();
  row('#calendarYearWheel', 2035).click();
  // Confirmed while the smooth scroll may still be under way, so the pressed row has to count and
  // not the one in the middle.
  await confirmCalendarWheel();
  expect(calendar.viewedMonth).toBe('2035-01');
});
