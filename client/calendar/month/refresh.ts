import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import { showUnreadLine } from '../../ui/look/unread';
import { showStatusLine } from '../../ui/notices/status-line';
import { separator } from '../days';
import { loadYear, unreadYear } from '../model/years';
import { calendar } from '../page-state';
import { personalReady } from '../personal/loading';
import { refreshCredentialReminders } from '../personal/reminders';
import type { CalendarYear } from '../services';

const pauseAfterFailureMs = 10_000;
let repeating: ReturnType<typeof setTimeout> | undefined;

interface RefreshOptions {
  showReminder?: boolean;
  /** It goes on by itself: until the answer the line below the month keeps its words. */
  isRepeated?: boolean;
}

/**
 * Shows the viewed month at once as far as it is known, reads what is missing and adds it. Never fails: the line below
 * the month says what went wrong.
 */
export async function refreshCalendar({
  showReminder = false,
  isRepeated = false,
}: RefreshOptions = {}): Promise<void> {
  clearTimeout(repeating);
  const viewed = Number(calendar.viewedMonth.slice(0, 4));
  // Whoever has gone on to another year gets that one's answer.
  const isCurrent = holdCurrent(() => calendar.viewedMonth.slice(0, 4));
  showMonth(calendar.year?.year === viewed ? calendar.year : unreadYear(viewed));
  if (!isRepeated) setStatus('正在读取阿根廷官方节假日与中国传统节日…');
  const holidays = loadYear(viewed).then((year) => {
    if (isCurrent()) showMonth(year);
    return year;
  });
  const personal = personalReady(showReminder).then(() => {
    if (isCurrent() && calendar.year) showMonth(calendar.year);
  });
  try {
    const [year] = await Promise.all([holidays, untilTold(personal)]);
    if (isCurrent()) await services.renderUpcomingDates();
    await personal;
    if (!isCurrent()) return;
    if (showReminder) refreshCredentialReminders(true);
    setStatus(freshness(year));
  } catch (error) {
    if (isCurrent()) tellFailure(error, { showReminder, isRepeated });
  }
}

/** The holidays are shown, whatever becomes of the tasks. */
const untilTold = (reading: Promise<void>): Promise<void> => reading.catch(() => {});

let listedYear: CalendarYear | undefined;

function showMonth(year: CalendarYear): void {
  calendar.year = year;
  services.renderCalendarMonth(year);
  // Whoever reads in them keeps his place.
  if (year !== listedYear) services.renderHolidayDirectories(year);
  listedYear = year;
}

/** What is missing comes by itself once the line is back, as long as somebody looks. */
function tellFailure(error: unknown, { showReminder, isRepeated }: RefreshOptions): void {
  const status = errorStatus(error);
  const isRefused = status >= 400 && status < 500;
  // Drawn anew, the line would be read out again, and its key slip away from under the finger.
  if (!isRepeated) {
    const missing = `节假日和待办还没有全部读到${isRefused ? '' : '，恢复后会自动补上'}`;
    setStatus('', true);
    showUnreadLine($('#calendarStatus'), missing, error, () => refreshCalendar({ showReminder }));
  }
  for (const place of document.querySelectorAll('#calendar [data-calendar-awaited]')) {
    if (place.matches('.bone')) place.replaceWith('—');
    else place.textContent = '还没有读到';
  }
  if (!isRefused) repeating = setTimeout(() => repeat(showReminder), pauseAfterFailureMs);
}

function repeat(showReminder = false): void {
  if ($('#calendar')?.checkVisibility()) void refreshCalendar({ showReminder, isRepeated: true });
}

const setStatus = (text: string, isError = false): void => showStatusLine($('#calendarStatus'), text, isError);

function freshness({ data_updated_at, bridge_days_confirmed }: CalendarYear): string {
  const bridgeDays = bridge_days_confirmed ? '本年度阿根廷桥假已核对' : '阿根廷桥假待官方公布后补充';
  return `数据更新：${data_updated_at.slice(0, 10)}${separator}${bridgeDays}`;
}
