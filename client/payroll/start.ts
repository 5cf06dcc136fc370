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

/** What somebody has earned, and what a wage must become. */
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
