/*
 * Gives the salary part of the app's state its starting values; `satisfies` checks them against
 * `AppState` without changing their inferred type.
 */
import type { AppState } from '../core/state';

export const payrollState = {
  salaryData: null,
  salaryLoading: false,
  salaryResults: null,
  salaryScheme: 'mixed',
  salaryPreviousRecord: null,
  salaryHistory: [],
  salaryHistoryLoaded: false,
  salarySeedPeriod: '',
  salarySchemeChangeConfirmed: false,
  salaryPendingCalculation: false,
  salaryTarget: null,
} satisfies Partial<AppState>;
