/*
 * Stores one past salary adjustment for a demonstration account, reckoned with the client's
 * functions from the index figures as they stood at that time.
 */
import type { Database } from 'better-sqlite3';
import {
  salaryCalculateFromSnapshots,
  salaryCurrentPointsForScheme,
  salaryPreviousPointsForScheme,
} from '../../client/payroll/salary-schemes/schemes';
import { salaryAdjustment } from '../../client/payroll/salary-schemes/snapshots';
import type { Id } from '../../contract/values';
import { addDays, dayMs, storeDay } from '../store/store-time';
import { SalaryAdjustments } from './salary-adjustments';
import { SalaryIndexSeries } from './salary-indices';

/**
 * In days, thirteen weeks.
 */
const quarter = 91;

/** Wages were raised three months ago, for the three months before: now they have to be again. */
export function addDemoAdjustment(db: Database, accountId: Id, now: number): void {
  // For a now of 20 March 2026 this is 19 December 2025. The raise then takes effect in 2025-12,
  // and the month before it, another 91 days back, is 2025-09.
  const raisedAt = now - quarter * dayMs;
  const monthOf = (days: number): string => addDays(storeDay(raisedAt), -days).slice(0, 7);
  // Read as of the raise, so no figure is used that came out later.
  const { sources } = new SalaryIndexSeries().read(raisedAt);
  const previous = salaryPreviousPointsForScheme('mixed', sources, {
    record: null,
    baseline: sources.ipc.points.at(-4)?.period ?? '',
  });
  const current = salaryCurrentPointsForScheme('mixed', sources, monthOf(0));
  const previousSalary = 1_250_000;
  const result =
    previous &&
    current &&
    salaryCalculateFromSnapshots({ scheme: 'mixed', previousSalary, presentismoPercent: 10, previous, current });
  // Without figures for both ends there is no adjustment, and the account simply has none.
  if (!result) return;
  const conditions = { previousRecord: null, lastMonth: monthOf(quarter), effectiveMonth: monthOf(0), previousSalary };
  new SalaryAdjustments(db, accountId).add(
    salaryAdjustment(result, { ...conditions, sources, now: new Date(raisedAt) }),
  );
}
