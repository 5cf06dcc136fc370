import { type PayrollPeriodRow, payrollPaths } from '../../../contract/payroll';
import { $, html, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { money } from '../../ui/numbers/amounts';
import { payrollRequest } from '../request';
import { desk, holdSettlement, showLine, showStatus } from './desk';

/** What the employee was paid before. */
export async function loadPeriodHistory(): Promise<void> {
  const { employee } = desk;
  if (!employee) return;
  const isCurrent = holdSettlement();
  try {
    const path = `${payrollPaths.employees}/${encodeURIComponent(employee.id)}/periods`;
    const { items = [] } = await payrollRequest<{ items?: PayrollPeriodRow[] }>(path);
    if (!isCurrent()) return;
    setHtml(
      $('#payrollHistory'),
      items.length ? html`${items.map(entry)}` : html`<li class="payroll-none">还没有结算过工资。</li>`,
    );
    showLine($('#payrollHistoryStatus'), '');
    const dialog = $<HTMLDialogElement>('#payrollHistoryDialog');
    if (dialog && !dialog.open) dialog.showModal();
  } catch (error) {
    if (isCurrent()) showStatus(errorMessage(error), true);
  }
}

const isFinal = ({ status }: Pick<PayrollPeriodRow, 'status'>): boolean => status === 'final';

const entry = (period: PayrollPeriodRow) => html`
  <li>
    <div><b>${period.period_start} ～ ${period.period_end}</b><small>${isFinal(period) ? '已完成 · 配置快照已锁定' : '草稿'}</small></div>
    <b class="num">${money(period.final_salary)}</b>
    <button class="key" type="button" data-payroll-period="${period.id}">${isFinal(period) ? '查看工资条' : '继续填写'}</button>
  </li>`;
