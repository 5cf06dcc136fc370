/*
 * Reads the holidays of the years that the next 180 days touch, joins them with the personal
 * entries and draws the result three times: as facts above the month, as a short list beside it
 * and as a longer one in the dialog. Drawing starts only when every year has arrived, so a failed
 * reading leaves the page as it was. Each drawn item opens the holiday's detail or the day of the
 * task or credential.
 */
import type { Day } from '../../../contract/values';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { today } from '../days';
import { loadYear, mergedYearHolidays } from '../model/years';
import { openCalendarDay, openDetail } from '../month/day';
import { type CalendarEntry, entryClass, entryName } from '../month/entries';
import { distance, shortDay } from './distance';
import { renderNearDays } from './near-days';
import { lastUpcomingDay, upcomingEntries } from './upcoming-entries';

const inList = 5;
const inDialog = 40;

/** Draws what comes within six months, beside the month and in its dialog. Fails when a year can't be read. */
export async function renderUpcomingDates(): Promise<void> {
  if (!$('#calendarUpcomingList')) return;
  const day = today();
  // The set keeps a single year from being read twice: from 10 January both ends lie in the same
  // year, from 20 July they don't.
  const years = new Set([day.slice(0, 4), lastUpcomingDay(day).slice(0, 4)]);
  // The results keep the order of the years whichever arrives first, so the earlier year's
  // holidays stay in front for renderNearDays.
  const holidays = (await Promise.all([...years].map(loadYear))).flatMap(mergedYearHolidays);
  const entries = upcomingEntries(day, holidays);
  renderNearDays(day, holidays, entries);
  drawEntries('#calendarUpcomingList', entries.slice(0, inList), day);
  drawEntries('#calendarUpcomingFullList', entries.slice(0, inDialog), day);
  // Must follow the drawing, which replaces the content of the list. The last entry shown is
  // number 40, at index 39.
  if (entries.length > inDialog) sayWhereListEnds(entries[inDialog - 1]);
  const more = $('#openCalendarUpcoming');
  // With five entries or fewer, the dialog would show nothing more than the short list does.
  if (more) more.hidden = entries.length <= inList;
}

function drawEntries(selector: string, entries: readonly CalendarEntry[], day: Day): void {
  const list = $(selector);
  setHtml(
    list,
    entries.length > 0
      ? html`${entries.map((entry, index) => upcomingDateItem(entry, index, day))}`
      : html`<p class="muted">未来六个月没有重要提醒。</p>`,
  );
  for (const item of list?.querySelectorAll<HTMLElement>('[data-upcoming-index]') ?? []) {
    // The index counts in the slice that was drawn, which starts with the first entry in both
    // lists.
    const entry = entries[Number(item.dataset.upcomingIndex)];
    if (entry) item.addEventListener('click', () => openEntry(entry));
  }
}

/** Else nobody would miss the holidays after it. */
function sayWhereListEnds(last: CalendarEntry | undefined): void {
  const line = document.createElement('p');
  line.className = 'muted';
  line.textContent = `这里只列最近 ${inDialog} 项，到 ${last && shortDay(last.date, last.date)} 为止；更晚的请翻看月历。`;
  $('#calendarUpcomingFullList')?.append(line);
}

function upcomingDateItem(entry: CalendarEntry, index: number, day: Day): Markup {
  // Holidays can't be completed, so the kind is asked first.
  const isDone = entry.kind !== 'holiday' && entry.item.completed;
  return html`<button class="calendar-list-item calendar-upcoming-item ${entryClass(entry)}${isDone && ' completed'}" type="button"
      data-upcoming-index="${index}">
      <time datetime="${entry.date}">${shortDay(entry.date, day)}</time>
      <strong>${entryName(entry)}</strong>
      <small>${isDone ? '已完成' : distance(entry.date, day)}</small>
    </button>`;
}

function openEntry(entry: CalendarEntry): void {
  if (entry.kind === 'holiday') openDetail(entry.item);
  else openCalendarDay(entry.date, [], [entry.item]);
}
