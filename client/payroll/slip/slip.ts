/*
 * Makes the texts and signed amounts of a slip from a settled result. slipOf joins the facts about
 * the employee with the lines of the wage; linesOf builds every line, closes the gap to the net
 * with a rounding line, and only then drops what has nothing to say. The `how` texts explain
 * amounts that were settled before and have no effect on them. A result without a summary gets
 * fewer facts and plainer explanations.
 */
import type { PayCycle, PayrollPurchase, PayrollResult } from '../../../contract/payroll-settlement';
import { money, percentage, quantity } from '../../ui/numbers/amounts';
import { afterMakeup } from '../settlement/amounts';
import { round2, sum } from '../settlement/numbers';
import { cycleLabels } from '../settlement/tables';

/** What the employee signs, in the owner's language and in hers. */

export interface SlipFact {
  readonly label: string;
  readonly spanish: string;
  readonly value: string;
}

export interface SlipLine {
  readonly label: string;
  readonly spanish: string;
  /** The sum behind the amount, in figures that need no translation. */
  readonly how: string;
  /** Below 0 when it is kept from the wage. */
  readonly amount: number;
}

export interface Slip {
  readonly period: string;
  readonly facts: readonly SlipFact[];
  /** They add up to what is paid, to the centavo. */
  readonly lines: readonly SlipLine[];
  readonly net: number;
  readonly note: string;
}

export const noPosition = '未填写岗位';

/** One sheet has to hold them, beside everything else and the signatures. */
const mostPurchases = 8;
/**
 * The ellipsis counts: a name of 30 characters keeps 23 and gets the sign as its 24th.
 */
const longestName = 24;

const spanishCycles: Readonly<Record<PayCycle, string>> = {
  monthly: 'Mensual',
  semi_monthly: 'Quincenal',
  weekly: 'Semanal',
  biweekly: 'Cada dos semanas',
  daily: 'Diario',
};

export function slipOf(result: PayrollResult): Slip {
  return {
    period: `${result.startDate} ～ ${result.endDate}`,
    facts: factsOf(result),
    lines: linesOf(result),
    net: result.net,
    note: result.note,
  };
}

function factsOf({ employeeName, position, cycle, summary }: PayrollResult): SlipFact[] {
  const facts: SlipFact[] = [
    { label: '姓名', spanish: 'Nombre', value: employeeName },
    { label: '岗位', spanish: 'Puesto', value: position || noPosition },
    { label: '结算方式', spanish: 'Se paga', value: `${cycleLabels[cycle]} · ${spanishCycles[cycle]}` },
  ];
  // What follows is counted in the summary, so without one the slip has just these three facts.
  if (!summary) return facts;
  // Days worked are shown even at 0, unlike absences and lateness.
  facts.push({ label: '出勤天数', spanish: 'Días trabajados', value: quantity(summary.workedDays) });
  if (summary.absenceDays)
    facts.push({ label: '缺勤天数', spanish: 'Días ausente', value: quantity(summary.absenceDays) });
  // This is all the lateness, before grace and make-up time; the deduction line shows what was
  // taken off it.
  if (summary.lateMinutes)
    facts.push({ label: '迟到', spanish: 'Llegadas tarde', value: `${quantity(summary.lateMinutes)} min` });
  return facts;
}

function linesOf(result: PayrollResult): SlipLine[] {
  const { rules, summary, overtimeHours, holidayHours } = result;
  // The rate is already rounded, so multiplying what is printed can miss the amount by a few
  // centavos: 8 × 2,083.33 is 16,666.64, while the line says 16,666.67.
  const hour = money(result.hourlyRate);
  // Deductions are negative, so a plain sum gives the net. What couldn't be deducted is added
  // back: 50,000 earned, 80,000 deducted and 30,000 carried over come to 0.
  const lines: SlipLine[] = [
    { label: '基础工资', spanish: 'Sueldo básico', how: howBasePay(result), amount: result.basePay },
    { label: '满勤奖', spanish: 'Presentismo', how: howPresentismo(result), amount: result.presentismo },
    {
      ...{ label: '加班', spanish: 'Horas extra', amount: result.overtimePay },
      how: `${quantity(overtimeHours)} h × ${hour}${times(rules.overtimeMultiplier)}`,
    },
    { label: '补工', spanish: 'Horas recuperadas', how: howMakeup(result), amount: result.makeupPay },
    {
      ...{ label: '节假日增加', spanish: 'Adicional por feriado', amount: result.holidayExtra },
      // Whole days also paid what went beyond the plan.
      how: summary ? `${quantity(holidayHours)} h × ${hour}${times(rules.holidayMultiplier - 1)}` : '',
    },
    { label: '其他奖金 / 补贴', spanish: 'Otros adicionales', how: '', amount: Number(result.otherBonus) },
    {
      ...{ label: '迟到扣款', spanish: 'Descuento por llegar tarde', amount: -result.lateDeduction },
      how: `${lateMinutes(result)} ÷ 60 × ${hour}${times(rules.lateMultiplier)}`,
    },
    ...purchaseLines(result),
    { label: '其他扣款', spanish: 'Otros descuentos', how: '', amount: -Number(result.otherDeduction) },
    {
      ...{ label: '超出工资、本期未扣', spanish: 'Excede el pago, no se descontó', how: '' },
      amount: result.carryoverDeduction,
    },
  ];
  // Each amount was rounded by itself.
  const rounding = round2(result.net - sum(lines, ({ amount }) => amount));
  // The difference is taken before this line joins the others, and is rounded so that a mere tail
  // of binary fractions becomes 0 and drops out below.
  lines.push({ label: '四舍五入', spanish: 'Redondeo', how: '', amount: rounding });
  // howPresentismo gives a text whenever the rules have a percentage, so a bonus that was missed
  // stays visible at 0. The line is known by its Spanish label: changing that above means changing
  // it here.
  const missedPresentismo = (line: SlipLine): boolean => line.spanish === 'Presentismo' && line.how !== '';
  // The basic wage stays even at 0, so a slip has at least one line. Dropping zeros, including the
  // −0 of an absent deduction, can't change the sum.
  return lines.filter((line, index) => index === 0 || line.amount !== 0 || missedPresentismo(line));
}

/** Of all that she was late, what was forgiven or made up for costs nothing. */
function lateMinutes({ summary, lateDeductionMinutes }: PayrollResult): string {
  // 50 minutes late with 20 to deduct reads "(50 − 30) min". Without a summary only the 20 are
  // known.
  const free = summary ? round2(summary.lateMinutes - lateDeductionMinutes) : 0;
  return free
    ? `(${quantity(summary?.lateMinutes ?? 0)} − ${quantity(free)}) min`
    : `${quantity(lateDeductionMinutes)} min`;
}

/** Once is nothing worth saying. */
const times = (factor: number): string => (factor === 1 ? '' : ` × ${quantity(factor)}`);

function howBasePay(result: PayrollResult): string {
  const { payBasis, fullCycle, summary, regularHours, hourlyRate, dailyRate, creditedDays } = result;
  if (payBasis === 'hourly') return `${quantity(regularHours)} h × ${money(hourlyRate)}`;
  // Only a full cycle with a summary can be told as the whole wage less unpaid days; any other is
  // told as credited days times the daily rate.
  if (!fullCycle || !summary) return `${quantity(creditedDays)} 天 / días × ${money(dailyRate)}`;
  // One unpaid leave day and one absence read as the wage less 2 days; with none of the three
  // kinds the text just says that the month is whole.
  const unpaidDays = summary.unpaidFixedRestDays + summary.unpaidLeaveDays + summary.absenceDays;
  const wage = money(result.baseAmount);
  return unpaidDays ? `${wage} − ${quantity(unpaidDays)} 天 / días × ${money(dailyRate)}` : '整月 / mes completo';
}

/** Empty where there is none to be earned. */
function howPresentismo({ rules, presentismoEligible, basePay }: PayrollResult): string {
  if (!rules.presentismoPercent) return '';
  return presentismoEligible
    ? `${percentage(rules.presentismoPercent)} × ${money(basePay)}`
    : '未满勤 / no corresponde';
}

function howMakeup({ rules, summary, hourlyRate }: PayrollResult): string {
  if (!summary) return '';
  // Offset over the totals of the period, not day by day: where make-up time offsets lateness, 30
  // minutes late on one day and 1 hour made up on another leave 0.5 h.
  const { payableMakeupHours } = afterMakeup(summary.lateMinutes, summary.makeupHours, rules);
  return `${quantity(payableMakeupHours, { atMost: 2 })} h × ${money(hourlyRate)}${times(rules.makeupMultiplier)}`;
}

function purchaseLines({ purchaseItems, rules }: PayrollResult): SlipLine[] {
  // What costs nothing is left out first, so it doesn't use up a place.
  const taken = purchaseItems.filter(({ deduction }) => deduction);
  // One place is kept for the collective line: 8 purchases are all named, but of 9 only 7 are, and
  // the other 2 share the eighth line.
  const named = taken.length > mostPurchases ? taken.slice(0, mostPurchases - 1) : taken;
  const others = taken.slice(named.length);
  // Trimming comes before the fallback, so a name of mere spaces gets the general label too.
  const lines = named.map((purchase) => ({
    label: shortened(purchase.name.trim()) || '员工购物',
    spanish: 'Compra',
    how: howPurchase(purchase, rules.purchaseDiscountEnabled),
    amount: -deductionOf(purchase),
  }));
  if (!others.length) return lines;
  // Rounded as one amount, since adding many deductions can leave a binary tail.
  const amount = -round2(sum(others, deductionOf));
  return [...lines, { label: `另外 ${others.length} 样商品`, spanish: 'Otras compras', how: '', amount }];
}

const shortened = (name: string): string => (name.length > longestName ? `${name.slice(0, longestName - 1)}…` : name);

const deductionOf = ({ deduction = 0 }: PayrollPurchase): number => deduction;

/**
 * Without a discount the sum would only repeat the amount, so it is left empty.
 */
const howPurchase = ({ amount, discount }: PayrollPurchase, isDiscounted: boolean): string =>
  isDiscounted && discount ? `${money(amount)} − ${percentage(discount)}` : '';
