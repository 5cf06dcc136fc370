import type { PayrollAttendanceDay } from '../../../contract/payroll-settlement';
import type { CalendarYear } from '../../calendar/services';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { areaReady } from '../../core/later-areas';
import { deviceTime, isDay } from '../../ui/dates/values';
import { showStatusLine } from '../../ui/notices/status-line';
import { cycleLabels, keyOf } from '../settlement/tables';
import { type EarlierDay, holidaysByDate, ordinaryHolidays } from './days';
import { refreshAttendanceGrid, renderAttendanceGrid } from './grid';
import { periodHolidays, renderHolidayStrip, replacePeriodHolidays, shownPeriod } from './holidays';
import { cyclePeriod, shortDay } from './period';

let loads = 0;
/** Those of the days on screen have been read. */
let areHolidaysKnown = false;

/**
 * Shows the days of the period at once, as `renderAttendanceGrid` does, and marks its holidays when they have come. A
 * load that another one has followed changes nothing any more.
 */
export async function loadPeriodHolidays(keepRows = true, restored: readonly EarlierDay[] = []): Promise<void> {
  loads += 1;
  areHolidaysKnown = false;
  const isCurrent = holdCurrent(() => loads);
  renderAttendanceGrid(keepRows, restored);
  const { start, end } = shownPeriod();
  if (!isDay(start) || !isDay(end)) return;
  showStatus('正在核对阿根廷官方节假日…');
  try {
    const years = await Promise.all(yearsBetween(start, end).map(loadYear));
    if (!isCurrent()) return;
    replacePeriodHolidays(holidaysByDate(years.flatMap(({ items }) => items)));
    areHolidaysKnown = true;
    refreshAttendanceGrid();
    renderHolidayStrip();
    showStatus('已核对阿根廷官方节假日。');
  } catch (error) {
    if (isCurrent()) showStatus(`节假日读取失败：${error instanceof Error ? error.message : error}`, true);
  }
}

/** Why a holiday may be paid as an ordinary day, for whoever is about to pay; empty when none is. */
export function holidayDoubt(days: readonly PayrollAttendanceDay[]): string {
  if (!areHolidaysKnown) return '本期的节假日还没有核对好，节假日可能按普通工作日算了。';
  const ordinary = ordinaryHolidays(days, periodHolidays).map(shortDay).join('、');
  return ordinary && `${ordinary} 是法定节假日，现在按普通出勤算，没有加发。要加发，请把那天选为“节假日出勤”。`;
}

function yearsBetween(start: string, end: string): number[] {
  const first = Number(start.slice(0, 4));
  const last = Number(end.slice(0, 4));
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, index) => first + index);
}

async function loadYear(year: number): Promise<CalendarYear> {
  await areaReady('calendar');
  const calendar = window.VarnoCalendar;
  if (!calendar || !('loadYear' in calendar)) throw new Error('日历没有加载成功。');
  return calendar.loadYear(year);
}

function showStatus(text: string, isError = false): void {
  const retry = $('#retryPayrollHolidays');
  if (retry) retry.hidden = !isError;
  showStatusLine($('#payrollHolidayStatus'), text, isError);
}

/** Sets the period by its cycle, from the day on which it begins so far or from today. */
export function applyCycleDates(): Promise<void> {
  const { start } = shownPeriod();
  const cycle = keyOf(cycleLabels, $<HTMLSelectElement>('#payrollCycle')?.value, 'biweekly');
  const period = cyclePeriod(cycle, isDay(start) ? start : deviceTime().slice(0, 10));
  const [startField, endField] = [$<HTMLInputElement>('#payrollStartDate'), $<HTMLInputElement>('#payrollEndDate')];
  if (startField) startField.value = period.start;
  if (endField) endField.value = period.end;
  return loadPeriodHolidays(false);
}
