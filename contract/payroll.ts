import type { PayrollAttendanceDay, PayrollPurchase, PayrollResult, PayrollRules } from './payroll-settlement';
import type { Day, Id, Instant, Month } from './values';

/** Wages: who is paid, what for, and what a wage must become. Money is pesos as numbers. */

export interface PayrollEmployeeInput {
  name: string;
  position: string;
  gender: string;
  document_id: string;
  age: string | null;
  phone: string;
  hire_date: string;
  base_salary: number;
  salary_config: PayrollRules;
}

/** Sent beside what is to be stored anew: sent again after a lost answer, under the same id, it is stored once. */
export interface PayrollCreation {
  request_id: string;
}

export interface PayrollEmployee extends PayrollEmployeeInput {
  id: Id;
}

export interface PayrollPeriodRow {
  id: Id;
  period_start: Day;
  period_end: Day;
  status: 'draft' | 'final';
  final_salary: number;
}

export interface PayrollPeriodInput {
  employee_id: Id;
  period_start: Day;
  /** At most 62 days. */
  period_end: Day;
  attendance: PayrollAttendanceDay[];
  attendance_summary: Record<string, number>;
  calculation_result: PayrollResult;
  purchases: PayrollPurchase[];
  final_salary: number;
  note: string;
  /** Afterwards nothing changes it any more. */
  finalize: boolean;
}

export interface PayrollPeriod extends PayrollPeriodInput {
  id: Id;
  status: PayrollPeriodRow['status'];
  /** As they were when it was saved. */
  employee_snapshot: PayrollEmployee;
  rules_snapshot: PayrollRules;
}

export const salaryIndexKeys = ['ipc', 'ripte', 'salary_index', 'icl'] as const;
export type SalaryIndexKey = (typeof salaryIndexKeys)[number];

/** ICL has a value for each day, the others one for each month. */
export interface PublishedIndexPoint {
  period?: Month;
  date?: Day;
  index: number;
  publication_date?: Day;
}

export interface SalaryIndexSource {
  points: PublishedIndexPoint[];
  publication_date: Day | null;
  source_url: string;
  status: string;
  availability: 'available' | 'not_published' | 'fetch_failed';
  error?: string;
  latest_period?: Month;
  latest_date?: Day;
}

export interface SalaryIndices {
  sources: Record<SalaryIndexKey, SalaryIndexSource>;
}

/** What a wage is raised by. */
export const salarySchemes = ['icl', 'ipc', 'mixed', 'salary_index'] as const;
export type SalaryScheme = (typeof salarySchemes)[number];

export interface SalaryIndexSnapshot {
  point_role: 'previous' | 'current';
  source_key: SalaryIndexKey;
  /** Null for ICL, which has a date. */
  reference_period: Month | null;
  reference_date: Day | null;
  publication_date: Day | null;
  index_value: number;
  source_url: string;
  official_status: string;
  selection_origin: 'latest' | 'previous_record' | 'replaced_baseline' | 'first_baseline' | 'unknown';
}

export interface SalaryAdjustmentInput {
  previous_record_id: Id | null;
  previous_effective_month: Month | null;
  effective_month: Month;
  calculation_method: SalaryScheme;
  calculation_date: Instant;
  /** Amounts as they were reckoned, without rounding. */
  previous_salary: number;
  adjusted_salary: number;
  calculated_percentage: number;
  presentismo_percentage: number;
  presentismo_amount: number;
  adjusted_total: number;
  method_changed: boolean;
  calculation_snapshot: {
    formula: string;
    factor: number;
    no_new_reference_period: boolean;
    effective_month: Month;
    previous_reference: string;
    current_reference: string;
  };
  index_snapshots: SalaryIndexSnapshot[];
}

export interface SalaryAdjustment extends SalaryAdjustmentInput {
  id: Id;
}

export const payrollPaths = {
  /** GET, POST; PUT and DELETE followed by "/" and an id; GET and POST with "/periods" behind that. */
  employees: '/api/payroll/employees',
  /** Followed by "/" and an id. */
  periods: '/api/payroll/periods',
  indices: '/api/payroll/salary-indices',
  /** Newest first. */
  adjustments: '/api/payroll/salary-adjustments',
} as const;
