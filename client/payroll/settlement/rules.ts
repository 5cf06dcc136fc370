/*
 * Turns rules of unknown content into a complete set that the settlement can reckon with. The
 * usual values are laid beneath what is given, and then each field is brought into its own kind
 * and range: keys by lookup in the label tables, numbers by clamping, flags by truthiness,
 * weekdays by filtering. The given object stays unchanged, and a key that isn't a rule doesn't get
 * into the result.
 */
import type { PayrollRules } from '../../../contract/payroll-settlement';
import { clampNumber } from './numbers';
import { basisLabels, cycleLabels, keyOf } from './tables';

const usualRules: PayrollRules = {
  payBasis: 'monthly',
  cycle: 'biweekly',
  monthlyDivisor: 30,
  standardHours: 8,
  restRuleType: 'weekly',
  weeklyRestDays: 1,
  monthlyRestDays: 0,
  fixedRestPaid: true,
  fixedRestWeekdays: [6],
  weeklyMinimumDays: 0,
  presentismoPercent: 0,
  presentismoMaxAbsences: 0,
  presentismoMaxLate: 0,
  lateGraceMinutes: 0,
  lateMultiplier: 1,
  overtimeMultiplier: 1.5,
  holidayMultiplier: 2,
  makeupMultiplier: 1,
  makeupOffsetsLate: true,
  paidLeavePresentismo: true,
  purchaseDiscountEnabled: true,
  purchaseDiscount: 0,
};

/** Rules that can be reckoned with, whatever was given. What isn't given is as usual; what is left empty isn't. */
export function normalizePayrollRules(given: { readonly [Rule in keyof PayrollRules]?: unknown } = {}): PayrollRules {
  // A key that is present wins even when it holds undefined or null: { restRuleType: undefined }
  // ends as 'none', not as 'weekly', and { makeupOffsetsLate: undefined } as false.
  const rules = { ...usualRules, ...given };
  // The holiday multiplier starts at 1 and not at 0, because whole days are paid the part above 1
  // as an extra, which mustn't turn negative.
  return {
    payBasis: keyOf(basisLabels, rules.payBasis, 'monthly'),
    cycle: keyOf(cycleLabels, rules.cycle, 'biweekly'),
    monthlyDivisor: clampNumber(rules.monthlyDivisor, 1, 31),
    standardHours: clampNumber(rules.standardHours, 0.5, 24),
    restRuleType: rules.restRuleType === 'weekly' || rules.restRuleType === 'monthly' ? rules.restRuleType : 'none',
    weeklyRestDays: clampNumber(rules.weeklyRestDays, 0, 7),
    monthlyRestDays: clampNumber(rules.monthlyRestDays, 0, 31),
    fixedRestPaid: Boolean(rules.fixedRestPaid),
    fixedRestWeekdays: weekdaysOf(rules.fixedRestWeekdays),
    weeklyMinimumDays: clampNumber(rules.weeklyMinimumDays, 0, 7),
    presentismoPercent: clampNumber(rules.presentismoPercent, 0, 100),
    presentismoMaxAbsences: clampNumber(rules.presentismoMaxAbsences, 0, 31),
    presentismoMaxLate: clampNumber(rules.presentismoMaxLate, 0, 10000),
    lateGraceMinutes: clampNumber(rules.lateGraceMinutes, 0, 1440),
    lateMultiplier: clampNumber(rules.lateMultiplier, 0, 10),
    overtimeMultiplier: clampNumber(rules.overtimeMultiplier, 0, 10),
    holidayMultiplier: clampNumber(rules.holidayMultiplier, 1, 10),
    makeupMultiplier: clampNumber(rules.makeupMultiplier, 0, 10),
    makeupOffsetsLate: Boolean(rules.makeupOffsetsLate),
    paidLeavePresentismo: Boolean(rules.paidLeavePresentismo),
    purchaseDiscountEnabled: Boolean(rules.purchaseDiscountEnabled),
    purchaseDiscount: clampNumber(rules.purchaseDiscount, 0, 100),
  };
}

function weekdaysOf(given: unknown): number[] {
  // Numbers are made before the Set, so that '6' and 6 count as one day: ['6', 6, 7, 'x'] ends as
  // [6]. What isn't an array gives no weekdays.
  const days = Array.isArray(given) ? new Set(given.map(Number)) : new Set<number>();
  return [...days].filter((day) => Number.isInteger(day) && day >= 0 && day <= 6);
}
