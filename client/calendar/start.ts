import { $ } from '../core/dom';
import { provide } from '../core/services';
import { everyMidnight } from '../ui/dates/midnight';
import { publishRecording } from './audio/recording';
import { publishConfetti } from './celebration/confetti';
import { today } from './days';
import { renderHolidayDirectories } from './directories/holiday-lists';
import { renderUpcomingDates } from './directories/upcoming';
import { chinaEventsForYear } from './model/china-events';
import { eventName, isVisibleCalendarHoliday, typeKey, typeLabel } from './model/kinds';
import { calendarPhotoFile, detailDescription, detailNarrative, isArgentinaReligiousHoliday } from './model/texts';
import { holidaysForMonth, loadYear } from './model/years';
import { openDetail } from './month/day';
import { renderCalendarMonth } from './month/grid';
import { refreshCalendar } from './month/refresh';
import { setupCalendarPage } from './navigation/setup';
import { calendar } from './page-state';
import { calendarCompletionKey, calendarTaskOccurrenceCompleted } from './personal/completion';
import { credentialNoteHtml } from './personal/credentials';
import { reloadCalendarPersonal } from './personal/loading';
import { taskOccursOn } from './personal/occurrences';
import { credentialReminderTitle, expiryFromDuration } from './personal/validity';

/**
 * Holidays, bills and permits. Payroll uses what is published here before the page was ever opened.
 *
 * - `page/` The page itself
 * - `month/` The month with its days, and what a day holds
 * - `navigation/` From month to month, by key, wheel, finger and keyboard
 * - `model/` Which days are holidays, in Argentina and in China, and when does the Chinese New Year fall?
 * - `texts/` What is a holiday about, and what does it mean for a shop?
 * - `directories/` What comes next, and all holidays of a year
 * - `personal/` What the shop has to do and which of its papers run out: when, and is it done?
 * - `forms/` Writing down such a task or paper, and changing it
 * - `choice/` What each option of those forms means, before it is chosen
 * - `pickers/` Dates that a plain date picker can't tell, such as a day of every year or how long a permit holds
 * - `audio/` A shop's year, told aloud to music
 * - `celebration/` Paper flies when something is done
 */
export function start(): void {
  provide({ renderCalendarMonth, renderHolidayDirectories, renderUpcomingDates });
  window.VarnoCalendar = {
    loadYear,
    holidaysForMonth,
    chinaEventsForYear,
    calendarPhotoFile,
    detailDescription,
    detailNarrative,
    isArgentinaReligiousHoliday,
    taskOccursOn,
    calendarCompletionKey,
    calendarTaskOccurrenceCompleted,
    credentialReminderTitle,
    credentialNoteHtml,
    expiryFromDuration,
    isVisibleCalendarHoliday,
    openDetail,
    typeLabel,
    typeKey,
    eventName,
    activate,
  };
  document.addEventListener('click', ({ target }) => {
    if (target instanceof Element && target.closest('[data-tools-tab="calendar"]')) void activate();
  });
  document.addEventListener('visibilitychange', readWhatOthersWrote);
  everyMidnight(showNewDay);
  publishConfetti();
  publishRecording();
  setupCalendarPage();
}

/** Bills are written down on one device and looked up on another, which was put aside meanwhile. */
function readWhatOthersWrote(): void {
  if (!document.hidden && calendar.year) reloadCalendarPersonal().catch(() => {});
}

let entering: Promise<void> | null = null;

/** One press on the calendar's tab comes here twice: from the tools, and from the page's own click. */
function activate(): Promise<void> {
  entering ??= enter().finally(() => {
    entering = null;
  });
  return entering;
}

async function enter(): Promise<void> {
  setupCalendarPage();
  followToday();
  await refreshCalendar({ showReminder: true });
}

/** Where it hangs open in the office: whoever comes in the next morning looks, and presses nothing. */
function showNewDay(): void {
  if (!$('#calendar')?.checkVisibility()) return;
  followToday();
  void refreshCalendar();
}

let lastDay = today();

/** Tills leave their page open for weeks. */
function followToday(): void {
  const day = today();
  if (day === lastDay) return;
  if (calendar.viewedMonth === lastDay.slice(0, 7)) calendar.viewedMonth = day.slice(0, 7);
  // How long permits still hold is reckoned by the server, for the day on which it is asked.
  calendar.personalLoaded = false;
  lastDay = day;
}
