/*
 * Holds the shapes of a wage settlement: the input with its dates, basis, rules, attendance and
 * purchases, and the result, which carries that input on and adds rates, hours, pay and
 * deductions. A period in `payroll.ts` stores the result as its `calculation_result`, so a renamed
 * field or status no longer matches periods that are already saved.
 */
import type { Day, Id } from './values';

/** What one settlement is reckoned from, and what comes out. Saved whole with its period. */

export type PayBasis = 'monthly' | 'daily' | 'hourly';
/**
 * Not tied to the basis: a wage with basis "monthly" may have the cycle "weekly".
 */
export type PayCycle = 'monthly' | 'semi_monthly' | 'weekly' | 'biweekly' | 'daily';

export type DayStatus =
  | 'work'
  | 'fixed_paid_rest'
  | 'fixed_unpaid_rest'
  | 'paid_leave'
  | 'unpaid_leave'
  | 'absent'
  | 'comp_rest'
  | 'holiday_work'
  | 'overtime'
  | 'other'
  | 'rest'
  | 'holiday_off';

/** What half a day of it means for the wage. */
export interface StatusFlags {
  readonly label: string;
  /**
   * Each flag is `true` or left out; `false` doesn't type-check, so test for truth and not for
   * `=== false`.
   */
  readonly paid?: true;
  readonly present?: true;
  readonly rest?: true;
  readonly leave?: true;
  readonly absent?: true;
  readonly holiday?: true;
  readonly overtime?: true;
}

/** An employee's long-term rules. Weekdays count from Monday, 0. */
export interface PayrollRules {
  payBasis: PayBasis;
  cycle: PayCycle;
  monthlyDivisor: number;
  standardHours: number;
  restRuleType: 'none' | 'weekly' | 'monthly';
  weeklyRestDays: number;
  monthlyRestDays: number;
  fixedRestPaid: boolean;
  /**
   * Sunday is 6 here but 0 in `weekday` of an attendance day. To compare them, use (weekday + 6) %
   * 7: Sunday 0 becomes 6, Monday 1 becomes 0.
   */
  fixedRestWeekdays: number[];
  weeklyMinimumDays: number;
  presentismoPercent: number;
  presentismoMaxAbsences: number;
  presentismoMaxLate: number;
  lateGraceMinutes: number;
  lateMultiplier: number;
  overtimeMultiplier: number;
  holidayMultiplier: number;
  makeupMultiplier: number;
  makeupOffsetsLate: boolean;
  paidLeavePresentismo: boolean;
  purchaseDiscountEnabled: boolean;
  purchaseDiscount: number;
}

/** A day in two halves. */
export interface PayrollAttendanceDay {
  date: Day;
  /** 0 is Sunday. */
  weekday: number;
  firstTurnoStatus: DayStatus;
  secondTurnoStatus: DayStatus;
  plannedHours: number;
  actualHours: number;
  lateMinutes: number;
  overtimeHours: number;
  makeupHours: number;
  note: string;
}

/** Of older periods: one status for the whole day. */
export interface PayrollWholeDay {
  date: Day;
  status: DayStatus;
  plannedHours: number;
  workedHours: number;
  lateMinutes: number;
  makeupHours: number;
}

export interface PayrollPurchase {
  name: string;
  /** Before the discount. */
  amount: number;
  /** Percent. */
  discount: number;
  deduction?: number;
}

export interface PayrollInput {
  employeeId: Id;
  employeeName: string;
  position: string;
  cycle: PayCycle;
  startDate: Day;
  endDate: Day;
  payBasis: PayBasis;
  baseAmount: number;
  rules: Partial<PayrollRules>;
  /**
   * No field names the variant; `'status' in day` tells a whole day from one in halves. Hours
   * differ too: `workedHours` there, `actualHours` here. `readonly` guards the array, not the days
   * in it.
   */
  attendance: readonly (PayrollAttendanceDay | PayrollWholeDay)[];
  purchases: readonly PayrollPurchase[];
  otherBonus: number;
  otherDeduction: number;
  note: string;
}

export interface PayrollAttendanceSummary {
  plannedDays: number;
  workedDays: number;
  paidFixedRestDays: number;
  unpaidFixedRestDays: number;
  paidLeaveDays: number;
  unpaidLeaveDays: number;
  absenceDays: number;
  compRestDays: number;
  lateMinutes: number;
  overtimeHours: number;
  holidayHours: number;
  makeupHours: number;
}

export interface PayrollWeek {
  days: number;
  paid: number;
  scheduled: number;
  complete: boolean;
  passed: boolean;
  creditedDays: number;
}

/**
 * The input's rules may have gaps, these may not, so each missing rule must be filled in before a
 * result can be built.
 */
export interface PayrollResult extends Omit<PayrollInput, 'rules'> {
  rules: PayrollRules;
  /** Only of days in two halves. */
  summary?: PayrollAttendanceSummary;
  dailyRate: number;
  hourlyRate: number;
  creditedDays: number;
  paidDays: number;
  absenceDays: number;
  regularHours: number;
  overtimeHours: number;
  holidayHours: number;
  lateDeductionMinutes: number;
  makeupHours: number;
  /** These four only of whole days. */
  targetDays?: number;
  thresholdSegments?: PayrollWeek[];
  passedSegments?: number;
  failedSegments?: number;
  fullCycle: boolean;
  basePay: number;
  presentismoEligible: boolean;
  presentismo: number;
  overtimePay: number;
  makeupPay: number;
  holidayExtra: number;
  /**
   * Stands beside the input's `purchases`, which the result keeps. The type is the same, so
   * `deduction` may be undefined here as well.
   */
  purchaseItems: PayrollPurchase[];
  purchaseTotal: number;
  gross: number;
  lateDeduction: number;
  totalDeductions: number;
  netBeforeCap: number;
  carryoverDeduction: number;
  net: number;
}
