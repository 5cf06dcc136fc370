/*
 * Turns the calculated result of the selected scheme into the record to be saved, taking the
 * previous record and index sources from the shared state and the months and wage from the form.
 */
import type { SalaryAdjustmentInput } from '../../../contract/payroll';
import { state } from '../../core/state';
import { effectiveMonth, lastMonth, typedSalary } from '../salary/form';
import { selectedSalaryScheme } from '../salary/selected';
import { salaryAdjustment } from '../salary-schemes/snapshots';

/** What is kept of the ticked way. */
export function salarySavePayload(): SalaryAdjustmentInput {
  // Missing both before the first calculation and when this scheme came to nothing; either way
  // saving stops with a message.
  const result = state.salaryResults?.[selectedSalaryScheme()];
  if (!result) throw new Error('所选方案还没有结果，请先计算。');
  return salaryAdjustment(result, {
    previousRecord: state.salaryPreviousRecord,
    lastMonth: lastMonth() || null,
    effectiveMonth: effectiveMonth(),
    previousSalary: typedSalary(),
    sources: state.salaryData?.sources,
    now: new Date(),
  });
}
