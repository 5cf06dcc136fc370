/*
 * Turns a reckoned result into the record that is sent for saving, and reads single figures back
 * out of such a record. Each figure becomes a row marked by its role and its series, and reading
 * finds it again by the same pair. The current rows of one adjustment serve as the previous points
 * of the next, which is why the index is stored itself and not just its reference.
 */
import type {
  SalaryAdjustment,
  SalaryAdjustmentInput,
  SalaryIndexKey,
  SalaryIndexSnapshot,
  SalaryIndexSource,
  SalaryIndices,
} from '../../../contract/payroll';
import type { Month } from '../../../contract/values';
import type { SalaryIndexPoint, SalarySchemeResult } from '../salary-records';
import { isUsableIndex } from './points';
import { salarySchemeSources } from './sources';

/** Official figures as they are kept with an adjustment, and read back for the next one. */

type Role = SalaryIndexSnapshot['point_role'];

function salarySnapshotRow(
  role: Role,
  sourceKey: SalaryIndexKey,
  point: SalaryIndexPoint,
  source?: SalaryIndexSource,
): SalaryIndexSnapshot {
  // The icl series is known by its day and the others by their month; the field that doesn't apply
  // is saved as null.
  const isDaily = sourceKey === 'icl';
  return {
    point_role: role,
    source_key: sourceKey,
    reference_period: isDaily ? null : point.period,
    reference_date: isDaily ? point.date : null,
    publication_date: point.publicationDate,
    index_value: point.index,
    source_url: point.sourceUrl || source?.source_url || '',
    official_status: 'official',
    selection_origin: role === 'current' ? 'latest' : (point.selectionOrigin ?? 'unknown'),
  };
}

export function savedPoint(
  { index_snapshots }: Pick<SalaryAdjustmentInput, 'index_snapshots'>,
  role: Role,
  sourceKey: SalaryIndexKey,
): SalaryIndexPoint | null {
  const row = index_snapshots.find(({ point_role, source_key }) => point_role === role && source_key === sourceKey);
  // A row with an index of 0 or no number is treated like a missing one, so the caller can fall
  // back on a chosen baseline.
  if (!row || !isUsableIndex(Number(row.index_value))) return null;
  return {
    period: row.reference_period || null,
    date: row.reference_date || null,
    index: Number(row.index_value),
    publicationDate: row.publication_date || null,
    sourceUrl: row.source_url || '',
    selectionOrigin: row.selection_origin,
  };
}

/** Where the adjustment ended: there the next one begins. */
export function salarySavedCurrentPoint(
  record: Pick<SalaryAdjustmentInput, 'index_snapshots'>,
  sourceKey: SalaryIndexKey,
): SalaryIndexPoint | null {
  const point = savedPoint(record, 'current', sourceKey);
  // The row was saved as the latest figure; as a beginning it must say that it comes from a
  // record, and this origin is saved with the next adjustment.
  return point && { ...point, selectionOrigin: 'previous_record' };
}

interface AdjustmentConditions {
  previousRecord: SalaryAdjustment | null;
  /** Of the last adjustment, when there is no record of it. */
  lastMonth: Month | null;
  /**
   * The month the new wage is for, which may differ from the months of the figures behind it.
   */
  effectiveMonth: Month;
  previousSalary: number;
  /**
   * Just a fallback for the source address of a figure whose point has none.
   */
  sources?: SalaryIndices['sources'] | undefined;
  now: Date;
}

/** A result as it is saved, with every official figure that it was reckoned from. */
export function salaryAdjustment(
  result: SalarySchemeResult,
  { previousRecord, lastMonth, effectiveMonth, previousSalary, sources, now }: AdjustmentConditions,
): SalaryAdjustmentInput {
  const { scheme } = result;
  // The percentage is the rise alone: a factor of 1.21 is saved as about 21. Amounts go in
  // unrounded, and adjusted_salary leaves out the bonus, which adjusted_total includes. With no
  // previous record, lastMonth stands in for its month and method_changed is false.
  return {
    previous_record_id: previousRecord?.id ?? null,
    previous_effective_month: previousRecord?.effective_month ?? lastMonth,
    effective_month: effectiveMonth,
    calculation_method: scheme,
    calculation_date: now.toISOString(),
    previous_salary: previousSalary,
    adjusted_salary: result.basicAmount,
    calculated_percentage: (result.factor - 1) * 100,
    presentismo_percentage: result.presentismoPercent,
    presentismo_amount: result.presentismoAmount,
    adjusted_total: result.amount,
    method_changed: previousRecord !== null && previousRecord.calculation_method !== scheme,
    calculation_snapshot: {
      formula: scheme === 'mixed' ? 'geometric_mean' : `${scheme}_ratio`,
      factor: result.factor,
      no_new_reference_period: result.noNewReferencePeriod,
      effective_month: effectiveMonth,
      previous_reference: result.previousReference,
      current_reference: result.currentReference,
    },
    index_snapshots: salarySchemeSources[scheme].flatMap((key) =>
      (['previous', 'current'] as const).flatMap((role) => {
        // A complete ipc result gives two rows and a mixed one four; a point that is absent leaves
        // its row out.
        const point = result[role][key];
        return point ? [salarySnapshotRow(role, key, point, sources?.[key])] : [];
      }),
    ),
  };
}
