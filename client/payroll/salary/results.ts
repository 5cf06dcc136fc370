/*
 * Reckons the wage by each scheme from one set of figures and hands the outcome to the cards, the
 * basis and the baseline selector. The selected result is drawn by the callers afterwards.
 */
import type { SalaryIndices, SalaryScheme } from '../../../contract/payroll';
import { state } from '../../core/state';
import type { SalaryResults, SalarySchemeResult } from '../salary-records';
import {
  salaryCalculateFromSnapshots,
  salaryCurrentPointsForScheme,
  salaryPreviousPointsForScheme,
} from '../salary-schemes/schemes';
import { renderSalaryBaselineSelector } from './baseline';
import { renderSalaryCard } from './cards';
import { salaryConditions } from './form';
import { renderSalaryCalculationBasis, selectedResult } from './selected';

const inOrder: readonly SalaryScheme[] = ['ipc', 'mixed', 'salary_index', 'icl'];

/** Reckons all four ways with the same figures. Fails, and leaves the last results, when a condition is missing. */
export function calculateSalaryResults({ sources }: SalaryIndices): { available: SalaryScheme[] } {
  // Throws before anything is drawn, so cards and `state` still belong together.
  const { previousSalary, month, presentismoPercent } = salaryConditions();
  const beginning = { record: state.salaryPreviousRecord, baseline: state.salarySeedPeriod };
  const results: SalaryResults = {};
  for (const scheme of inOrder) {
    const previous = salaryPreviousPointsForScheme(scheme, sources, beginning);
    const current = salaryCurrentPointsForScheme(scheme, sources, month);
    // Without a beginning or a current point the result is null, and the card explains why.
    const result: SalarySchemeResult | null =
      previous &&
      current &&
      salaryCalculateFromSnapshots({ scheme, previousSalary, presentismoPercent, previous, current });
    results[scheme] = result;
    renderSalaryCard(scheme, result, sources, month);
  }
  // Must precede the basis, since `selectedResult` reads from `state`.
  state.salaryResults = results;
  renderSalaryCalculationBasis(selectedResult());
  renderSalaryBaselineSelector();
  // If icl alone gave null, three remain, and the status line mentions that.
  return { available: inOrder.filter((scheme) => results[scheme]) };
}
