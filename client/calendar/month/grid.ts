import type { Day } from '../../../contract/values';
import { $, html, setHtml } from '../../core/dom';
import { daysInMonth, leadingDays } from '../../ui/dates/values';
import { dayFrom, monthNames, today } from '../days';
import { mergedYearHolidays } from '../model/years';
import { calendar } from '../page-state';
import type { CalendarYear } from '../services';
import { openCalendarDay } from './day';
import { dayCell } from './day-cell';
import { bucketOf, type DayBucket } from './entries';

let shownDays: ReadonlyMap<Day, DayBucket> = new Map();

/** The one whose dialog is open. */
let openedDay: Day | undefined;

/** Taps on days don't count before this moment: the end of a swipe is none. */
export const tapGuard = { until: 0 };

export function renderCalendarMonth(year: CalendarYear): void {
  const grid = $('#calendarGrid');
  const month = calendar.viewedMonth;
  const [yearNumber, monthNumber] = [Number(month.slice(0, 4)), Number(month.slice(5))];
  const title = $('#calendarMonthTitle');
  if (title) title.textContent = `${yearNumber}年 ${monthNames[monthNumber - 1]}`;
  if (!grid) return;
  const holidays = mergedYearHolidays(year);
  const days = Array.from({ length: daysInMonth(month) }, (_, index) => dayFrom(yearNumber, monthNumber, index + 1));
  shownDays = new Map(days.map((day) => [day, bucketOf(day, holidays)]));
  const focused = grid.contains(document.activeElement) ? focusedDay() : undefined;
  setHtml(
    grid,
    html`${[...'一二三四五六日'].map((name) => html`<span class="calendar-weekday" aria-hidden="true">${name}</span>`)}
      ${Array.from({ length: leadingDays(month) }, () => html`<span class="calendar-day-empty"></span>`)}
      ${[...shownDays].map(([day, bucket]) => dayCell(day, bucket))}`,
  );
  // One stop for the tab key; inside, the arrow keys lead on.
  const stop = [focused, today(), days[0]].find((day) => day !== undefined && shownDays.has(day));
  const cell = stop && cellOf(stop);
  if (!cell) return;
  cell.tabIndex = 0;
  if (focused) cell.focus({ preventScroll: true });
}

const cellOf = (day: Day): HTMLElement | null => $(`#calendarGrid [data-calendar-day="${day}"]`);

/** The day that has the keyboard's focus. */
export const focusedDay = (): Day | undefined =>
  document.activeElement instanceof HTMLElement ? document.activeElement.dataset.calendarDay : undefined;

/** Of the month on show. */
export function focusCalendarDay(day: Day): void {
  const cell = cellOf(day);
  if (!cell) return;
  for (const other of document.querySelectorAll<HTMLElement>('#calendarGrid [data-calendar-day]')) other.tabIndex = -1;
  cell.tabIndex = 0;
  cell.focus();
}

export function openPressedDay({ target }: Event): void {
  const cell = target instanceof Element && target.closest<HTMLElement>('[data-calendar-day]');
  const day = cell ? cell.dataset.calendarDay : undefined;
  const bucket = day && shownDays.get(day);
  if (!bucket || Date.now() < tapGuard.until || bucket.holidays.length + bucket.personal.length === 0) return;
  openedDay = day;
  openCalendarDay(day, bucket.holidays, bucket.personal);
}

/** The browser does it by itself, unless something was ticked off: then the days have been drawn anew meanwhile. */
export function returnToOpenedDay(): void {
  if (openedDay) focusCalendarDay(openedDay);
  openedDay = undefined;
}
