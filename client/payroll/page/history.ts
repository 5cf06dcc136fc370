/*
 * Reads the stored periods of an employee and uses them twice: as the history list in a dialog,
 * and as a warning about days that are paid already. The readers for the screen hold the current
 * settlement before they wait and drop an answer that comes after the desk has changed. The
 * warning itself requests nothing; its caller hands it the periods.
 */
import { type PayrollPeriodRow, payrollPaths } from '../../../contract/payroll';
import type { PayrollInput } from '../../../contract/payroll-settlement';
import type { Id } from '../../../contract/values';
import { $, html, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { showStatusLine } from '../../ui/notices/status-line';
import { money } from '../../ui/numbers/amounts';
import { payrollRequest } from '../request';
import { desk, holdSettlement, showStatus } from './desk';

/** What an employee was paid before, and what was begun. */
export async function readPeriods(employeeId: Id): Promise<readonly PayrollPeriodRow[]> {
  const path = `${payrollPaths.employees}/${encodeURIComponent(employeeId)}/periods`;
  return (await payrollRequest<{ items?: PayrollPeriodRow[] }>(path)).items ?? [];
}

/**
 * Also serves as a mark: the status line is cleared after reading only if it still holds exactly
 * this text.
 */
const reading = '正在读取历史工资…';

export async function loadPeriodHistory(): Promise<void> {
  const isCurrent = holdSettlement();
  showStatus(reading);
  try {
    await openPeriodHistory();
    // How a save has ended meanwhile stays.
    if (isCurrent() && $('#payrollCalculationStatus')?.textContent === reading) showStatus('');
  } catch (error) {
    if (isCurrent()) showStatus(errorMessage(error), true);
  }
}

/** Fails when it can't be read. */
export async function openPeriodHistory(): Promise<void> {
  const { employee } = desk;
  if (!employee) return;
  const isCurrent = holdSettlement();
  const items = await readPeriods(employee.id);
  // By now the desk may hold somebody else, whose dialog must not show this employee's wages.
  if (!isCurrent()) return;
  setHtml(
    $('#payrollHistory'),
    items.length ? html`${items.map(entry)}` : html`<li class="payroll-none">还没有结算过工资。</li>`,
  );
  showStatusLine($('#payrollHistoryStatus'), '');
  const dialog = $<HTMLDialogElement>('#payrollHistoryDialog');
  // When the history is open already, only its list is renewed.
  if (dialog && !dialog.open) dialog.showModal();
}

const isFinal = ({ status }: Pick<PayrollPeriodRow, 'status'>): boolean => status === 'final';

/** Why some days may be paid twice, for whoever is about to pay them; empty when none are. */
export function paidDaysDoubt(
  { employeeName, startDate, endDate }: PayrollInput,
  periods: readonly PayrollPeriodRow[],
): string {
  // Both ends count, and the dates compare as text because year, month and day stand in that
  // order. For a settlement from 2026-03-02 to 2026-03-08, a period ending on 2026-03-02 overlaps
  // and one ending on 2026-03-01 doesn't. The stored period being changed is left out, as it would
  // overlap itself.
  const paid = periods.filter(
    (period) =>
      isFinal(period) &&
      period.id !== desk.periodId &&
      period.period_start <= endDate &&
      period.period_end >= startDate,
  );
  const lines = paid.map((period) => `${daysOf(period)}（${money(period.final_salary)}）`);
  return lines.length ? `${employeeName} 的这些工资已经完成，和本期日期重叠，可能重复发放：\n${lines.join('\n')}` : '';
}

const daysOf = ({ period_start, period_end }: PayrollPeriodRow): string => `${period_start} ～ ${period_end}`;

const entry = (period: PayrollPeriodRow) => html`
  <li>
    <div><b>${daysOf(period)}</b><small>${isFinal(period) ? '已完成 · 配置快照已锁定' : '草稿'}</small></div>
    <b class="num">${money(period.final_salary)}</b>
    <button class="key" type="button" data-payroll-period="${period.id}">${isFinal(period) ? '查看工资条' : '继续填写'}</button>
  </li>`;
