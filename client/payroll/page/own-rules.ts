/*
 * Stores the wage and rules in the form as the employee's own. The press is followed by a check of
 * the wage, a request, and an update of the list and the desk. Because the desk can change during
 * the request, the answer is matched against the employee and the settlement separately.
 */
import { type PayrollEmployee, payrollPaths } from '../../../contract/payroll';
import { $ } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { services } from '../../core/services';
import { showStatusLine } from '../../ui/notices/status-line';
import { setWorking } from '../../ui/working-button';
import { payrollRequest, sending, unsavedText } from '../request';
import { completePayrollRules, readBaseAmount } from '../rules/form';
import { isWageMeant } from '../rules/likely-wage';
import { desk, holdSettlement } from './desk';
import { showSavedEmployee } from './employees';
import { showEmployee } from './workspace';

const shownMs = 3000;
let clearing: ReturnType<typeof setTimeout> | undefined;

/** Makes what the form shows the rules by which the employee is paid from now on. */
export async function savePayrollRules(): Promise<void> {
  const { employee } = desk;
  const button = $<HTMLButtonElement>('#savePayrollRules');
  if (!employee || button?.disabled || !(await isWageMeant(readBaseAmount()))) return;
  const isCurrent = holdSettlement();
  say('正在保存…');
  setWorking(button, true);
  try {
    const changed: PayrollEmployee = {
      ...employee,
      base_salary: readBaseAmount(),
      salary_config: completePayrollRules(),
    };
    const path = `${payrollPaths.employees}/${encodeURIComponent(employee.id)}`;
    const saved = await payrollRequest<PayrollEmployee>(path, sending('PUT', changed));
    // The list takes the answer in any case; the desk and the form below take it only while the
    // same employee is there.
    showSavedEmployee(saved);
    if (desk.employee?.id !== employee.id) return;
    desk.employee = saved;
    showEmployee(saved);
    // If another settlement of the same employee was opened meanwhile, the flag belongs to that
    // one and stays as it is.
    if (isCurrent()) desk.showsStoredRules = false;
    say('员工规则已长期保存');
    // The timer calls with an empty text, which clears the line after three seconds.
    clearing = setTimeout(say, shownMs, '');
  } catch (error) {
    if (desk.employee?.id === employee.id) say(errorMessage(error), true);
    else services.notice(unsavedText(`${employee.name}的规则`, error), true);
  } finally {
    setWorking(button, false);
  }
}

function say(text: string, isError = false): void {
  // Stops the pending clearing first, or it would wipe a newer message too early.
  clearTimeout(clearing);
  showStatusLine($('#payrollRuleStatus'), text, isError);
}
