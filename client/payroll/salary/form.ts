import type { Month } from '../../../contract/values';
import { $, setOptionalTextContent } from '../../core/dom';
import { state } from '../../core/state';
import { addMonths, deviceTime } from '../../ui/dates/values';
import { salaryMoney } from '../salary-schemes/words';
import { payrollNumber } from '../settlement/numbers';

/** What the owner fills in. */

const typedIn = (id: string): string => $<HTMLInputElement | HTMLSelectElement>(`#${id}`)?.value ?? '';

/** NaN for an empty field: nothing typed is no wage of 0. */
export const typedSalary = (): number =>
  typedIn('salaryAmount').trim() ? payrollNumber(typedIn('salaryAmount')) : NaN;
export const lastMonth = (): Month => typedIn('salaryStartMonth');
export const effectiveMonth = (): Month => typedIn('salaryEndMonth');

const salaryMonthValue = (date: Date): Month => deviceTime(date).slice(0, 7);

const isPercent = (percent: number): boolean => Number.isFinite(percent) && percent >= 0 && percent <= 100;

export function salaryPresentismoPercent(): number {
  const percent = Number(typedIn('salaryPresentismoPercent'));
  if (!isPercent(percent)) throw new Error('满勤奖比例必须在 0% 到 100% 之间。');
  return percent;
}

/** What a wage is reckoned from. Fails with what is missing. */
export function salaryConditions(): { previousSalary: number; month: Month; presentismoPercent: number } {
  const previousSalary = typedSalary();
  const month = effectiveMonth();
  const presentismoPercent = salaryPresentismoPercent();
  if (!(previousSalary > 0)) throw new Error('请输入大于 0 的基础工资。');
  if (!month) throw new Error('请选择工资生效月份。');
  return { previousSalary, month, presentismoPercent };
}

let proposedMonth: Month = '';

/** The last adjustment was a month ago, the next one is for this month, until a saved one says otherwise. */
export function initializeSalaryMonthControls(now = new Date()): void {
  const month = salaryMonthValue(now);
  proposedMonth = month;
  for (const [id, value] of [
    ['salaryStartMonth', addMonths(month, -1)],
    ['salaryEndMonth', month],
  ] as const) {
    const input = $<HTMLInputElement>(`#${id}`);
    if (!input) continue;
    input.min = `${now.getFullYear() - 1}-01`;
    input.max = `${now.getFullYear() + 1}-01`;
    input.value = value;
  }
}

/** The page has stood open since last month. What was chosen or reckoned stays. */
export function followSalaryMonth(): void {
  if (state.salaryResults || effectiveMonth() !== proposedMonth) return;
  initializeSalaryMonthControls();
  const start = $<HTMLInputElement>('#salaryStartMonth');
  if (start && state.salaryPreviousRecord) start.value = state.salaryPreviousRecord.effective_month;
}

/** Needs no official figures. */
export function renderSalaryPresentismoPreview(): void {
  const salary = typedSalary();
  const percent = Number(typedIn('salaryPresentismoPercent'));
  const bonus = salary >= 0 && isPercent(percent) ? (salary * percent) / 100 : Number.NaN;
  setOptionalTextContent('salaryPresentismoAmount', salaryMoney(bonus));
  setOptionalTextContent('salaryPresentismoTotal', salaryMoney(salary + bonus));
}
