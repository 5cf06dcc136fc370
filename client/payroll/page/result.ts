/*
 * Puts a reckoned wage on the page and keeps track of whether it still counts. A result goes into
 * desk.result and from there to the net amounts, the cards, the summary, the formula and the slip;
 * hiding it empties desk.result again. That it is outdated is kept as a class on #payrollOutcome,
 * which isOutdated reads back. The emphasis on the two main keys follows from desk.result and
 * desk.isPaid, so both must be set before showNextStep runs.
 */
import type { PayrollAttendanceSummary, PayrollResult } from '../../../contract/payroll-settlement';
import { $, html, setHtml } from '../../core/dom';
import { money, quantity } from '../../ui/numbers/amounts';
import { round2 } from '../settlement/numbers';
import { statuses } from '../settlement/tables';
import { renderSlip } from '../slip/sheet';
import { desk } from './desk';

export function renderPayrollResult(result: PayrollResult): void {
  // This comes before showOutcome, which ends in showNextStep and reads desk.result there.
  desk.result = result;
  showOutcome(true);
  markOutdated(false);
  for (const net of document.querySelectorAll('[data-payroll-net]')) net.textContent = money(result.net);
  setHtml(
    $('#payrollResultCards'),
    html`${cardsOf(result).map(([label, text]) => html`<div><dt>${label}</dt><dd>${text}</dd></div>`)}`,
  );
  setHtml(
    $('#payrollResultSummary'),
    html`${summaryOf(result.summary).map(([label, text]) => html`<li>${label} <b>${text}</b></li>`)}`,
  );
  setHtml($('#payrollResultFormula'), formulaOf(result));
  renderSlip(result);
}

export function hideResult(): void {
  desk.result = null;
  showOutcome(false);
}

/** What was reckoned before something was changed stays to be compared, but nobody may take it for the wage. */
export function markOutdated(isOutdated: boolean): void {
  $('#payrollOutcome')?.classList.toggle('outdated', isOutdated);
  // The bar has two switches: this class for an outdated result, the hidden property in
  // showOutcome for none at all. Neither undoes the other.
  $('#payrollBarNet')?.classList.toggle('hidden', isOutdated);
  for (const key of document.querySelectorAll<HTMLButtonElement>('.payroll-slip-keys > button'))
    key.disabled = isOutdated;
}

export const isOutdated = (): boolean => $('#payrollOutcome')?.classList.contains('outdated') ?? false;

function showOutcome(isShown: boolean): void {
  for (const part of document.querySelectorAll<HTMLElement>('#payrollOutcome, #payrollBarNet')) part.hidden = !isShown;
  showNextStep();
}

/** First the sum, then its completion; nothing is left to do for what is paid. */
export function showNextStep(): void {
  $('#calculatePayroll')?.classList.toggle('main', !desk.result);
  // With a result that is already paid, neither key is emphasized.
  $('#finalizePayroll')?.classList.toggle('main', desk.result !== null && !desk.isPaid);
}

const cardsOf = (result: PayrollResult): [label: string, text: string][] => [
  ['基础工资', money(result.basePay)],
  ['满勤奖', result.presentismoEligible ? money(result.presentismo) : '本期未满勤'],
  ['加班与补工', money(round2(result.overtimePay + result.makeupPay))],
  ['节假日增加', money(result.holidayExtra)],
  ['迟到扣款', money(result.lateDeduction)],
  ['购物扣款', money(result.purchaseTotal)],
];

/** Older periods have none: then all of it is 0. */
function summaryOf(summary: Partial<PayrollAttendanceSummary> = {}): [label: string, text: string][] {
  // A missing count becomes a bare 0, while a counted 0 keeps its unit.
  const days = (count: number | undefined): string => (count === undefined ? '0' : `${quantity(count)} 天`);
  return [
    ['计划', days(summary.plannedDays)],
    ['出勤', days(summary.workedDays)],
    [statuses.fixed_paid_rest.label, days(summary.paidFixedRestDays)],
    ['固定无薪休', days(summary.unpaidFixedRestDays)],
    [statuses.paid_leave.label, days(summary.paidLeaveDays)],
    [statuses.unpaid_leave.label, days(summary.unpaidLeaveDays)],
    ['缺勤', days(summary.absenceDays)],
    ['迟到', `${quantity(summary.lateMinutes ?? 0)} 分`],
    ['加班', `${quantity(summary.overtimeHours ?? 0)} h`],
    ['补工', `${quantity(summary.makeupHours ?? 0)} h`],
  ];
}

/** Whoever adds it up comes to what is paid: the centavos of rounding are in the second amount. */
function formulaOf({ basePay, totalDeductions, netBeforeCap, net }: PayrollResult) {
  // Worked backwards from the total: base 1000, deductions 200 and 1100 before the cap give extras
  // of 300, and 1000 + 300 - 200 is 1100 again.
  const extras = round2(netBeforeCap + totalDeductions - basePay);
  const sum = html`基础 ${money(basePay)} + 奖金与加班 ${money(extras)} - 扣款 ${money(totalDeductions)} = <b>${money(netBeforeCap)}</b>`;
  // Below zero the sum no longer equals what is paid, so the net is named separately.
  return netBeforeCap < 0 ? html`${sum}，扣款多于工资，本期实发 <b>${money(net)}</b>` : sum;
}
