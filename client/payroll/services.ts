export type SalaryScheme = 'icl' | 'ipc' | 'mixed' | 'salary_index';
export type SalaryTarget = 'adjustment' | 'payroll';

declare global {
  interface Window {
    VarnoPayroll?: { activate(): Promise<void> | void };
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
