import type { PayrollInput, PayrollPurchase, PayrollResult, PayrollRules } from '../../../contract/payroll-settlement';
import { payrollNumber, round2, sum } from './numbers';
import { purchaseDeduction } from './purchases';

/** What a period comes to before it's turned into money. Nothing in it is rounded. */
export interface Reckoned {
  readonly basePay: number;
  readonly hourlyRate: number;
  readonly absenceDays: number;
  /** What making up for it has left. */
  readonly lateMinutes: number;
  /** What is left after forgiven minutes too. */
  readonly deductibleLateMinutes: number;
  readonly overtimeHours: number;
  readonly payableMakeupHours: number;
  readonly holidayExtra: number;
  readonly purchases: readonly PayrollPurchase[];
}

type Amounts = Pick<
  PayrollResult,
  | 'basePay'
  | 'presentismoEligible'
  | 'presentismo'
  | 'overtimePay'
  | 'makeupPay'
  | 'holidayExtra'
  | 'purchaseItems'
  | 'purchaseTotal'
  | 'gross'
  | 'lateDeduction'
  | 'totalDeductions'
  | 'netBeforeCap'
  | 'carryoverDeduction'
  | 'net'
>;

export function ratesOf(
  payBasis: PayrollInput['payBasis'],
  baseAmount: number,
  { monthlyDivisor, standardHours }: PayrollRules,
): { dailyRate: number; hourlyRate: number } {
  if (payBasis === 'monthly') {
    const dailyRate = baseAmount / monthlyDivisor;
    return { dailyRate, hourlyRate: dailyRate / standardHours };
  }
  if (payBasis === 'daily') return { dailyRate: baseAmount, hourlyRate: baseAmount / standardHours };
  return { dailyRate: baseAmount * standardHours, hourlyRate: baseAmount };
}

/** Lateness that was made up for costs nothing, and what was made up for it isn't paid again. */
export function afterMakeup(
  lateMinutes: number,
  makeupHours: number,
  { makeupOffsetsLate }: PayrollRules,
): { lateMinutes: number; payableMakeupHours: number } {
  const offset = makeupOffsetsLate ? Math.min(makeupHours, lateMinutes / 60) : 0;
  return {
    lateMinutes: Math.max(0, lateMinutes - offset * 60),
    payableMakeupHours: Math.max(0, makeupHours - offset),
  };
}

/** All that is paid and kept back. Each amount is rounded once, so they may differ from their rounded sum. */
export function amountsOf(input: PayrollInput, rules: PayrollRules, reckoned: Reckoned): Amounts {
  const { basePay, hourlyRate, holidayExtra } = reckoned;
  // Sixtieths of an hour aren't exact: a millionth of a minute mustn't cost anybody the bonus.
  const isPunctual = reckoned.lateMinutes - rules.presentismoMaxLate < 1e-6;
  const presentismoEligible = isPunctual && reckoned.absenceDays <= rules.presentismoMaxAbsences;
  const presentismo = presentismoEligible ? (basePay * rules.presentismoPercent) / 100 : 0;
  const overtimePay = reckoned.overtimeHours * hourlyRate * rules.overtimeMultiplier;
  const makeupPay = reckoned.payableMakeupHours * hourlyRate * rules.makeupMultiplier;
  const gross = basePay + presentismo + overtimePay + holidayExtra + makeupPay + payrollNumber(input.otherBonus);

  const purchaseItems = reckoned.purchases.map((purchase) => ({
    ...purchase,
    deduction: purchaseDeduction(purchase, rules.purchaseDiscountEnabled),
  }));
  const purchaseTotal = sum(purchaseItems, ({ deduction }) => deduction);
  const lateDeduction = (reckoned.deductibleLateMinutes / 60) * hourlyRate * rules.lateMultiplier;
  const totalDeductions = lateDeduction + purchaseTotal + payrollNumber(input.otherDeduction);

  const netBeforeCap = gross - totalDeductions;
  return {
    basePay: round2(basePay),
    presentismoEligible,
    presentismo: round2(presentismo),
    overtimePay: round2(overtimePay),
    makeupPay: round2(makeupPay),
    holidayExtra: round2(holidayExtra),
    purchaseItems,
    purchaseTotal: round2(purchaseTotal),
    gross: round2(gross),
    lateDeduction: round2(lateDeduction),
    totalDeductions: round2(totalDeductions),
    netBeforeCap: round2(netBeforeCap),
    carryoverDeduction: round2(Math.max(0, -netBeforeCap)),
    net: round2(Math.max(0, netBeforeCap)),
  };
}
