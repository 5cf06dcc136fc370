import { type InquiryRow, inquiryPaths, longestProductList } from '../../../contract/inquiry';
import type { Id } from '../../../contract/values';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { isWindowsFullCatalogMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { ensureProductCategorySelection } from '../categories/filter';
import { typedQuery } from '../search-box/box';
import { inquirySearchMode } from '../search-box/modes';
import { showListStatus, tableMessage } from '../search-box/progress';
import { beginListReading, hearsEveryChange, startAnnouncedChanges, takeChangedProducts } from './announced-changes';
import { catalogueAddress, searchProducts } from './requests';
import { withPendingSave, withRowsReplaced } from './saved-products';

/** The desktop shell holds the chosen store's whole list in memory and looks through it without asking the server. */

/** From here on the list counts as too long to be looked through by eye, and a single match in it isn't opened by itself. */
export const longList = 25_000;

/** Store and categories: what the list in memory belongs to. */
export function currentWindowsMarketLoadKey(): string {
  const storeId = chosenStoreId();
  ensureProductCategorySelection(storeId);
  return JSON.stringify([storeId, state.marketPrimaryCategory?.name ?? '', state.marketSecondaryCategory?.name ?? '']);
}

function setWindowsMarketRetry(shown: boolean): void {
  $('#retryWindowsMarketLoad')?.classList.toggle('hidden', !shown);
}

/** A list this young is the database's own, also where the page doesn't hear of the changes in it. */
const freshMs = 30_000;
let listReadAt = 0;

function isKnownToBeCurrent(): boolean {
  if (!state.marketFullReady || state.marketFullLoadKey !== currentWindowsMarketLoadKey()) return false;
  if (Date.now() - listReadAt < freshMs) return true;
  return hearsEveryChange(String(services.inquiryStoreDatabaseResource(chosenStoreId())?.id ?? ''));
}

/** Reading tens of thousands of products once more holds up the page: as a rule only the changed ones are read. */
export async function bringCatalogueUpToDate(): Promise<boolean> {
  const changed = isKnownToBeCurrent() ? takeChangedProducts() : null;
  if (changed?.length === 0) return true;
  if (changed && (await readAgain(changed).catch(() => false))) return true;
  return loadWindowsFullMarketProducts({ force: true });
}

/** Fails when the list has become another one meanwhile. */
async function readAgain(barcodes: readonly string[]): Promise<boolean> {
  const isCurrent = holdCurrent(() => state.marketFullLoadGeneration, currentWindowsMarketLoadKey);
  const query = { mode: 'barcode', store_id: chosenStoreId(), limit: 1, offset: 0 };
  const replies = await Promise.all(barcodes.map((barcode) => searchProducts({ ...query, q: barcode })));
  if (!isCurrent()) return false;
  // An unknown code finds those that begin with it: the product is gone, or in another category now.
  const found = replies.flatMap((rows, index) => rows.filter((row) => String(row.barcode) === barcodes[index]));
  state.marketAllRows = withRowsReplaced(state.marketAllRows, barcodes, found);
  applyWindowsFullMarketQuery();
  return true;
}

export function startFullCatalogue(): void {
  startAnnouncedChanges();
  $('#retryWindowsMarketLoad')?.addEventListener('click', () => void services.retryCurrentDatabaseBackup());
}

/** True when products are on hand, from the database or from a chosen backup. */
export async function loadWindowsFullMarketProducts({ force = false } = {}): Promise<boolean> {
  if (!isWindowsFullCatalogMode()) return false;
  if (services.usingChosenDatabaseBackup() && !services.databaseBackupReconnectPending()) {
    services.applyChosenWindowsBackupQuery();
    return true;
  }
  const storeId = chosenStoreId();
  const key = currentWindowsMarketLoadKey();
  if (!storeId) return false;
  if (!force && key === state.marketFullLoadKey) {
    if (state.marketFullLoadPromise) return state.marketFullLoadPromise;
    if (state.marketFullReady) {
      applyWindowsFullMarketQuery();
      return true;
    }
  }
  return beginLoad(storeId, key);
}

function beginLoad(storeId: Id, key: string): Promise<boolean> {
  state.marketFullLoadRead?.abort();
  const read = new AbortController();
  const generation = state.marketFullLoadGeneration + 1;
  Object.assign(state, {
    marketFullLoadRead: read,
    marketFullLoadGeneration: generation,
    marketFullLoadKey: key,
    marketFullReady: false,
  });
  beginListReading();
  showListStatus('');
  setWindowsMarketRetry(false);
  const isCurrent = (): boolean =>
    !read.signal.aborted &&
    state.marketFullLoadGeneration === generation &&
    state.marketFullLoadKey === key &&
    currentWindowsMarketLoadKey() === key;
  const load = readWholeList(storeId, read.signal, isCurrent).finally(() => {
    if (state.marketFullLoadGeneration === generation) state.marketFullLoadPromise = null;
  });
  state.marketFullLoadPromise = load;
  return load;
}

async function readWholeList(storeId: Id, signal: AbortSignal, isCurrent: () => boolean): Promise<boolean> {
  try {
    const reply = await services.api<InquiryRow[]>(
      catalogueAddress(inquiryPaths.list, { store_id: storeId, limit: longestProductList }),
      { signal },
    );
    if (!isCurrent() || !(await services.verifyDatabaseBackupConnection({ signal })) || !isCurrent()) return false;
    state.marketAllRows = withPendingSave(Array.isArray(reply) ? reply : [], storeId, true);
    state.marketFullReady = true;
    listReadAt = Date.now();
    services.markDatabaseBackupRecovered();
    adoptTypedQuery();
    applyWindowsFullMarketQuery();
    const isLong = state.marketAllRows.length >= longList;
    showListStatus(isLong ? '商品很多，输入关键词或选择分类可以更快找到' : '');
    setWindowsMarketRetry(false);
    return true;
  } catch (error) {
    return isCurrent() ? handleFailedLoad(error, isCurrent) : false;
  }
}

/** What has been typed while the list was on its way counts, as if it had been there. */
function adoptTypedQuery(): void {
  const mode = inquirySearchMode();
  if (state.marketSearchQuery !== '' || (mode !== 'keyword' && mode !== 'internal')) return;
  state.marketSearchQuery = typedQuery();
  state.marketSearchMode = mode;
}

async function handleFailedLoad(error: unknown, isCurrent: () => boolean): Promise<boolean> {
  if (services.databaseBackupReconnectPending()) {
    if (services.usingChosenDatabaseBackup()) {
      state.marketFullReady = true;
      services.applyChosenWindowsBackupQuery();
    }
    showListStatus('还没有连上商品数据库，继续显示已有的商品');
    return false;
  }
  if (await services.promptDatabaseBackup(error)) {
    showListStatus('');
    return true;
  }
  if (!isCurrent()) return false;
  state.marketFullReady = false;
  if (state.marketSearchRows.length === 0 || tableMessage()?.kind === 'reading') {
    services.showInquiryMessage('failed', '商品没有读取成功', '请检查连接后再查一次。');
  }
  showListStatus(`全部商品没有读取成功：${connectionErrorText(error).replace(/。$/, '')}，请重新读取`);
  setWindowsMarketRetry(true);
  return false;
}

/** Shows what the present search finds in the list. */
export function applyWindowsFullMarketQuery(): void {
  if (services.applyInquirySimilarQuery()) return;
  if (services.usingChosenDatabaseBackup()) {
    services.applyChosenWindowsBackupQuery();
    return;
  }
  const { marketAllRows, marketSearchQuery, marketSearchMode } = state;
  state.marketSearchRows = services.filterWindowsMarketRows(marketAllRows, marketSearchQuery, marketSearchMode);
  services.renderMarketSearchRows();
}
