import type { DayStatus, PayBasis, PayCycle, PayrollInput, PayrollResult, StatusFlags } from './records';

export type SalaryScheme = 'icl' | 'ipc' | 'mixed' | 'salary_index';
export type SalaryTarget = 'adjustment' | 'payroll';

export interface Payroll {
  /** Fails with what the user should know. */
  calculate(input: PayrollInput): PayrollResult;
  readonly cycleLabels: Readonly<Record<PayCycle, string>>;
  readonly basisLabels: Readonly<Record<PayBasis, string>>;
  readonly statuses: Readonly<Record<DayStatus, StatusFlags>>;
  activate(): Promise<void> | void;
}

declare global {
  interface Window {
    /** Until its area has loaded there is only `activate`. */
    VarnoPayroll?: Payroll | Pick<Payroll, 'activate'>;
  }
}

declare module '../core/services' {
  interface Services {
    /** Does nothing when the adjustments were read before. */
    loadSalaryAdjustmentHistory(): Promise<void>;
  }
}

declare module '../core/state' {
  interface AppState {
    salaryData: unknown;
    salaryLoading: boolean;
    salaryResults: unknown;
    salaryScheme: SalaryScheme;
    salaryPreviousRecord: unknown;
    salaryHistory: unknown[];
    salaryHistoryLoaded: boolean;
    salarySeedPeriod: string;
    salarySchemeChangeConfirmed: boolean;
    salaryPendingCalculation: boolean;
    salaryTarget: SalaryTarget | null;
  }
}
