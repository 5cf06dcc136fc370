/*
 * Runs a search from the text in the box to its result or its failure. globalSearch first lets a
 * local copy answer, then checks the store and leaves the rest to runSearch, which prepares the
 * screen, chooses a way in answer and tidies up in endSearch. Searches overlap, so each carries a
 * request number that is compared with state.globalSearchRequestId: an overtaken search must leave
 * the screen to its successor. Code after a wait therefore asks isCurrent before it goes on.
 */
import { connectionErrorText } from '../../core/connection-errors';
import {
  isAndroidFullCatalogMode,
  isAndroidOfflineProductLookup,
  isSunmiHandheldMode,
  isWindowsFullCatalogMode,
} from '../../core/host/mode';
import { areaReady } from '../../core/later-areas';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { isBarcode } from '../../core/values/barcode';
import { count } from '../../ui/numbers/amounts';
import { clearProductCategorySelectionForInquirySearch } from '../categories/filter';
import { applyWindowsFullMarketQuery, bringCatalogueUpToDate, longList } from '../lists/full-catalogue';
import { resetMarketTextSearchPaging, showUnpairedOwnStorePrompt, unreadableStore } from '../lists/product-lists';
import { defaultInquirySort, hide, typedQuery, withoutSpaces } from '../search-box/box';
import { beginSearch, type InquirySearch, rememberShownSearch } from '../search-box/current-search';
import { inquirySearchMode } from '../search-box/modes';
import {
  enableSearchButton,
  finishInquirySearchProgress,
  noteSearchStep,
  showInquirySearchProgress,
  showListStatus,
  showSearchStatus,
  stopWaiting,
  tableMessage,
  takeOverInquiry,
} from '../search-box/progress';
import type { InquirySearchMode } from '../services';
import { forgetBarcodeLookup, isBarcodeLookedUp, lookUpBarcode } from './barcode';
import { loadInquirySimilarProducts } from './similar-products';
import { inquirySingleResultContext, openUniqueInquiryResult } from './single-result';
import { resetSupplierPrices } from './supplier-prices';
import { askSuppliers, finishTextSearch, searchOnServer } from './text';

/** The search proper: what stands in the box is looked for in the way that the mode, the host and the connection allow. */

const questions: Partial<Record<InquirySearchMode, string>> = {
  barcode: '请输入商品条码。',
  internal: '请输入商品内部码。',
  similar: '请输入价格联动码。',
};

export interface SearchOptions {
  /** False keeps the list where it would open its only product. */
  opensSingle?: boolean;
}

export async function globalSearch({ opensSingle = true }: SearchOptions = {}): Promise<void> {
  // The sorting goes back to the default even when the box turns out to be empty.
  state.marketSort = defaultInquirySort;
  const mode = inquirySearchMode();
  const query = typedQuery();
  if (!query) {
    services.notice(questions[mode] ?? '请输入要查询的商品。', true);
    return;
  }
  // Comes before the store checks, because a copy can answer where no store is readable or chosen.
  if (await isAnsweredFromCopy(mode, query, opensSingle)) return;
  const storeId = chosenStoreId();
  if (unreadableStore(storeId) === 'unpaired') {
    showUnpairedOwnStorePrompt();
    services.notice('还没有商品数据库，请先建立或连接。', false, { tone: 'info' });
    return;
  }
  if (!storeId) {
    services.notice('请先选择要查询的门店。', true);
    return;
  }
  // Pressing again for a code that is still being looked up starts nothing new. Spaces are
  // ignored, so 779 1 and 7791 are the same code here.
  const isUnderWay = mode === 'barcode' && isBarcodeLookedUp(storeId, withoutSpaces(query));
  if (!isUnderWay && !isEditorOpen()) await runSearch(opensSingle);
}

/** Without the live database a copy answers, as far as it can. */
async function isAnsweredFromCopy(mode: InquirySearchMode, query: string, opensSingle: boolean): Promise<boolean> {
  const isPhoneCopy = isAndroidOfflineProductLookup();
  // True from this function means the question has been dealt with, if only by a message; false
  // sends it on to the store checks and the ordinary search.
  if (!isPhoneCopy && !services.usingChosenDatabaseBackup()) return false;
  if (mode === 'similar') {
    refuseSimilarSearch(query);
    return true;
  }
  // Products created here without the database are tried before the copy. If that fails, the error
  // is shown and the search ends, rather than going on as though no such product existed.
  if (mode === 'barcode' && (await knowsNewProducts())) {
    try {
      if (await services.tryOpenOfflineNewProduct(withoutSpaces(query))) return true;
    } catch (error) {
      services.showOfflineProductSearchMessage(connectionErrorText(error));
      return true;
    }
  }
  // A chosen database backup goes on to the ordinary search, which has its own branch for it. So
  // do the phone's remaining modes, such as internal and sales.
  if (!isPhoneCopy || (mode !== 'barcode' && mode !== 'keyword')) return false;
  await searchPhoneCopy(mode, query, opensSingle);
  return true;
}

/** Products that were created here without the database. Where nothing can tell of them, the copy answers alone. */
async function knowsNewProducts(): Promise<boolean> {
  // A failed load is swallowed on purpose: the line below then finds nothing and answers false,
  // and the search goes on without these products.
  if (!window.VarnoOfflineCreate) await areaReady('new-products').catch(() => {});
  return window.VarnoOfflineCreate !== undefined;
}

async function searchPhoneCopy(mode: InquirySearchMode, query: string, opensSingle: boolean): Promise<void> {
  // Taken before the wait for the copy, so it describes the moment of asking.
  const context = inquirySingleResultContext();
  const id = takeOverInquiry();
  state.androidMissingProductPrompt = null;
  if (isSunmiHandheldMode()) services.cancelSunmiHandheldQuery();
  rememberShownSearch({ query: mode === 'barcode' ? withoutSpaces(query) : query, mode, storeId: chosenStoreId() });
  const isAnswered = await services.searchAndroidProductBackup({ mode, query });
  if (!isAnswered || !opensSingle || mode !== 'keyword') return;
  // While there are more rows to fetch, a single row shown doesn't prove a single match, so the
  // result is passed on as incomplete.
  await openUniqueInquiryResult(id, context, { complete: !state.marketSearchHasMore });
}

function refuseSimilarSearch(query: string): void {
  // Raises the request number, say from 4 to 5. A search still running as 4 then finds in
  // endSearch that it is no longer its turn and leaves the button and the ring alone.
  takeOverInquiry();
  rememberShownSearch({ query, mode: 'similar', storeId: chosenStoreId() });
  state.inquirySimilarProducts = null;
  services.showOfflineProductSearchMessage('价格联动查询需要连接商品数据库，请重新连接后再查。');
}

async function runSearch(opensSingle: boolean): Promise<void> {
  const search = beginSearch(opensSingle);
  prepareScreen(search);
  try {
    await answer(search, inquirySingleResultContext());
  } catch (error) {
    // The error of an overtaken search is dropped, since its message would appear over the newer
    // question.
    if (search.isCurrent()) await handleFailure(search, error);
  } finally {
    endSearch(search);
  }
}

/** The phone has the answer before the screen is drawn again: what is listed stays until then. */
const isAnsweredAtOnce = ({ mode }: InquirySearch): boolean =>
  isAndroidFullCatalogMode() &&
  !isSunmiHandheldMode() &&
  (mode === 'keyword' || mode === 'internal') &&
  services.androidCatalogAvailable() &&
  services.canPreviewAndroidCatalogBackup();

function prepareScreen(search: InquirySearch): void {
  const { id, mode, query } = search;
  const hasAnswer = isAnsweredAtOnce(search);
  // A page of the list still being read belongs to the former question.
  state.marketPageRead?.abort();
  state.androidMissingProductPrompt = null;
  state.marketRecentMode = false;
  // The desktop's list stays until the query has been applied to it.
  if (!(isWindowsFullCatalogMode() || hasAnswer) || mode === 'similar') state.marketSearchRows = [];
  state.marketDisplayRows = [];
  resetMarketTextSearchPaging();
  if (isAndroidFullCatalogMode() && mode === 'barcode') rememberShownSearch({ ...search, query: search.code });
  resetSupplierPrices();
  // With the phone's answer at hand there is no ring, no reading message and no disabled button,
  // so the old list doesn't flicker away first.
  if (hasAnswer) return;
  const message = `正在查找“${query}”…`;
  noteSearchStep(message);
  showInquirySearchProgress(message, id);
  // Stays disabled until endSearch at the latest. The desktop search and a failed barcode lookup
  // enable it sooner.
  enableSearchButton(false);
  if (isSunmiHandheldMode()) {
    services.cancelSunmiHandheldQuery();
    rememberShownSearch(search);
  }
  // This reading message is what stopWaiting looks for at the end: if no answer has replaced it,
  // it is taken away there, unless the catalogue is still on its way.
  services.showInquiryMessage('reading', '正在查找本店商品…');
}

async function answer(search: InquirySearch, context: string): Promise<void> {
  const { mode, code, storeId } = search;
  if (mode === 'similar') return findSimilar(search);
  if (mode === 'barcode') {
    // True means that the backup has taken care of the code, so the server isn't asked about it.
    if (isBarcode(code) && (await services.tryOpenBackupFirstProduct(code, { isCurrent: search.isCurrent }))) {
      hide('#globalSearchStatus');
      return;
    }
    if (isWindowsFullCatalogMode() && services.usingChosenDatabaseBackup()) {
      // Where the backup doesn't know the code either, the offer to create the product offline
      // follows, and no request goes out.
      if (!services.showChosenWindowsBackupProduct(code)) await services.showOfflineNewProductPrompt(code);
      return;
    }
    // On an Android full catalogue the lookup goes ahead even if the selected database can't be
    // read. Text in barcode mode that isn't a whole barcode passes on to the host's text search
    // below.
    const mayAsk = services.canUseSelectedDatabaseRead(storeId) || isAndroidFullCatalogMode();
    if (isBarcode(code) && mayAsk) return lookUpBarcode(search);
  }
  // The handheld is left out here, so its searches go to the server along with those of other
  // hosts that are not the desktop.
  if (isAndroidFullCatalogMode() && !isSunmiHandheldMode()) {
    return searchOnPhone(search, context);
  }
  if (isWindowsFullCatalogMode()) return searchInMemory(search, context);
  return searchOnServer(search, context);
}

async function findSimilar(search: InquirySearch): Promise<void> {
  const { id, query, storeId } = search;
  rememberShownSearch(search);
  state.inquirySimilarProducts = null;
  clearProductCategorySelectionForInquirySearch();
  // Taken after the categories are cleared and not passed in from answer, whose context was made
  // before that change.
  const context = inquirySingleResultContext();
  await loadInquirySimilarProducts(query, storeId, id);
  if (search.opensSingle) await openUniqueInquiryResult(id, context, { complete: true });
}

async function searchOnPhone(search: InquirySearch, context: string): Promise<void> {
  rememberShownSearch(search);
  const complete = await services.searchAndroidCatalog(search);
  if (!search.opensSingle || !search.isCurrent()) return;
  // Offline there is nothing to check the single result against, so the online check is left out.
  await openUniqueInquiryResult(search.id, context, { complete, verifyOnline: !isAndroidOfflineProductLookup() });
}

/** The desktop answers from its list at once, and once more when it has read the list anew. */
async function searchInMemory(search: InquirySearch, context: string): Promise<void> {
  rememberShownSearch(search);
  const isInMemory = state.marketAllRows.length > 0;
  showListStatus(isInMemory ? '正在核对最新商品…' : '正在读取全部商品…');
  // Shows matches from the rows already in memory while the fresh list is read. With no rows yet,
  // the user sees the reading text instead.
  if (isInMemory) applyWindowsFullMarketQuery();
  const isLoaded = await bringCatalogueUpToDate();
  if (!search.isCurrent() || !isLoaded) return;
  // A list that has reached longList rows counts as possibly cut off, so even a single match in it
  // isn't taken for the only one.
  const isWhole = state.marketFullReady && state.marketAllRows.length < longList;
  if (search.opensSingle) {
    await openUniqueInquiryResult(search.id, context, { complete: isWhole, verifyOnline: true });
    // Opening the product may take long enough for another search to begin, so this is asked a
    // second time.
    if (!search.isCurrent()) return;
  }
  const [all, found] = [state.marketAllRows, state.marketSearchRows].map(({ length }) => count(length));
  showListStatus(`共 ${all} 件商品，找到 ${found} 件`);
  hide('#marketRecentStatus');
  // The button is given back before the suppliers are asked, so a new search needn't wait for
  // them.
  enableSearchButton(true);
  await finishTextSearch(search, askSuppliers(search));
}

// --- When it fails

async function handleFailure(search: InquirySearch, error: unknown): Promise<void> {
  const { id, mode, query } = search;
  const message = connectionErrorText(error);
  // Similar products have no copy to fall back on, so this branch clears the list, reports the
  // error and stops.
  if (mode === 'similar') {
    state.inquirySimilarProducts = null;
    state.marketSearchRows = [];
    services.showInquiryMessage('failed', '价格联动商品没有读取成功', '请检查连接后再查一次。');
    const text = `价格联动查询失败：${message}`;
    showSearchStatus(text);
    services.notice(text, true);
    return;
  }
  // The phone's own list may have the product of a code that the database couldn't answer.
  const isListed = isAndroidFullCatalogMode() && mode === 'barcode' && state.marketSearchRows.length > 0;
  if (!isListed) services.showInquiryMessage('failed', '没有查到结果', '请检查连接后再查一次。');
  // Released before the question about a backup, which may stay on screen for long. Otherwise
  // asking for the same code again would count as already under way and do nothing.
  if (state.barcodeLookupPendingRequestId === id && !isWindowsFullCatalogMode()) {
    forgetBarcodeLookup();
    enableSearchButton(true);
    finishInquirySearchProgress(id);
  }
  const hasBackup = await services.promptDatabaseBackup(error);
  // While that question stood, the user may have searched for something else.
  if (!search.isCurrent()) return;
  if (hasBackup && isWindowsFullCatalogMode()) {
    services.applyChosenWindowsBackupQuery();
    return;
  }
  if (isAndroidOfflineProductLookup() && (mode === 'barcode' || mode === 'keyword')) {
    // The copy is tried once more, since the connection may have been lost during this search. If
    // it fails too, the original error is reported below.
    if (await services.searchAndroidProductBackup({ mode, query }).catch(() => false)) return;
    if (!search.isCurrent()) return;
  }
  resetMarketTextSearchPaging();
  hide('#marketRecentSentinel');
  // The question about a backup may have stood until the connection was back.
  if (!isListed && tableMessage()?.kind !== 'failed') return;
  showSearchStatus(`查询失败：${message}`);
  services.notice(message, true);
}

function endSearch({ id, isSamePlace }: InquirySearch): void {
  // The pending lookup is compared by its own number, so an overtaken search can clear its own
  // entry but not one a newer lookup has put there.
  if (state.barcodeLookupPendingRequestId === id) forgetBarcodeLookup();
  // From here on the button and the ring belong to whichever search holds the current number.
  if (state.globalSearchRequestId !== id) return;
  enableSearchButton(true);
  finishInquirySearchProgress(id);
  // What the page learns as it connects may lead it to another store: nobody asked anew, so the question is asked there.
  if (!isSamePlace()) void services.runInquirySearch();
  else stopWaiting();
}
