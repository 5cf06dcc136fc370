import type { InquiryRow } from '../../../contract/inquiry';
import { connectionErrorText, isAbortError } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import type { Markup } from '../../core/dom';
import { isAndroidFullCatalogMode, isSunmiHandheldMode, isWindowsFullCatalogMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { noShop } from '../../ui/look/no-shop';
import { count } from '../../ui/numbers/amounts';
import { defaultInquirySort, hide, showListFromTop } from '../search-box/box';
import { hideSearchStatus, showListStatus, tableMessage, takeOverInquiry } from '../search-box/progress';
import { currentWindowsMarketLoadKey, loadWindowsFullMarketProducts } from './full-catalogue';
import { readOnLater, showListEnd } from './list-end';
import { readRecentProducts, searchProducts } from './requests';
import { withPendingSave } from './saved-products';

/** What the inquiry lists besides the answer to a search: the newest changes, and the further pages of either. */

export function resetMarketTextSearchPaging(): void {
  state.marketTextSearchMode = false;
  state.marketSearchLoading = false;
  state.marketSearchHasMore = false;
  state.marketSearchQuery = '';
  state.marketSearchMode = undefined;
  state.marketSearchStoreId = '';
  state.marketSearchOffset = 0;
  state.marketPageOrder = null;
}

/** Adds the products that aren't listed yet: a change meanwhile moves products from one page to the next. */
function withPage(rows: readonly InquiryRow[], page: readonly InquiryRow[]): InquiryRow[] {
  const listed = new Set(rows.map(({ barcode }) => String(barcode)));
  return [...rows, ...page.filter(({ barcode }) => !listed.has(String(barcode)))];
}

/** A page is read with one product more than it shows, which tells whether another page follows. */
export function cutPage(rows: readonly InquiryRow[], size: number): { page: InquiryRow[]; hasMore: boolean } {
  return { page: rows.slice(0, size), hasMore: rows.length > size };
}

/** One page is read at a time: a newer one takes its place. */
export function beginPageRead(): AbortController {
  state.marketPageRead?.abort();
  const read = new AbortController();
  state.marketPageRead = read;
  return read;
}

// --- The newest changes

type Unreadable = 'shared' | 'unpaired' | null;

/** Why the chosen store has nothing to list for this account. */
export function unreadableStore(storeId = chosenStoreId()): Unreadable {
  if (services.isAuthorizedInquiryStore(storeId)) return null;
  // Until the page has learnt of the stores nobody knows.
  if (!storeId) return state.dashboard ? 'unpaired' : null;
  if (!services.isOwnInquiryStore(storeId)) return 'shared';
  return services.hasOwnPosBinding() ? null : 'unpaired';
}

export async function loadRecentMarketProducts(reset = false): Promise<unknown> {
  if (isSunmiHandheldMode()) {
    state.marketSearchQuery = '';
    services.renderSunmiHandheldIdle();
    return false;
  }
  if (isAndroidFullCatalogMode()) {
    Object.assign(state, { marketSearchQuery: '', marketSearchMode: 'keyword', marketSort: defaultInquirySort });
    return services.refreshAndroidCatalog();
  }
  const storeId = chosenStoreId();
  if (!storeId) return undefined;
  const unreadable = unreadableStore(storeId);
  if (unreadable) {
    if (reset) (unreadable === 'shared' ? showSharedStoreInquiryPrompt : showUnpairedOwnStorePrompt)();
    return undefined;
  }
  if (!reset && (state.marketRecentLoading || !state.marketRecentHasMore)) return undefined;
  return readRecentPage(storeId, reset);
}

function beginRecentList(): void {
  takeOverInquiry();
  hideSearchStatus();
  showListFromTop();
  resetMarketTextSearchPaging();
  state.marketRecentOffset = 0;
  state.marketRecentHasMore = true;
  state.marketSelectedBarcode = null;
  state.marketSort = defaultInquirySort;
  // What is listed stays until the answer is there: most of it will be listed again.
  if (state.marketSearchRows.length === 0 || tableMessage()) {
    state.marketSearchRows = [];
    services.showInquiryMessage('reading', '正在读取商品…');
  }
  if (isWindowsFullCatalogMode() && currentWindowsMarketLoadKey() !== state.marketFullLoadKey) {
    state.marketAllRows = [];
    state.marketFullReady = false;
  }
}

async function readRecentPage(storeId: string, reset: boolean): Promise<void> {
  const isWindows = isWindowsFullCatalogMode();
  if (reset) beginRecentList();
  state.marketRecentMode = true;
  state.marketRecentLoading = true;
  showListStatus(state.marketRecentOffset > 0 ? '正在读取更多商品…' : '');
  if (isWindows) {
    hide('#marketRecentSentinel');
    void loadWindowsFullMarketProducts();
  }
  const read = beginPageRead();
  const isWanted = holdCurrent(
    () => state.marketPageRead,
    () => state.globalSearchRequestId,
    () => state.marketRecentMode,
  );
  const isSameStore = holdCurrent(currentWindowsMarketLoadKey);
  const isCurrent = (): boolean => isWanted() && isSameStore();
  const { marketRecentPageSize: size, marketRecentOffset: offset } = state;
  try {
    const query = { store_id: storeId, limit: size + 1, offset, ...state.marketPageOrder };
    const reply = await readRecentProducts(query, { signal: read.signal });
    if (isCurrent()) showRecentPage(cutPage(reply, size), reset);
  } catch (error) {
    const isListed = isWindows && state.marketFullReady;
    if (isCurrent() && !isListed && !isAbortError(error)) showRecentFailure(error, reset);
  } finally {
    if (state.marketPageRead === read) state.marketRecentLoading = false;
  }
  // The connection may have led the page to another store, and nobody else asks for its products.
  if (isWanted() && !isSameStore()) await loadRecentMarketProducts(true);
}

export function showRecentFailure(error: unknown, reset: boolean): void {
  if (reset) {
    state.marketSearchRows = [];
    services.showInquiryMessage('failed', '商品没有读取成功', '请检查连接后再查一次。');
  } else readOnLater(error);
  showListStatus(`商品读取失败：${connectionErrorText(error)}`);
}

function showRecentPage({ page, hasMore }: ReturnType<typeof cutPage>, reset: boolean): void {
  const isWindows = isWindowsFullCatalogMode();
  state.marketRecentOffset += page.length;
  state.marketRecentHasMore = hasMore && !isWindows;
  if (!isWindows || !state.marketFullReady) {
    const rows = reset ? page : withPage(state.marketSearchRows, page);
    // On the desktop the saved product waits for the whole list.
    state.marketSearchRows = isWindows ? rows : withPendingSave(rows, chosenStoreId());
    services.renderMarketSearchRows();
  }
  // There the whole list follows, and the line below it speaks of that.
  if (!isWindows) showRecentEnd();
}

export function showRecentEnd(): void {
  const { marketRecentHasMore: hasMore, marketRecentPageSize: size } = state;
  showListStatus(hasMore ? `每次显示 ${size} 个商品，向下滚动继续` : '已显示全部商品');
  showListEnd(hasMore);
}

// --- Further pages of a text search

/** How much of a search's answer is listed, in the same words for its first page and the others. */
export function showTextSearchCount(hasMore = state.marketSearchHasMore): void {
  const listed = count(state.marketSearchRows.length);
  showListStatus(hasMore ? `已显示 ${listed} 件，还有更多商品` : `找到 ${listed} 件商品`);
  showListEnd(state.marketSearchHasMore);
}

async function loadMoreMarketSearchResults(): Promise<void> {
  if (isSunmiHandheldMode() && !services.sunmiHandheldQueryIsCurrent()) return;
  if (!state.marketTextSearchMode || state.marketSearchLoading || !state.marketSearchHasMore) return;
  const { marketSearchQuery, marketSearchMode, marketSearchStoreId, marketSearchPageSize: size } = state;
  const read = beginPageRead();
  const isCurrent = holdCurrent(
    () => state.marketPageRead,
    () => state.globalSearchRequestId,
    () => state.marketSearchQuery,
    () => state.marketSearchStoreId,
    () => isSunmiHandheldMode() && services.sunmiHandheldQueryIsCurrent(),
  );
  state.marketSearchLoading = true;
  showListStatus(`正在读取后面 ${size} 件商品…`);
  showListEnd(true);
  try {
    const query = {
      q: marketSearchQuery,
      mode: marketSearchMode ?? 'keyword',
      store_id: marketSearchStoreId,
      limit: size + 1,
      offset: state.marketSearchOffset,
      ...state.marketPageOrder,
    };
    const ownPage = isSunmiHandheldMode() ? services.readSunmiHandheldPage(state.marketSearchOffset, size + 1) : null;
    const { page, hasMore } = cutPage(await (ownPage ?? searchProducts(query, { signal: read.signal })), size);
    if (!isCurrent()) return;
    state.marketSearchRows = withPage(state.marketSearchRows, page);
    state.marketSearchOffset += page.length;
    state.marketSearchHasMore = hasMore;
    services.renderMarketSearchRows();
    showTextSearchCount();
  } catch (error) {
    if (!isCurrent() || isAbortError(error)) return;
    showListStatus(`后面的商品没有读取成功：${connectionErrorText(error)}`);
    readOnLater(error);
  } finally {
    if (state.marketPageRead === read) state.marketSearchLoading = false;
  }
}

/** The user nears the end of the list. */
export async function loadMoreActiveMarketProducts(): Promise<void> {
  if (isWindowsFullCatalogMode() || (isAndroidFullCatalogMode() && !isSunmiHandheldMode())) return;
  // Another list is being scrolled.
  if (window.VarnoBatchPriceWorkspace?.isActive()) return;
  if (state.marketRecentMode) await loadRecentMarketProducts();
  else await loadMoreMarketSearchResults();
}

// --- Stores that can't be listed

function showStorePrompt(title: string, explanation: string, key?: Markup): void {
  takeOverInquiry();
  state.marketPageRead?.abort();
  resetMarketTextSearchPaging();
  Object.assign(state, { marketRecentMode: false, marketRecentLoading: false, marketRecentHasMore: false });
  state.marketRecentOffset = 0;
  state.marketSearchRows = [];
  state.marketSelectedBarcode = null;
  state.marketSort = undefined;
  services.showInquiryMessage('closed', title, explanation, key);
}

export function showSharedStoreInquiryPrompt(): void {
  showStorePrompt('这家门店没有向您开放商品资料', '请店主在“团队”里给这台设备授权，或者在上面换一家门店。');
}

export function showUnpairedOwnStorePrompt(): void {
  const { databaseAccess: access, databaseConnection: connection } = state;
  if (access?.resources.length && connection && !services.selectedDatabaseResource()) {
    // The owner of somebody else's shop hasn't let this device in yet, or has shut it out.
    showStorePrompt(connection.label, connection.reason);
    return;
  }
  showStorePrompt(noShop.title, noShop.explanation, noShop.key);
  showListStatus('尚未绑定数据库主机');
}
