/*
 * Fills the two holiday lists of a year, the Chinese and the Argentine, each with a count in its
 * summary. Both go through renderHolidayDirectory, which writes the items as markup and then ties
 * each button to its record by the index written into it. A pressed button opens the detail of
 * that record.
 */
import type { HolidayRecord } from '../../../contract/calendar';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { separator, weekdayNames, weekdayOf } from '../days';
import {
  byDateAndKind,
  eventTitle,
  isChinese,
  isVisibleCalendarHoliday,
  shortTypeLabel,
  typeKey,
} from '../model/kinds';
import { calendarPhotoFile, holidayPhoto } from '../model/texts';
import { openDetail } from '../month/day';
import { calendar } from '../page-state';
import type { CalendarYear } from '../services';

/** All days of the viewed year, a list for each country. They open and close as the user leaves them. */
export function renderHolidayDirectories({ year, items, china_items, is_unread }: CalendarYear): void {
  // A year that is 0 or no number falls back to the year of the month in view.
  const shownYear = Number(year) || Number(calendar.viewedMonth.slice(0, 4));
  // filter makes a new array, so sorting leaves the loaded year as it was; the Chinese items are
  // copied for the same reason. Dates written year first sort rightly as text.
  const argentine = items.filter(isVisibleCalendarHoliday).sort((one, other) => one.date.localeCompare(other.date));
  renderHolidayDirectory(
    '#calendarChinaDirectory',
    [...china_items].sort(byDateAndKind),
    shownYear,
    '这一年没有中国节日数据。',
  );
  // The Argentine list then keeps what it showed, instead of saying that the year has no holidays.
  if (is_unread) return;
  renderHolidayDirectory('#calendarArgentinaDirectory', argentine, shownYear, '这一年还没有阿根廷节假日数据。');
}

function renderHolidayDirectory(id: string, records: readonly HolidayRecord[], year: number, emptyText: string): void {
  const summary = $(`${id}Summary`);
  if (summary) summary.textContent = `${year} 年${separator}${records.length} 个日期`;
  const list = $(`${id}List`);
  setHtml(
    list,
    records.length > 0 ? html`${records.map(holidayDirectoryItem)}` : html`<p class="muted">${emptyText}</p>`,
  );
  for (const item of list?.querySelectorAll<HTMLElement>('[data-calendar-directory-index]') ?? []) {
    // The index counts in this very array, so records must be sorted before they are handed over,
    // not between drawing and binding.
    const record = records[Number(item.dataset.calendarDirectoryIndex)];
    if (record) item.addEventListener('click', () => openDetail(record));
  }
}

function holidayDirectoryItem(record: HolidayRecord, index: number): Markup {
  const { date, subtitle, spanish_name, supermarket_tip } = record;
  const key = typeKey(record);
  const hasPhoto = calendarPhotoFile(record) !== '';
  // Falsy for Chinese days, for days that aren't national holidays and where no goods are named;
  // the stock line is then not built.
  const goods = !isChinese(record) && record.is_national_holiday && supermarket_tip?.goods.filter(Boolean).join('、');
  const second = isChinese(record) ? subtitle : spanish_name;
  return html`<button class="calendar-list-item calendar-holiday-directory-item ${key} type-${key}${hasPhoto && ' has-holiday-photo'}"
      type="button" data-calendar-directory-index="${index}" ${hasPhoto && html`style="--holiday-photo: ${holidayPhoto(record)}"`}>
      <time datetime="${date}">${date.slice(5).replace('-', '/')}<small>${weekdayNames[weekdayOf(date)]}</small></time>
      <b>${eventTitle(record)}</b>
      <small ${second === spanish_name && html`lang="es"`}>${second || shortTypeLabel(record)}</small>
      ${goods && html`<small class="calendar-stock">备货：${goods}</small>`}
      <em>${shortTypeLabel(record)}</em>
    </button>`;
}
