import { areaReady, provideLater } from '../core/later-areas';

/** Whoever opens payroll gets its area first. */
export function providePayrollPending(): void {
  const waiting = {
    async activate() {
      await areaReady('payroll');
      if (window.VarnoPayroll !== waiting) await window.VarnoPayroll?.activate();
    },
  };
  window.VarnoPayroll = waiting;
  provideLater('payroll', 'loadSalaryAdjustmentHistory');
}
