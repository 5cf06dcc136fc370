import { type PurchaseResultRow, type PurchaseResultsQuery, purchasePaths } from '../../../contract/purchase';
import { holdCurrent } from '../../core/current';
import { $, html } from '../../core/dom';
import { isSunmiHandheldMode } from '../../core/host/mode';
import { isPanelShown } from '../../core/navigation/shown-area';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { blank } from '../../ui/look/blank';
import { count, money } from '../../ui/numbers/amounts';
import { groups } from '../results-window/price-tiers';
import { editableBarcode } from '../results-window/product-edit';
import { sortRows } from '../results-window/sorting';
import { show, showChanged, showMessage, shownRows } from '../results-window/window';
import type { PurchaseProductGroup } from '../services';
import { commit } from './filter';
import { offersOfRun } from './runs';

/** Reads the offers of the chosen run and shows them. The table stays as it was until all of them are there. */

const pageSize = 1000;
/** The shop's own figures that the server works out on request. */
const storeFigures = [
  'store_stock',
  'sales_30_days',
  'sales_60_days',
  'sales_180_days',
  'cost_price',
  'total_fee_percent',
  'store_profit_percent',
  'after_tax_price',
];

let loads = 0;

function askedFigures(): readonly string[] {
  const asked = window.VarnoPurchaseAnalysisSettings?.getMetricFields() ?? storeFigures.slice(0, 4);
  const sortedBy = state.purchaseResultsSort?.key ?? '';
  if (storeFigures.includes(sortedBy) && !asked.includes(sortedBy)) state.purchaseResultsSort = undefined;
  return asked;
}

export function resultsQuery(limit: number | null, search: string): URLSearchParams {
  const figures = askedFigures();
  const { selectedRun, purchaseResultsSort: sort } = state;
  const query: PurchaseResultsQuery = {
    include_store_metrics: figures.length > 0,
    store_metric_fields: figures.join(),
    limit: pageSize,
    offset: 0,
    ...(selectedRun && { run_id: selectedRun }),
    ...(search && { q: search }),
    ...(sort && { sort: sort.key, direction: sort.direction }),
    ...(limit !== null && { cost_change_limit: limit }),
  };
  return new URLSearchParams(Object.entries(query).map(([name, value]) => [name, String(value)]));
}

const searchText = (): string => $<HTMLInputElement>('#searchInput')?.value.trim() ?? '';

const requestPage = (query: URLSearchParams, offset = 0): Promise<PurchaseResultRow[]> => {
  query.set('offset', String(offset));
  return services.api<PurchaseResultRow[]>(`${purchasePaths.results}?${query}`);
};

/** The server reads a few pages side by side, once it has found the rows for the first one. */
const pagesAtOnce = 3;

/** Null once nobody wants them any more. */
async function readGroups(limit: number | null, isCurrent: () => boolean): Promise<PurchaseProductGroup[] | null> {
  const query = resultsQuery(limit, searchText());
  const offers = offersOfRun(state.selectedRun);
  const found: PurchaseProductGroup[] = [];
  const pages: Promise<PurchaseResultRow[]>[] = [];
  const ask = (offset: number): void => {
    const page = requestPage(query, offset);
    // One that is no longer needed may fail unheard.
    page.catch(() => {});
    pages.push(page);
  };
  ask(0);
  for (let read = 0; ; ) {
    const page = (await pages.shift()) ?? [];
    if (!isCurrent()) return null;
    found.push(...groups(page, limit));
    if (page.length < pageSize) return found;
    read += pageSize;
    say(`正在读取… 已读 ${count(read)} 件`);
    for (let next = read + pages.length * pageSize; pages.length < pagesAtOnce; next += pageSize) {
      if (pages.length > 0 && next >= offers) break;
      ask(next);
    }
  }
}

function say(text: string): void {
  const line = $('#purchaseResultsCount');
  if (line) line.textContent = text;
}

function setReading(isReading: boolean): void {
  const body = $('#resultsBody');
  if (body) body.ariaBusy = String(isReading);
}

/** What the table shows, and up to which difference. */
let shown: { readonly groups: readonly PurchaseProductGroup[]; readonly limit: number | null } = {
  groups: [],
  limit: null,
};

function showGroups(found: PurchaseProductGroup[], limit: number | null): void {
  const { purchaseResultsSort: sort } = state;
  shown = { groups: sort ? sortRows(found, sort.key, sort.direction) : found, limit };
  show(shown.groups, { money, offline: window.LumatraOffline?.isOffline ?? false, editableBarcode });
  say(`共 ${count(shown.groups.length)} 件商品`);
}

export const showsProduct = (barcode: string): boolean =>
  shown.groups.some(({ match_barcode }) => match_barcode === barcode);

/** Reads one product's offers again. It keeps its place, also when it would no longer be found. */
export async function readProduct(barcode: string): Promise<void> {
  const isCurrent = holdCurrent(() => loads);
  const rows = await requestPage(resultsQuery(null, barcode));
  if (!isCurrent()) return;
  const read = new Map(rows.map((row) => [row.id, row]));
  const { limit } = shown;
  shown = {
    limit,
    groups: shown.groups.map((group) => {
      const row = read.get(Number(group.id));
      return (row && (groups([row], limit)[0] ?? groups([row])[0])) || group;
    }),
  };
  showChanged(shown.groups);
}

export async function loadResults(): Promise<boolean> {
  const limit = commit();
  const load = ++loads;
  const isUnchanged = holdCurrent(
    () => state.connectionGeneration,
    () => services.posProductMetadataCacheKey(),
    () => state.selectedRun,
  );
  const isCurrent = () => load === loads && isUnchanged() && (!isSunmiHandheldMode() || isPanelShown('results'));
  if (!isCurrent()) return false;

  setReading(true);
  say('正在读取…');
  try {
    const found = await readGroups(limit, isCurrent);
    if (found) showGroups(found, limit);
    return found !== null;
  } catch (error) {
    if (!isCurrent()) return false;
    say('读取失败，请重新查询');
    if (shownRows().length === 0) {
      const again = html`<button class="key" type="submit" form="purchaseResultsForm">重新查询</button>`;
      showMessage(blank('failed', '没有读到供应商的价格', '请检查网络后再试。', again));
    }
    throw error;
  } finally {
    if (load === loads) setReading(false);
  }
}
