import { connectionErrorText } from '../../core/connection-errors';
import { isAndroidFullCatalogMode, isAndroidOfflineProductLookup, isSunmiHandheldMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { loadRecentMarketProducts, showSharedStoreInquiryPrompt } from '../lists/product-lists';
import { showTableMessage } from '../lists/table-message';
import { runSalesInquirySearch } from '../sales/search';
import { chosenStoreId, defaultInquirySort, typedQuery } from '../search-box/box';
import { inquirySearchMode } from '../search-box/modes';
import { hideListLines } from '../search-box/progress';
import { globalSearch, type SearchOptions } from './run';
import { runAndroidSupplierItemInquirySearch } from './supplier-item';

export interface InquirySearchOptions extends SearchOptions {
  /** The user pressed Enter in the search box. */
  userInitiated?: boolean;
}

let lastAsked = 0;

/** Answers the search box, whatever stands in it: an empty one with the newest changes. */
export async function runInquirySearch(options: InquirySearchOptions = {}): Promise<unknown> {
  lastAsked += 1;
  const asked = lastAsked;
  const mode = inquirySearchMode();
  const query = typedQuery();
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
  if (!typedQuery()) return listNewest();
  state.marketRecentMode = false;
  state.marketSort = defaultInquirySort;
  hideListLines();
  return globalSearch(options);
}

/** Without a way to the products the page says so where they would stand. */
async function reachDatabase(): Promise<void> {
  try {
    await services.ensureInquiryDatabaseAccess();
  } catch (error) {
    if (state.marketSearchRows.length === 0) showTableMessage(connectionErrorText(error));
    throw error;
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
  const mayList =
    isAndroidFullCatalogMode() || services.isOwnInquiryStore(storeId) || services.isAuthorizedInquiryStore(storeId);
  if (mayList) return loadRecentMarketProducts(true);
  showSharedStoreInquiryPrompt();
  return undefined;
}
