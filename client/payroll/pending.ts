/*
 * Announces two entry points of the `payroll` area through the core's later-areas helpers.
 */
import { provideLater, publishLater } from '../core/later-areas';

export function providePayrollPending(): void {
  publishLater('payroll', 'VarnoPayroll', 'payroll');
  provideLater('payroll', 'loadSalaryAdjustmentHistory');
}
