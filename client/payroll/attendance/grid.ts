import type { PayrollAttendanceDay } from '../../../contract/payroll-settlement';
import type { Day } from '../../../contract/values';
import { $, html, setHtml } from '../../core/dom';
import { readPayrollRules } from '../rules/form';
import { attendanceDay, type EarlierDay, usualStatus } from './days';
import { periodHolidays, shownPeriod } from './holidays';
import { daysOfPeriod, periodProblem } from './period';
import { createRow, fillRow, readRow } from './row';

/** What each day was drawn from, and how it read then: as long as nobody touches it, it is drawn from the same again. */
const drawn = new Map<Day, { readonly from: EarlierDay | undefined; readonly text: string }>();

export const attendanceRows = (): HTMLTableRowElement[] => [
  ...document.querySelectorAll<HTMLTableRowElement>('#payrollAttendanceBody > [data-day]'),
];

export const readAttendanceRows = (): PayrollAttendanceDay[] => attendanceRows().map(readRow);

function keptDays(): EarlierDay[] {
  const days = readAttendanceRows().map((day) => {
    const before = drawn.get(day.date);
    return before?.text === JSON.stringify(day) ? before.from : day;
  });
  return days.filter((day) => day !== undefined);
}

/** The days of the period: from the rows to restore, if there are any, else with what was typed, if that is kept. */
export function renderAttendanceGrid(keepRows = true, restored: readonly EarlierDay[] = []): void {
  if (!keepRows) for (const row of attendanceRows()) row.remove();
  if (!drawDays(restored.length ? restored : keptDays())) return;
  const { start, end } = shownPeriod();
  for (const [selector, day] of [
    ['#payrollBulkStart', start],
    ['#payrollBulkEnd', end],
  ] as const) {
    const field = $<HTMLInputElement>(selector);
    if (field) field.value = day;
  }
}

/** For holidays that have come while somebody was typing already: only days that nobody has touched change. */
export function refreshAttendanceGrid(): void {
  drawDays(keptDays());
}

function drawDays(earlierDays: readonly EarlierDay[]): boolean {
  const body = $('#payrollAttendanceBody');
  const period = shownPeriod();
  const problem = periodProblem(period);
  if (problem) setHtml(body, html`<tr class="payroll-no-days"><td colspan="7">${problem}</td></tr>`);
  if (problem || !body) return false;

  const present = new Map(attendanceRows().map((row) => [row.dataset.day, row]));
  const rows = daysOfPeriod(period).map((day) => present.get(day) ?? createRow(day));
  // Moving a row would take the cursor out of it.
  if (rows.length !== body.children.length || rows.some((row, index) => row !== body.children[index])) {
    body.replaceChildren(...rows);
  }
  const earlier = new Map(earlierDays.map((day) => [day.date, day]));
  const rules = readPayrollRules();
  drawn.clear();
  for (const row of rows) {
    const date = row.dataset.day ?? '';
    const usual = usualStatus(date, periodHolidays, rules);
    const from = earlier.get(date);
    fillRow(row, attendanceDay(date, usual, rules, from), usual);
    drawn.set(date, { from, text: JSON.stringify(readRow(row)) });
  }
  return true;
}
