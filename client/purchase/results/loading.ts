import { holdCurrent } from '../../core/current';
import { $, html } from '../../core/dom';
import { isSunmiHandheldMode } from '../../core/host/mode';
import { isPanelShown } from '../../core/navigation/shown-area';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { blank } from '../../ui/look/blank';
import { readAgainOnceConnected } from '../../ui/look/unread';
import { count, money } from '../../ui/numbers/amounts';
import { groups } from '../results-offers/price-tiers';
import { sortRows } from '../results-offers/sorting';
import { editableBarcode } from '../results-window/product-edit';
import { show, showChanged, showMessage } from '../results-window/window';
import type { PurchaseProductGroup } from '../services';
import { commit } from './filter';
import { isOffline, readGroups, requestRows } from './offer-pages';

/** Reads the offers of the chosen run and shows them. The table stays as it was until all of them are there. */

let loads = 0;

function say(text: string): void {
  const line = $('#purchaseResultsCount');
  if (line) line.textContent = text;
}

function setReading(isReading: boolean): void {
  const body = $('#resultsBody');
  if (body) body.ariaBusy = String(isReading);
}

const noRun = blank(
  'blank',
  '最近7天暂无结果',
  '先读取一个供应商的价格，再回到这里比较。',
  html`<button class="key" type="button" data-purchase-tab="crawler">去采集价格</button>`,
);
const notRead = blank(
  'failed',
  '没有读到供应商的价格',
  '请检查网络后再试。',
  html`<button class="key" type="submit" form="purchaseResultsForm">重新查询</button>`,
);
const reading = html`<p class="pa-reading"><i class="busy-ring"></i>正在读取供应商的价格…</p>`;

interface Shown {
  readonly run: string | null;
  readonly groups: readonly PurchaseProductGroup[];
  /** Up to which difference. */
  readonly limit: number | null;
}
/** What the table shows. */
let shown: Shown = { run: null, groups: [], limit: null };

function showGroups(found: PurchaseProductGroup[], limit: number | null): void {
  const { purchaseResultsSort: sort, selectedRun: run } = state;
  shown = { run, groups: sort ? sortRows(found, sort.key, sort.direction) : found, limit };
  if (run || found.length > 0) show(shown.groups, { money, offline: isOffline(), editableBarcode });
  else showMessage(noRun);
  sayCount();
}

const sayCount = (): void => say(`共 ${count(shown.groups.length)} 件商品`);

/**
 * The connection, the shop or the run changed meanwhile, and nobody has asked again. A page that has just opened may still
 * be going over to the shop's own network: it reads once more. Whoever has chosen another run asks for it himself.
 */
function giveUp(isUnchanged: () => boolean): void {
  const hasRows = shown.groups.length > 0;
  if (hasRows) sayCount();
  else tellUnread();
  const isOtherRun = hasRows && shown.run !== state.selectedRun;
  if (!isUnchanged() && !isOtherRun) loadResults().catch(() => {});
}

export function tellUnread(error?: unknown): void {
  say('读取失败，请重新查询');
  if (shown.groups.length === 0) showMessage(notRead);
  readAgainOnceConnected($('#purchaseResultsCount'), error, () => services.loadVisiblePanel('results'));
}

/** Reads the offers for these products again. They keep their places, also when they would no longer be found. */
export async function readProducts(barcodes: ReadonlySet<string>): Promise<void> {
  const offered = shown.groups.filter(({ match_barcode }) => barcodes.has(match_barcode));
  if (offered.length === 0) return;
  const isCurrent = holdCurrent(() => loads);
  const rows = await requestRows(offered.map(({ id }) => id));
  if (!isCurrent()) return;
  const read = new Map(rows.map((row) => [row.id, row]));
  const { limit } = shown;
  shown = {
    ...shown,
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
  // Another wholesaler's prices must not stand below this one's name, least of all when these can't be read.
  if (shown.run !== state.selectedRun) shown = { run: state.selectedRun, groups: [], limit };
  if (shown.groups.length === 0) showMessage(reading);
  try {
    const found = await readGroups(limit, isCurrent, (rows) => say(`正在读取… 已读 ${count(rows)} 件`));
    if (found) showGroups(found, limit);
    else if (load === loads) giveUp(isUnchanged);
    return found !== null;
  } catch (error) {
    if (!isCurrent()) {
      if (load === loads) giveUp(isUnchanged);
      return false;
    }
    tellUnread(error);
    throw error;
  } finally {
    if (load === loads) setReading(false);
  }
}
