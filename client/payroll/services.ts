import type { SalaryAdjustment, SalaryIndices, SalaryScheme } from '../../contract/payroll';
import type {
  DayStatus,
  PayBasis,
  PayCycle,
  PayrollInput,
  PayrollResult,
  StatusFlags,
} from '../../contract/payroll-settlement';
import type { SalaryTarget } from '../core/navigation/sub-targets';
import type { SalaryResults } from './salary-records';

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
    loadSalaryAdjustmentHistory(force?: boolean): Promise<void>;
  }
}

declare module '../core/state' {
  interface AppState {
    /** The official figures as they were read last. */
    salaryData: SalaryIndices | null;
    salaryLoading: boolean;
    /** Null as soon as something has changed that they depend on. */
    salaryResults: SalaryResults | null;
    salaryScheme: SalaryScheme;
    /** The saved adjustment that the next one goes on from. */
    salaryPreviousRecord: SalaryAdjustment | null;
    /** Newest first. */
    salaryHistory: SalaryAdjustment[];
    salaryHistoryLoaded: boolean;
    /** The month, or for ICL the day, from which a first adjustment is reckoned; empty while none is chosen. */
    salarySeedPeriod: string;
    /** The owner knows that the last adjustment was reckoned in another way. */
    salarySchemeChangeConfirmed: boolean;
    /** It goes on once he has agreed. */
    salaryPendingCalculation: boolean;
    salaryTarget: SalaryTarget | null;
  }
}
