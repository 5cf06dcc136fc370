/*
 * Fetches a stored period and fills the page from it, unless the user has moved on meanwhile. The
 * id last asked for and the hold on the settlement together decide whether an answer, or a
 * failure, may still be shown. The desk is cleared first, then the fields are filled, and the
 * stored result comes last.
 */
import { type PayrollPeriod, payrollPaths } from '../../../contract/payroll';
import type { Id } from '../../../contract/values';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { showStatusLine } from '../../ui/notices/status-line';
import { loadPeriodHolidays } from '../attendance/loading';
import { applyOtherItems, renderPurchaseRows } from '../purchases/rows';
import { payrollRequest } from '../request';
import { applyBaseAmount, applyPayrollRules } from '../rules/form';
import { clearDesk, desk, holdSettlement, showStatus } from './desk';
import { hideResult } from './result';
import { showSettled } from './settling';

let asked: Id = '';

function forgetAsked(): void {
  asked = '';
}

/** Lays an earlier period on the desk. The next save changes a draft; from a completed one it makes a new period. */
export async function openPayrollPeriod(id: Id): Promise<void> {
  // Set before holdCurrent gets its getter, so this request is measured against its own id and a
  // later one replaces it.
  asked = id;
  const isCurrent = holdCurrent(holdSettlement(), () => asked);
  const dialog = $<HTMLDialogElement>('#payrollHistoryDialog');
  // Whoever closes the history goes on with what lies on the desk: nothing may come over what is being typed there.
  dialog?.addEventListener('close', forgetAsked, { once: true });
  showStatusLine($('#payrollHistoryStatus'), '正在打开…');
  try {
    const period = await payrollRequest<PayrollPeriod>(`${payrollPaths.periods}/${encodeURIComponent(id)}`);
    if (!isCurrent()) return;
    showPeriod(period);
    dialog?.close();
    $(desk.isPaid ? '#payrollOutcome' : '#payrollWorkspace')?.scrollIntoView({ block: 'start' });
  } catch (error) {
    if (!isCurrent()) return;
    showStatus(errorMessage(error), true);
    // Also in the dialog that covers the desk.
    showStatusLine($('#payrollHistoryStatus'), errorMessage(error), true);
  }
}

function showPeriod(period: PayrollPeriod): void {
  const { employee } = desk;
  const { id, status, period_start, period_end, calculation_result: result } = period;
  const isFinal = status === 'final';
  clearDesk(employee);
  // requestOf in settling.ts changes the period whose id is kept here, and creates one when there
  // is none.
  desk.periodId = isFinal ? '' : id;
  desk.isPaid = isFinal;
  hideResult();

  for (const [selector, day] of [
    ['#payrollStartDate', period_start],
    ['#payrollEndDate', period_end],
  ] as const) {
    const field = $<HTMLInputElement>(selector);
    if (field) field.value = day;
  }
  applyPayrollRules(period.rules_snapshot ?? employee?.salary_config);
  // Only null and undefined fall through to the next source: a stored base of 0 stays 0 and isn't
  // replaced by today's wage.
  applyBaseAmount(result?.baseAmount ?? period.employee_snapshot?.base_salary ?? employee?.base_salary ?? 0);
  // startNewSettlement reads this to go back to the employee's own rules and wage.
  desk.showsStoredRules = true;
  applyOtherItems({
    otherBonus: result?.otherBonus,
    otherDeduction: result?.otherDeduction,
    note: period.note,
  });
  renderPurchaseRows(period.purchases);
  // Not awaited: the result and the status below appear without waiting for the holidays.
  void loadPeriodHolidays(false, period.attendance);

  // A result without any keys counts as none, and the outcome stays hidden. Otherwise it is shown
  // as stored, not reckoned anew, and only after the fields are filled, because showSettled
  // remembers their content as what it belongs to.
  const hasResult = Object.keys(result ?? {}).length > 0;
  if (hasResult) showSettled(result);
  if (isFinal) showStatus('已打开完成的工资条。原件不会改变；修改后再保存，会另存为新的结算。');
  else showStatus('已打开草稿，可以继续填写。');
}
