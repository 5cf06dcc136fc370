import type { PayrollEmployee } from '../../../contract/payroll';
import { $ } from '../../core/dom';
import { showStatusLine } from '../../ui/notices/status-line';
import { money } from '../../ui/numbers/amounts';
import { isPhoneLayout } from '../../ui/phone-layout';
import { applyCycleDates } from '../attendance/loading';
import { applyOtherItems, renderPurchaseRows } from '../purchases/rows';
import { applyBaseAmount, applyPayrollRules } from '../rules/form';
import { noPosition } from '../slip/slip';
import { clearDesk, desk, showStatus } from './desk';
import { hideResult } from './result';

/** The place where one employee's wage is settled, with everything about her and nothing about the one before. */
export function openEmployeeWorkspace(employee: PayrollEmployee): void {
  clearDesk(employee);
  showWorkspace(true);
  showEmployee(employee);
  applyOwnRules(employee);
  const rules = $<HTMLDetailsElement>('#payrollRules');
  // On the phone they would push the days out of sight.
  if (rules) rules.open = !isPhoneLayout();
  beginSettlement();
  showStatus('');
  showStatusLine($('#payrollRuleStatus'), '');
  $('#payrollWorkspace')?.scrollIntoView({ block: 'start' });
}

export function closeWorkspace(): void {
  clearDesk(null);
  showWorkspace(false);
}

export function startNewSettlement(): void {
  const { employee, showsStoredRules } = desk;
  clearDesk(employee);
  // Nobody is paid anew by the rules and the wage of years ago.
  if (employee && showsStoredRules) applyOwnRules(employee);
  beginSettlement();
  showStatus('已开始新的结算。');
}

function beginSettlement(): void {
  applyOtherItems();
  renderPurchaseRows();
  hideResult();
  void applyCycleDates();
}

function applyOwnRules({ base_salary, salary_config }: PayrollEmployee): void {
  applyPayrollRules(salary_config);
  applyBaseAmount(base_salary);
  desk.showsStoredRules = false;
}

export function showEmployee({ name, position, base_salary }: PayrollEmployee): void {
  const line = $('#payrollWorkspaceTitle');
  if (line) line.textContent = `${name} · ${position || noPosition} · ${money(base_salary)}`;
}

function showWorkspace(isShown: boolean): void {
  const [home, workspace] = [$('#payrollHome'), $('#payrollWorkspace')];
  if (home) home.hidden = isShown;
  if (workspace) workspace.hidden = !isShown;
}
