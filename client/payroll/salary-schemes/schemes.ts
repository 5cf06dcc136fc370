import type { SalaryAdjustmentInput, SalaryIndexKey, SalaryIndices, SalaryScheme } from '../../../contract/payroll';
import type { Month } from '../../../contract/values';
import type { SalaryIndexPoint, SalaryPoints, SalarySchemeResult } from '../salary-records';
import {
  allPoints,
  commonMonths,
  daysOf,
  isUsableIndex,
  monthsOf,
  salaryIclPoint,
  salaryLastIclPointForMonth,
  salaryLatestCommonPoints,
  salaryLatestMonthlyPoint,
  salaryMonthlyPoint,
} from './points';
import { salarySavedCurrentPoint } from './snapshots';
import { salarySchemeSources } from './sources';

/** The four ways to say what a wage must become. */

type Sources = Partial<SalaryIndices['sources']>;

/** What an adjustment goes on from. */
export interface SalaryBeginning {
  record: Pick<SalaryAdjustmentInput, 'calculation_method' | 'index_snapshots'> | null;
  /** The month or day that the owner has chosen; it counts where the record says nothing. */
  baseline: string;
}

/** Where the last adjustment of the same scheme has ended. */
export function pointsOfRecord(scheme: SalaryScheme, record: SalaryBeginning['record']): SalaryPoints | null {
  if (record?.calculation_method !== scheme) return null;
  return allPoints(salarySchemeSources[scheme], (key) => salarySavedCurrentPoint(record, key));
}

export function salaryPreviousPointsForScheme(
  scheme: SalaryScheme,
  sources: Sources,
  { record, baseline }: SalaryBeginning,
): SalaryPoints | null {
  const saved = pointsOfRecord(scheme, record);
  if (saved || !baseline) return saved;
  const selectionOrigin = record ? 'replaced_baseline' : 'first_baseline';
  const find = scheme === 'icl' ? salaryIclPoint : salaryMonthlyPoint;
  return allPoints(salarySchemeSources[scheme], (key) => {
    const point = find(sources[key], baseline);
    return point && { ...point, selectionOrigin };
  });
}

/** Monthly series count with what was published last, whatever month the wage is for. */
export function salaryCurrentPointsForScheme(
  scheme: SalaryScheme,
  sources: Sources,
  effectiveMonth: Month,
): SalaryPoints | null {
  const { ipc, ripte, salary_index, icl } = sources;
  const find = {
    icl: () => ({ icl: salaryLastIclPointForMonth(icl, effectiveMonth) }),
    ipc: () => ({ ipc: salaryLatestMonthlyPoint(ipc) }),
    mixed: () => salaryLatestCommonPoints(ipc, ripte),
    salary_index: () => ({ salary_index: salaryLatestMonthlyPoint(salary_index) }),
  };
  const latest: Partial<Record<SalaryIndexKey, SalaryIndexPoint | null>> = find[scheme]() ?? {};
  return allPoints(salarySchemeSources[scheme], (key) => {
    const point = latest[key];
    return point ? { ...point, selectionOrigin: 'latest' } : null;
  });
}

export const salaryPointReference = (point: SalaryIndexPoint | undefined): string => point?.period || point?.date || '';

/** Null when one of them is missing, or the later figure is older than the earlier one. */
function factorOf(previous: SalaryIndexPoint | undefined, current: SalaryIndexPoint | undefined): number | null {
  const [from, to] = [salaryPointReference(previous), salaryPointReference(current)];
  if (!previous || !current || !from || !to || to < from) return null;
  if (!isUsableIndex(previous.index) || !isUsableIndex(current.index)) return null;
  // A figure that was corrected later raises nobody's wage twice.
  return from === to ? 1 : current.index / previous.index;
}

export function salaryCalculateFromSnapshots({
  scheme,
  previousSalary,
  presentismoPercent,
  previous,
  current,
}: {
  scheme: SalaryScheme;
  previousSalary: number;
  presentismoPercent: number;
  previous: SalaryPoints;
  current: SalaryPoints;
}): SalarySchemeResult | null {
  const keys = salarySchemeSources[scheme];
  const factors: number[] = [];
  for (const key of keys) {
    const factor = factorOf(previous[key], current[key]);
    if (factor === null) return null;
    factors.push(factor);
  }
  const product = factors.reduce((all, factor) => all * factor, 1);
  // Between prices and wages: their product alone would give both rises at once.
  const factor = scheme === 'mixed' ? Math.sqrt(product) : product;
  const basicAmount = previousSalary * factor;
  const presentismoAmount = (basicAmount * presentismoPercent) / 100;
  const [first = 'ipc'] = keys;
  return {
    scheme,
    factor,
    basicAmount,
    presentismoPercent,
    presentismoAmount,
    amount: basicAmount + presentismoAmount,
    previous,
    current,
    previousReference: salaryPointReference(previous[first]),
    currentReference: salaryPointReference(current[first]),
    noNewReferencePeriod: keys.every(
      (key) => salaryPointReference(previous[key]) === salaryPointReference(current[key]),
    ),
  };
}

/** What a first adjustment can go on from, the newest first. */
export function salaryBaselineValues(scheme: SalaryScheme, sources: Sources): string[] {
  const values = {
    icl: () => daysOf(sources.icl),
    ipc: () => monthsOf(sources.ipc),
    mixed: () => commonMonths(sources.ripte, sources.ipc),
    salary_index: () => monthsOf(sources.salary_index),
  };
  return values[scheme]().reverse();
}
