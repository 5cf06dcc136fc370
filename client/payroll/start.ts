import { provide } from '../core/services';

/** What somebody has earned, and what a wage must become. */
export function start(): void {
  provide({ loadSalaryAdjustmentHistory: async () => {} });
}
