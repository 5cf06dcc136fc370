/*
 * Wires the attendance table to its handlers. Presses on the buttons load dates and holidays,
 * while keys, folding, focus and typing are caught by listeners on the table body, so rows drawn
 * into it later need none of their own.
 */
import { $ } from '../../core/dom';
import { startBulkTools } from './bulk';
import { openPressedHoliday } from './holidays';
import { followKey } from './keys';
import { applyCycleDates, loadPeriodHolidays } from './loading';
import { showBounded, showDifferences } from './row';

/** The period, its holidays, and what somebody did on each of its days. */
export function startAttendance(): void {
  $('#applyPayrollCycleDates')?.addEventListener('click', () => void applyCycleDates());
  $('#resetPayrollAttendance')?.addEventListener('click', () => void loadPeriodHolidays(false));
  $('#retryPayrollHolidays')?.addEventListener('click', () => void loadPeriodHolidays());
  document.addEventListener('click', openPressedHoliday);
  startBulkTools();

  const body = $('#payrollAttendanceBody');
  body?.addEventListener('keydown', followKey);
  body?.addEventListener('click', ({ target }) => {
    const toggle = target instanceof Element ? target.closest('.payroll-day-toggle') : null;
    // The toggle's result says whether the row is open now, so the class and the attribute can't
    // drift apart. Without a toggle under the pointer, the row isn't touched either.
    toggle?.setAttribute('aria-expanded', String(toggle.closest('tr')?.classList.toggle('open')));
  });
  body?.addEventListener('focusin', ({ target }) => {
    // What is typed takes the place of the number there.
    if (target instanceof HTMLInputElement && target.type === 'number') target.select();
  });
  for (const change of ['input', 'change']) {
    body?.addEventListener(change, ({ target, type }) => {
      // Waits for the change event, so that a half-typed number isn't handled at every key; the
      // differences below follow both events.
      if (type === 'change') showBounded(target);
      const row = target instanceof Element ? target.closest('tr') : null;
      if (row) showDifferences(row);
    });
  }
}
