import { areaReady } from '../core/later-areas';
import { startAttendance } from './attendance/start';
import { activatePayroll, bindPayrollPage } from './page/setup';
import { startPurchases } from './purchases/rows';
import { startPayrollRules } from './rules/form';
import { startPayrollTyping } from './rules/typing';
import { startSalaryCalculator } from './salary/start';
import { startSalaryHistory } from './salary-history/start';
import { startSalarySources } from './salary-sources/panel';
import { calculate } from './settlement/calculate';
import { basisLabels, cycleLabels, statuses } from './settlement/tables';

/**
 * What somebody has earned, and what a wage must become.
 *
 * - `page/` One employee and one period on the desk: who, what came out, what was paid before
 * - `attendance/` When did she work, and which of those days were holidays?
 * - `rules/` By what is she paid: hours, days, extras
 * - `purchases/` What did she take home from the shop, and what else is added or taken off?
 * - `settlement/` What has she earned? The server reckons with it too
 * - `slip/` The paper that she signs, in her language as well
 * - `salary/` What must a wage become, now that prices have risen?
 * - `salary-schemes/` The four ways to reckon that. The server goes by them too
 * - `salary-sources/` Up to which month have the official figures been published?
 * - `salary-history/` What were wages raised to before?
 */
export function start(): void {
  // They know whether a typed comma stands before the decimals: without them 1500,50 would be a hundred times as much.
  void areaReady('calculators').catch(() => {});
  startPayrollTyping();
  startPayrollRules();
  startAttendance();
  startPurchases();
  bindPayrollPage();
  startSalaryCalculator();
  startSalaryHistory();
  startSalarySources();
  window.VarnoPayroll = { calculate, cycleLabels, basisLabels, statuses, activate: activatePayroll };
}
