import type { Month } from '../../../contract/values';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { showStatusLine } from '../../ui/notices/status-line';
import { separator } from '../days';
import { loadYear } from '../model/years';
import { calendar } from '../page-state';
import { personalReady } from '../personal/loading';
import { refreshCredentialReminders } from '../personal/reminders';
import type { CalendarYear } from '../services';

let shownMonth: Month | undefined;

/** Reads what the viewed month needs and draws it. Never fails: the line below the month says what went wrong. */
export async function refreshCalendar({ showReminder = false } = {}): Promise<void> {
  const month = calendar.viewedMonth;
  // Whoever has gone on to another year gets that one's answer.
  const isCurrent = holdCurrent(() => calendar.viewedMonth.slice(0, 4));
  setStatus('正在读取阿根廷官方节假日与中国传统节日…');
  try {
    const [year] = await Promise.all([loadYear(month.slice(0, 4)), personalReady(showReminder)]);
    if (!isCurrent()) return;
    await showYear(year);
    if (!isCurrent()) return;
    if (showReminder) refreshCredentialReminders(true);
    setStatus(freshness(year));
  } catch (error) {
    if (!isCurrent()) return;
    // The month that is still on show: from there the user goes on, and doesn't jump over the one that failed.
    if (shownMonth) calendar.viewedMonth = shownMonth;
    setStatus(error instanceof Error ? error.message : String(error), true);
  }
}

async function showYear(year: CalendarYear): Promise<void> {
  calendar.year = year;
  shownMonth = calendar.viewedMonth;
  services.renderCalendarMonth(year);
  services.renderHolidayDirectories(year);
  await services.renderUpcomingDates();
}

const setStatus = (text: string, isError = false): void => showStatusLine($('#calendarStatus'), text, isError);

function freshness({ data_updated_at, bridge_days_confirmed }: CalendarYear): string {
  const bridgeDays = bridge_days_confirmed ? '本年度阿根廷桥假已核对' : '阿根廷桥假待官方公布后补充';
  return `数据更新：${data_updated_at.slice(0, 10)}${separator}${bridgeDays}`;
}
