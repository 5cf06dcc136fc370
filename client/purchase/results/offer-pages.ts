import {
  type PurchaseResultRow,
  type PurchaseResultsQuery,
  purchasePaths,
  type ResultRun,
} from '../../../contract/purchase';
import type { CurrencyTest } from '../../core/current';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { groups } from '../results-offers/price-tiers';
import { PURCHASE_METRIC_FIELDS } from '../results-table/columns';
import type { PurchaseProductGroup } from '../services';
import { offersOfRun } from './runs';

/** Reads a run's offers, a thousand at a time. */

const pageSize = 1000;
const storeFigures: readonly string[] = PURCHASE_METRIC_FIELDS;

function askedFigures(): readonly string[] {
  const asked = window.VarnoPurchaseAnalysisSettings?.getMetricFields() ?? storeFigures.slice(0, 4);
  const sortedBy = state.purchaseResultsSort?.key ?? '';
  if (storeFigures.includes(sortedBy) && !asked.includes(sortedBy)) state.purchaseResultsSort = undefined;
  return asked;
}

function rowsOfRun(): PurchaseResultsQuery {
  const figures = askedFigures();
  const { selectedRun } = state;
  return {
    include_store_metrics: figures.length > 0,
    store_metric_fields: figures.join(),
    limit: pageSize,
    offset: 0,
    ...(selectedRun && { run_id: selectedRun }),
  };
}

const inAddress = (query: PurchaseResultsQuery): URLSearchParams =>
  new URLSearchParams(Object.entries(query).map(([name, value]) => [name, String(value)]));

function resultsQuery(limit: number | null): URLSearchParams {
  const rows = rowsOfRun();
  const search = searchText();
  const { purchaseResultsSort: sort } = state;
  return inAddress({
    ...rows,
    ...(search && { q: search }),
    ...(sort && { sort: sort.key, direction: sort.direction }),
    ...(limit !== null && { cost_change_limit: limit }),
  });
}

const searchText = (): string => $<HTMLInputElement>('#searchInput')?.value.trim() ?? '';

/** `fromServer` where the copy on this device would be no answer. */
function requestPage(query: URLSearchParams, offset: number, fromServer: boolean): Promise<PurchaseResultRow[]> {
  query.set('offset', String(offset));
  const options = fromServer ? { connectionDetection: true } : {};
  return services.api<PurchaseResultRow[]>(`${purchasePaths.results}?${query}`, options);
}

/** These rows as they are now. */
export const requestRows = (ids: readonly unknown[]): Promise<PurchaseResultRow[]> =>
  requestPage(inAddress({ ...rowsOfRun(), ids: ids.join() }), 0, true);

/** The server reads a few pages side by side, once it has found the rows for the first one. */
const pagesAtOnce = 3;

export const isOffline = (): boolean => window.LumatraOffline?.isOffline ?? false;

/** Without a network nothing was found in the copy on this device: what it has never kept may well be there. */
export async function refuseUnknownRun(): Promise<void> {
  const { selectedRun } = state;
  const kept = await services.api<ResultRun[]>(purchasePaths.resultRuns);
  if (kept.some(({ id }) => !selectedRun || id === selectedRun)) return;
  throw new Error('没有网络，这台设备也没有保存这份结果');
}

/** Null once nobody wants them any more. */
export async function readGroups(
  limit: number | null,
  isCurrent: CurrencyTest,
  tellProgress: (rows: number) => void,
): Promise<PurchaseProductGroup[] | null> {
  const query = resultsQuery(limit);
  const offers = offersOfRun(state.selectedRun);
  const pages = [requestPage(query, 0, false)];
  const found: PurchaseProductGroup[] = [];
  // Who has answered first answers all of it: the copy on this device has other rows in another order.
  let isCopy: boolean | undefined;
  for (let read = 0; ; ) {
    const page = (await pages.shift()) ?? [];
    if (isCopy === undefined) {
      isCopy = isOffline();
      if (isCopy && page.length === 0) await refuseUnknownRun();
    }
    if (!isCurrent()) return null;
    if (isCopy && !isOffline()) throw new Error('网络恢复了，请重新查询');
    found.push(...groups(page, limit));
    if (page.length < pageSize) return found;
    read += pageSize;
    tellProgress(read);
    for (let next = read + pages.length * pageSize; pages.length < pagesAtOnce; next += pageSize) {
      if (pages.length > 0 && next >= offers) break;
      const further = requestPage(query, next, !isCopy);
      // One that is no longer needed may fail unheard.
      further.catch(() => {});
      pages.push(further);
    }
  }
}
