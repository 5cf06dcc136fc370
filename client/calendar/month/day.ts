/*
 * Fills and opens the dialogs for a day. A day with holidays goes to the holiday dialog, with the
 * personal items above the holidays; a day without them uses a simpler one. Both dialogs are
 * elements already on the page that are filled again each time, so every line is written anew,
 * scrolling is reset and the completion buttons are bound after the markup is in place.
 */
import type { HolidayRecord } from '../../../contract/calendar';
import type { Day } from '../../../contract/values';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { dayWithWeekday } from '../days';
import { holidayDetailItem } from '../model/detail-item';
import { isChinese, typeLabel } from '../model/kinds';
import { calendarPhotoFile, holidayPhoto } from '../model/texts';
import { personalItem } from '../personal/day-item';
import type { Calendar, CalendarDayItem } from '../services';
import { bindCompletionToggles } from './completion-toggles';

/** What a day holds, in one of two dialogs: with its holidays, or only what the account keeps for it. */
export function openCalendarDay(
  day: Day,
  holidays: readonly HolidayRecord[],
  personal: readonly CalendarDayItem[],
): void {
  // An empty day still opens the simple dialog, just with no items.
  if (holidays.length > 0) {
    openDetail(holidays, false, personal);
    return;
  }
  const title = $('#calendarDayTitle');
  if (title) title.textContent = dayWithWeekday(day);
  fill($('#calendarDayItems'), html`${personal.map(personalItem)}`);
  show($<HTMLDialogElement>('#calendarDayDialog'));
}

/**
 * Takes one record or a list. An empty list opens nothing, since there would be no first record to
 * take the date from.
 */
export const openDetail: Calendar['openDetail'] = (records, isCompact = false, personal = []) => {
  const holidays = isList(records) ? records : [records];
  const dialog = $<HTMLDialogElement>('#holidayDetailDialog');
  const [first, second] = holidays;
  if (!dialog || !first) return;
  const card = $('.holiday-detail-card');
  card?.classList.toggle('holiday-detail-single', !second);
  // The file name serves as the test, so the first holiday with a photo provides it, even if it
  // isn't first in the list. With none, the value is 'none'.
  card?.style.setProperty('--holiday-photo', holidayPhoto(holidays.find(calendarPhotoFile)));
  // With two holidays the title reads 同日有 2 项 and the lines for a single one are emptied; each
  // holiday then gets a heading of its own below.
  write('#holidayDetailTitleText', second ? `同日有 ${holidays.length} 项` : first.chinese_name);
  write('#holidayDetailAnniversary', second ? '' : first.anniversary_label);
  write('#holidayDetailSpanish', second || isChinese(first) ? '' : first.spanish_name);
  write('#holidayDetailDate', dayWithWeekday(first.date));
  $('#holidayDetailDate')?.setAttribute('datetime', first.date);
  // The Set keeps a label that several holidays share from being repeated.
  write('#holidayDetailType', [...new Set(holidays.map(typeLabel))].filter(Boolean).join('；'));
  fill(
    $('#holidayDetailDescription'),
    html`${personalDetailSection(personal)}
      ${holidays.map((record) => holidayDetailItem(record, isCompact, second !== undefined))}`,
  );
  show(dialog);
};

/**
 * Array.isArray alone doesn't narrow a readonly array in TypeScript, so the result type is spelled
 * out here.
 */
const isList = (records: HolidayRecord | readonly HolidayRecord[]): records is readonly HolidayRecord[] =>
  Array.isArray(records);

function personalDetailSection(items: readonly CalendarDayItem[]): Markup | false {
  if (items.length === 0) return false;
  return html`<section class="holiday-detail-personal"><h3>待办与证件到期</h3>${items.map(personalItem)}</section>`;
}

/** A line without a text takes no room. */
function write(selector: string, text = ''): void {
  const line = $(selector);
  if (!line) return;
  line.textContent = text;
  line.hidden = text === '';
}

function fill(container: HTMLElement | null, markup: Markup): void {
  if (!container) return;
  // The markup has to come first, because binding looks for the buttons inside it. The scroll
  // position would otherwise stay where the last day left it.
  setHtml(container, markup);
  container.scrollTop = 0;
  bindCompletionToggles(container);
}

function show(dialog: HTMLDialogElement | null): void {
  // A dialog that is already open just keeps its new contents; showModal can throw on one.
  if (dialog && !dialog.open) dialog.showModal();
}
