import { connectionErrorText } from '../../core/connection-errors';
import { isAndroidFullCatalogMode, isAndroidOfflineProductLookup, isSunmiHandheldMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import {
  loadRecentMarketProducts,
  showSharedStoreInquiryPrompt,
  showUnpairedOwnStorePrompt,
} from '../lists/product-lists';
import { runSalesInquirySearch } from '../sales/search';
import { defaultInquirySort, typedQuery } from '../search-box/box';
import { inquirySearchMode } from '../search-box/modes';
import { hideListLines, hideSearchStatus, tableMessage } from '../search-box/progress';
import { globalSearch, type SearchOptions } from './run';
import { runAndroidSupplierItemInquirySearch } from './supplier-item';

interface InquirySearchOptions extends SearchOptions {
  /** The user pressed Enter in the search box. */
  userInitiated?: boolean;
}

let lastAsked = 0;
let hasQuestion = false;
let isReachingDatabase = false;

/** Answers the search box, whatever stands in it: an empty one with the newest changes. */
export async function runInquirySearch(options: InquirySearchOptions = {}): Promise<unknown> {
  return ask(typedQuery() !== '', options);
}

/** The page knows the way to its products. Whoever has asked for some gets his answer; what is only typed waits. */
export async function showProductsAtStart(): Promise<unknown> {
  const isAnswered = hasQuestion || Boolean(state.globalSearchRequestId);
  return typedQuery() && isAnswered ? undefined : ask(false);
}

/** What somebody types into an empty box while the page connects is no question before he presses Enter. */
async function ask(isQuestion: boolean, options: InquirySearchOptions = {}): Promise<unknown> {
  lastAsked += 1;
  const asked = lastAsked;
  hasQuestion ||= isQuestion;
  // It offers to create the product that was looked for before.
  if (isQuestion) hideSearchStatus();
  if (!state.dashboard) await waitForStores();
  const mode = inquirySearchMode();
  const query = isQuestion ? typedQuery() : '';
  if (mode === 'sales' && (options.userInitiated || query)) return runSalesInquirySearch();
  if (services.matrixProductReadDenied()) return services.showMatrixProductRestriction();
  const workspace = window.VarnoBatchPriceWorkspace;
  if (workspace?.isActive()) return workspace.search();
  if (isSunmiHandheldMode() && (!query || (state.marketPrimaryCategory && mode === 'keyword'))) {
    return searchHandheldCategory(query);
  }
  if (isAndroidFullCatalogMode() && mode === 'supplier-item') return runAndroidSupplierItemInquirySearch();
  if (!hasOwnAnswer()) await reachDatabase();
  // Whoever asked while the connection was being made gets the answer.
  if (asked !== lastAsked) return undefined;
  services.resetBatchRetailSelection();
  if (!isQuestion || !typedQuery()) return listNewest();
  state.marketRecentMode = false;
  state.marketSort = defaultInquirySort;
  hideListLines();
  return globalSearch(options);
}

/** Who searches while the page starts gets his answer once it knows where to look. */
async function waitForStores(): Promise<void> {
  if (!state.overviewRead) return;
  services.showInquiryMessage('reading', '正在读取商品…');
  await state.overviewRead;
}

/** Without a way to the products the page says so where they would stand. */
async function reachDatabase(): Promise<void> {
  isReachingDatabase = true;
  try {
    await services.ensureInquiryDatabaseAccess();
  } catch (error) {
    if (state.databaseAccess && !services.selectedDatabaseResource()) showUnpairedOwnStorePrompt();
    else if (state.marketSearchRows.length === 0) services.showInquiryMessage('failed', connectionErrorText(error));
    throw error;
  } finally {
    isReachingDatabase = false;
  }
}

function searchHandheldCategory(query: string): Promise<unknown> | false {
  if (state.marketPrimaryCategory) return services.runSunmiHandheldCategoryQuery({ query });
  services.clearSunmiHandheldInquiry();
  return false;
}

/** The phone can answer before the connection is settled. */
function hasOwnAnswer(): boolean {
  if (isAndroidOfflineProductLookup()) return true;
  return isAndroidFullCatalogMode() && (inquirySearchMode() === 'barcode' || services.androidCatalogAvailable());
}

function listNewest(): Promise<unknown> | undefined {
  const storeId = chosenStoreId();
  // Where the account has no database at all the phone has no copy of one either.
  const hasPhoneCopy = isAndroidFullCatalogMode() && state.databaseAccess?.resources.length !== 0;
  const mayList = hasPhoneCopy || services.isOwnInquiryStore(storeId) || services.isAuthorizedInquiryStore(storeId);
  if (mayList) return loadRecentMarketProducts(true);
  if (storeId) showSharedStoreInquiryPrompt();
  else showUnpairedOwnStorePrompt();
  return undefined;
}

/** Lists are asked for once more when the connection is back; a barcode would open its product out of the blue. */
function repeatFailedSearch(): void {
  const isWaiting = ['failed', 'closed'].includes(tableMessage()?.kind ?? '');
  if (isReachingDatabase || !isWaiting || isEditorOpen()) return;
  if (['keyword', 'internal', 'similar'].includes(inquirySearchMode()) || !typedQuery()) {
    runInquirySearch({ opensSingle: false }).catch(() => {
      // The table says that the products are still missing.
    });
  } else {
    hideSearchStatus();
    services.showInquiryMessage('blank', '已经重新连接', '请再查一次。');
  }
}

export function startSearchRecovery(): void {
  window.addEventListener('varno:catalog-connected', repeatFailedSearch);
}
