import { provide } from '../core/services';

export function providePayrollPending(): void {
  provide({ loadSalaryAdjustmentHistory: async () => {} });
}
