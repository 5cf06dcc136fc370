import type { PayrollRules } from '../../../contract/payroll-settlement';
import { money, percentage, quantity } from '../../ui/numbers/amounts';
import { ratesOf } from '../settlement/amounts';

/** What a closed group of rules says of itself. */
export const ruleGists = {
  divisor: ({ monthlyDivisor }) => `月薪 ÷ ${monthlyDivisor} 天`,
  rest: ({ fixedRestPaid }) => (fixedRestPaid ? '带薪' : '不带薪'),
  presentismo: ({ presentismoMaxAbsences, presentismoMaxLate }) =>
    `缺勤至多 ${quantity(presentismoMaxAbsences)} 天 · 迟到至多 ${presentismoMaxLate} 分钟`,
  late: ({ lateGraceMinutes, lateMultiplier }) =>
    `${lateGraceMinutes ? `每天宽限 ${lateGraceMinutes} 分钟 · ` : ''}扣 ${quantity(lateMultiplier)} 倍`,
  extra: ({ overtimeMultiplier, holidayMultiplier, makeupMultiplier }) =>
    [overtimeMultiplier, holidayMultiplier, makeupMultiplier].map((times) => `${quantity(times)} 倍`).join(' · '),
  purchase: ({ purchaseDiscountEnabled, purchaseDiscount }) =>
    purchaseDiscountEnabled ? `折扣 ${percentage(purchaseDiscount)}` : '不打折',
} satisfies Record<string, (rules: PayrollRules) => string>;

/** What the base amount comes to, so that a zero too many is seen before anybody is paid. */
export function ratesInWords(baseAmount: number, rules: PayrollRules): string {
  if (baseAmount <= 0) return '请填大于 0 的金额';
  const { dailyRate, hourlyRate } = ratesOf(rules.payBasis, baseAmount, rules);
  return `每天 ${money(dailyRate)} · 每小时 ${money(hourlyRate)}`;
}
