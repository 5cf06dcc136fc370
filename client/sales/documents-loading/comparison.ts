/*
 * Reads the comparison of periods and draws it, as long as its fold is open and the documents
 * report is on the page. One shared record holds the load that is running or drawn: a new load
 * aborts it and takes its place, and an answer is drawn only if its own load is still the recorded
 * one. A load that ends undrawn removes its record, which is what permits the same question to be
 * asked again.
 */
import { type PeriodComparison, type PeriodComparisonQuery, salesPaths } from '../../../contract/sales';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent, readFor } from '../../core/current';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { renderSalesPeriodComparison, renderSalesPeriodComparisonPlaceholder } from '../period-comparison/chart';
import { emptyLegend } from '../period-comparison/legend';
import { salesPresetDates } from '../periods/presets';
import { salesLocalDate } from '../session/dates';
import { salesScope } from '../session/scope';
import { reportOptions } from './requests';

interface ComparisonLoad {
  /**
   * Scope and query in one string: equal keys mean that the same figures would be asked for.
   */
  readonly key: string;
  readonly controller: AbortController;
  isDrawn: boolean;
}

/** Runs still, or has drawn what is shown. Whoever comes back asks again for what was never drawn. */
let latest: ComparisonLoad | null = null;

const isOpen = (): boolean => $<HTMLDetailsElement>('#salesComparisonDetails')?.open === true;
const chosen = (name: string): string => $<HTMLSelectElement>(`#salesComparison${name}`)?.value ?? '';

function chosenUnit(): PeriodComparison['unit'] {
  const unit = $('[data-sales-comparison-unit][aria-pressed="true"]')?.dataset.salesComparisonUnit;
  // Weeks are the fallback when no unit is pressed or its value is unknown.
  return unit === 'day' || unit === 'month' ? unit : 'week';
}

/** Months are compared year by year. */
function latestPeriod(unit: PeriodComparison['unit']): { start: string; end: string } {
  if (unit !== 'month') return salesPresetDates(unit === 'day' ? 'today' : 'week');
  const year = salesLocalDate().slice(0, 4);
  // A whole calendar year, even if it has only begun: the local date 2026-03-01 gives 2026-01-01
  // to 2026-12-31.
  return { start: `${year}-01-01`, end: `${year}-12-31` };
}

function comparisonQuery(unit: PeriodComparison['unit']): URLSearchParams {
  const { start, end } = latestPeriod(unit);
  // Typed by the keys of the contract, so a parameter added there doesn't compile until it is
  // filled here. Empty values are filtered out below, which is why a week is sent as no unit at
  // all.
  const query: Record<keyof PeriodComparisonQuery, string> = {
    start_date: start,
    end_date: end,
    period_count: chosen('Periods') || '4',
    register: chosen('Register'),
    operator: chosen('Operator'),
    unit: unit === 'week' ? '' : unit,
  };
  return new URLSearchParams(Object.entries(query).filter(([, value]) => value));
}

const isShown = (): boolean => isOpen() && state.salesTarget === 'documents';

/** Nothing while its fold is closed. */
export async function loadSalesPeriodComparison(options: { skipUnchanged?: boolean } = {}): Promise<void> {
  if (!isOpen()) return;
  // The last callback holds only if the reading ended without a drawing and the comparison is
  // still on the page.
  await readFor(
    salesScope,
    () => readComparison(options),
    () => latest === null && isShown(),
  );
}

async function readComparison({ skipUnchanged = false }): Promise<void> {
  const unit = chosenUnit();
  const query = comparisonQuery(unit);
  const key = JSON.stringify([salesScope(), String(query)]);
  // This matches a load that is still running as well as a drawn one; the caller then returns
  // without waiting for it.
  if (skipUnchanged && key === latest?.key) return;
  latest?.controller.abort();
  const own: ComparisonLoad = { key, controller: new AbortController(), isDrawn: false };
  latest = own;
  // The own load must already be recorded here, since this check compares against the record as it
  // stands now.
  const isSame = holdCurrent(salesScope, () => latest);
  const isCurrent = (): boolean => isSame() && isShown();
  emptyLegend();
  renderSalesPeriodComparisonPlaceholder();
  try {
    const path = `${salesPaths.periodComparison}?${query}`;
    const comparison = await services.api<PeriodComparison>(path, reportOptions(own.controller.signal));
    if (!isCurrent()) return;
    if (unit === 'month' && comparison.granularity !== 'month') {
      throw new Error('数据库电脑的版本还不能按年对比，请先更新');
    }
    renderSalesPeriodComparison(comparison);
    own.isDrawn = true;
  } catch (error) {
    if (!isCurrent()) return;
    renderSalesPeriodComparisonPlaceholder(`周期对比没有读到：${connectionErrorText(error)}`, true);
    emptyLegend();
  } finally {
    // An older load may end after a newer one has begun. If B has replaced A, the record is B when
    // A gets here, and A must not erase it.
    if (!own.isDrawn && latest === own) latest = null;
  }
}

export function cancelSalesPeriodComparison(): void {
  // A comparison already drawn stays on the page; only a running one is cut off.
  if (!latest || latest.isDrawn) return;
  latest.controller.abort();
  // Cleared at once, not when the aborted load ends: a call with skipUnchanged in between would
  // otherwise find the same key and ask nothing.
  latest = null;
  renderSalesPeriodComparisonPlaceholder('筛选已改，查询后显示对比');
}
