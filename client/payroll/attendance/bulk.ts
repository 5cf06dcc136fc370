/*
 * Lets one chosen status be written into both halves of many rows, picked by a range of dates or
 * by weekday. Both buttons go through `setStatusWhere`, which changes only the controls on screen;
 * these hold the days until they are read.
 */
import { $ } from '../../core/dom';
import { attendanceRows } from './grid';
import { weekdayFromMonday } from './period';
import { showDifferences, statusOptions, writeValue } from './row';

/** Sets many days to one status. Hours, minutes and notes stay. */

const chosen = (selector: string): string => $<HTMLInputElement | HTMLSelectElement>(selector)?.value ?? '';

function setStatusWhere(applies: (day: string) => boolean): void {
  const rows = attendanceRows().filter((row) => applies(row.dataset.day ?? ''));
  for (const row of rows) {
    for (const select of row.querySelectorAll('select')) writeValue(select, chosen('#payrollBulkStatus'));
    // Setting a select from code fires no change event, so the marks are renewed here.
    showDifferences(row);
  }
  const result = $('#payrollBulkResult');
  if (result) result.textContent = rows.length ? `已设置 ${rows.length} 天。` : '本期没有这样的日子。';
}

export function startBulkTools(): void {
  $('#payrollBulkStatus')?.append(...statusOptions());
  $('#applyPayrollBulk')?.addEventListener('click', () => {
    const [from, to] = [chosen('#payrollBulkStart'), chosen('#payrollBulkEnd')];
    // Dates written year first sort as text. An empty end matches no day, an empty start sets no
    // lower bound.
    setStatusWhere((day) => day >= from && day <= to);
  });
  $('#applyPayrollWeekday')?.addEventListener('click', () => {
    const weekday = Number(chosen('#payrollBulkWeekday'));
    setStatusWhere((day) => weekdayFromMonday(day) === weekday);
  });
}
