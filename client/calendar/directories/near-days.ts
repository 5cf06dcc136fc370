/*
 * Writes four facts above the month: today, tomorrow, the next holiday after those, and the first
 * open task or credential. It reads nothing itself and takes the first match in what it is given,
 * so holidays and entries must both come in order of date.
 */
import type { HolidayRecord } from '../../../contract/calendar';
import type { Day } from '../../../contract/values';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { addDays } from '../../ui/dates/values';
import { separator, weekdayNames, weekdayOf } from '../days';
import { eventName, isChinese, shortTypeLabel } from '../model/kinds';
import { type CalendarEntry, entryName } from '../month/entries';
import { isPersonalKnown } from '../personal/loading';
import { distance, shortDay } from './distance';

/** Above the month: is it a holiday today or tomorrow, when is the next one, and what must be done first. */
export function renderNearDays(
  today: Day,
  holidays: readonly HolidayRecord[],
  entries: readonly CalendarEntry[],
): void {
  // Chinese festivals are left out: they don't count as days off here.
  const daysOff = holidays.filter((record) => !isChinese(record) && record.date >= today);
  const tomorrow = addDays(today, 1);
  // Today and tomorrow have their own facts, so on 20 July the search begins with the 22nd.
  const next = daysOff.find(({ date }) => date > tomorrow);
  const duty = entries.find((entry) => entry.kind !== 'holiday' && !entry.item.completed);
  // A day passed as its own "today" loses its year: 2028-01-01 reads "1月1日". Without an open duty,
  // the text tells apart "nothing to do" and "not read yet".
  setHtml(
    $('#calendarNearDays'),
    html`${nearDay('今天', today, daysOff)}
      ${nearDay('明天', tomorrow, daysOff)}
      ${figure('再下一个节假日', next ? eventName(next) : '六个月内没有', next && `${shortDay(next.date, next.date)}${separator}${weekdayNames[weekdayOf(next.date)]}`)}
      ${figure('最近要办', duty ? entryName(duty) : isPersonalKnown() ? '没有待办' : '还没有读到', duty && `${shortDay(duty.date, duty.date)}${separator}${distance(duty.date, today)}`)}`,
  );
}

function nearDay(name: string, day: Day, daysOff: readonly HolidayRecord[]): Markup {
  const dayOff = daysOff.find(({ date }) => date === day);
  return figure(
    `${name}${separator}${weekdayNames[weekdayOf(day)]}`,
    dayOff ? eventName(dayOff) : '不是节假日',
    dayOff ? shortTypeLabel(dayOff) : shortDay(day, day),
    dayOff !== undefined,
  );
}

const figure = (caption: string, value: string, note: string | undefined, isDayOff = false): Markup =>
  html`<div class="${isDayOff && 'day-off'}"><dt>${caption}</dt><dd class="two-lines">${value}</dd><dd class="note">${note}</dd></div>`;
