/*
 * Holds the map of holidays by day that the rows and the grid read too, and draws it as a strip of
 * day buttons. Whoever replaces the map has to redraw the grid and the strip afterwards, as
 * nothing here watches it. A press leads back to the record through the date in
 * `data-payroll-holiday`, which strip buttons and row badges share.
 */
import type { HolidayRecord } from '../../../contract/calendar';
import type { Day } from '../../../contract/values';
import { $, html, type Markup, setHtml } from '../../core/dom';
import type { Holidays } from './days';
import { daysOfPeriod, type Period, periodProblem, shortDay, weekdayName } from './period';

/** The holidays of the period, as they were read last. */
export let periodHolidays: Holidays = new Map();

/**
 * Importing modules can't assign to `periodHolidays`, but they see the new map as soon as it is
 * set here.
 */
export function replacePeriodHolidays(holidays: Holidays): void {
  periodHolidays = holidays;
}

/** Which colour the day has. */
export const holidayKind = (record: HolidayRecord): string => (record.is_national_holiday ? 'national' : 'other');

export function holidayBadge(record: HolidayRecord): string {
  if (record.is_national_holiday) return '法定假日';
  return record.holiday_type === 'tourism_non_working' ? '桥假' : '非工作日';
}

/** Every day of the period; those with a holiday tell about it when pressed. */
export function renderHolidayStrip(): void {
  const period = shownPeriod();
  const title = $('#payrollHolidayMonthTitle');
  const strip = $('#payrollHolidayCalendar');
  // With an invalid or too long period the strip keeps what it showed before.
  if (periodProblem(period) || !title || !strip) return;
  const [year, month] = period.start.split('-').map(Number);
  title.textContent = `${year}年${month}月 · 本期节假日`;
  setHtml(strip, html`${daysOfPeriod(period).map(stripDay)}`);
}

function stripDay(day: Day): Markup {
  const record = periodHolidays.get(day);
  // An empty short name gives way to the Chinese one; a day without a record shows its weekday.
  const name = record ? record.short_name || record.chinese_name : weekdayName(day);
  return html`<button type="button" class="${record && holidayKind(record)}" data-payroll-holiday="${day}" ${record ? '' : 'disabled'}
    ><b>${shortDay(day)}</b><span>${name}</span></button>`;
}

export function shownPeriod(): Period {
  const dateIn = (selector: string): string => $<HTMLInputElement>(selector)?.value ?? '';
  return { start: dateIn('#payrollStartDate'), end: dateIn('#payrollEndDate') };
}

export function openPressedHoliday({ target }: Event): void {
  // The press may land on the text inside a button, so the button is looked for from there
  // outwards.
  const pressed = target instanceof Element ? target.closest<HTMLElement>('[data-payroll-holiday]') : null;
  const record = periodHolidays.get(pressed?.dataset.payrollHoliday ?? '');
  const calendar = window.VarnoCalendar;
  if (record && calendar && 'openDetail' in calendar) calendar.openDetail(record, true);
}
