/*
 * Draws the result of the chosen scheme: amount, formula, basis and whether it can be saved.
 * `selectedSalaryScheme` reads the ticked button, whereas `selectedResult` goes by
 * `state.salaryScheme`, which `renderSalarySchemeSelection` sets from it. After a change of the
 * scheme or the results `renderSelectedSalaryResult` has to be called, as nothing here watches
 * `state`.
 */
import type { SalaryScheme } from '../../../contract/payroll';
import { $, setOptionalTextContent } from '../../core/dom';
import { state } from '../../core/state';
import type { SalarySchemeResult } from '../salary-records';
import { salaryMethodLabels, salaryMoney, salaryPeriodLabel, salaryTrendText } from '../salary-schemes/words';
import { noNewPeriod } from './cards';
import { effectiveMonth } from './form';

/** The way that the owner has ticked, and what comes out of it. */

const none = '—';

export function selectedSalaryScheme(): SalaryScheme {
  const ticked = $<HTMLInputElement>('input[name="salaryScheme"]:checked')?.value;
  // No tick or an unknown value gives 'mixed'.
  return (Object.keys(salaryMethodLabels) as SalaryScheme[]).find((scheme) => scheme === ticked) ?? 'mixed';
}

/**
 * Null before a calculation as well as when the scheme gave nothing.
 */
export const selectedResult = (): SalarySchemeResult | null => state.salaryResults?.[state.salaryScheme] ?? null;

export function renderSalaryCalculationBasis(result: SalarySchemeResult | null = null): void {
  const from = result ? salaryPeriodLabel(result.previousReference) : none;
  const to = result ? salaryPeriodLabel(result.currentReference) : none;
  // Taken from the form, so it shows even while the other fields are dashes.
  setOptionalTextContent('salaryBasisMonth', salaryPeriodLabel(effectiveMonth()));
  setOptionalTextContent('salaryBasisPrevious', from);
  setOptionalTextContent('salaryBasisCurrent', to);
  setOptionalTextContent('salaryBasisSpan', result ? `${from} → ${to}` : none);
}

export function renderSelectedSalaryResult(): void {
  const result = selectedResult();
  const save = $<HTMLButtonElement>('#saveSalaryAdjustment');
  if (save) save.disabled = !result;
  // The one next step is either to reckon or to save.
  $('#calculateSalary')?.classList.toggle('main', !result);
  // Goes by the whole set: a scheme without a result doesn't make the cards outdated.
  $('#salarySchemes')?.classList.toggle('outdated', state.salaryResults === null);
  setOptionalTextContent('salarySelectedTitle', `${salaryMethodLabels[state.salaryScheme]}方案`);
  setOptionalTextContent('salarySelectedResult', salaryMoney(result?.amount ?? Number.NaN));
  setOptionalTextContent('salarySelectedFormula', result ? formulaText(result) : missingText());
  renderSalaryCalculationBasis(result);
}

/**
 * Once figures have been read, the advice is to reckon again rather than to fetch them first.
 */
const missingText = (): string =>
  state.salaryData ? '所选方案还没有结果，请重新计算。' : '请先点“读取官方数据并计算”。';

function formulaText(result: SalarySchemeResult): string {
  const { factor, basicAmount, presentismoPercent, presentismoAmount, amount, noNewReferencePeriod } = result;
  // Nothing is added up here; the three amounts come from the result as they are, for example
  // 1.080.000 ＋ 108.000 ＝ 1.188.000 at 10%.
  const sum = `${salaryMoney(basicAmount)} ＋ 满勤奖 ${presentismoPercent}%（${salaryMoney(presentismoAmount)}）＝${salaryMoney(amount)}。`;
  return `${salaryTrendText(factor)} · ${sum}${noNewReferencePeriod ? noNewPeriod : ''}`;
}
