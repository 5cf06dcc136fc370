/*
 * Connects the search side of the inquiry with the rest of the client. One call first hands the
 * functions for searching, search modes, history, categories and the product editor's return to
 * provide, and then starts the parts that work by themselves, such as inputs, scans, paging and
 * sorting. Nothing here searches or keeps state; importing the file alone provides and starts
 * nothing.
 */
import { provide } from '../core/services';
import { closeInquiryList, startCategoryFilter } from './categories/choice';
import {
  applyProductCategoryParams,
  clearProductCategorySelectionForInquirySearch,
  isInChosenCategories,
  saveProductCategorySelection,
} from './categories/filter';
import { resetAndroidInquirySearchCategory } from './categories/reset';
import {
  captureInquiryEditorReturn,
  finishAutoBarcodeCreation,
  restoreInquiryAfterProductEditor,
  takeInquiryListBack,
} from './controls/editor-return';
import { searchInquiryByMode, startSearchInputs } from './controls/inputs';
import { startScans } from './controls/scans';
import { startTableSorting } from './controls/sort-heads';
import { startStoreChoice } from './controls/store-choice';
import { tryOpenMarketProductFromTouch } from './controls/touch-open';
import {
  applyWindowsFullMarketQuery,
  currentWindowsMarketLoadKey,
  loadWindowsFullMarketProducts,
  startFullCatalogue,
} from './lists/full-catalogue';
import { startListPaging } from './lists/list-end';
import { startMatchCount } from './lists/match-count';
import { loadMoreActiveMarketProducts, showUnpairedOwnStorePrompt } from './lists/product-lists';
import { applyProductsToInquiry, clearInquiryAfterProductSave } from './lists/saved-products';
import { startSalesInquiryProgress } from './sales/progress';
import { globalSearch } from './search/run';
import { runInquirySearch, showProductsAtStart, startSearchRecovery } from './search/search';
import { applyInquirySimilarQuery } from './search/similar-products';
import { dismissInquirySearchKeyboard, returnCursorToSearch } from './search-box/box';
import { readSearchHistory, rememberSearch, setSearchHistoryOpen, startSearchHistory } from './search-box/history';
import {
  categoryKeywordSearchContext,
  inquirySearchMode,
  restoreInquirySearchMode,
  setInquirySearchMode,
} from './search-box/modes';
import { finishInquirySearchProgress } from './search-box/progress';

/** From here on the search box answers. */
export function startInquirySearch(): void {
  // The short notation makes each import's name the key under which it is provided, so renaming an
  // import here also renames the service for those who ask for it.
  provide({
    runInquirySearch,
    showProductsAtStart,
    // Called without arguments on purpose of the signature: whatever a caller passes along doesn't
    // reach globalSearch.
    globalSearch: () => globalSearch(),
    inquirySearchMode,
    setInquirySearchMode,
    restoreInquirySearchMode,
    searchInquiryByMode,
    categoryKeywordSearchContext,
    finishInquirySearchProgress,
    readSearchHistory,
    rememberSearch,
    setSearchHistoryOpen,
    dismissInquirySearchKeyboard,
    returnCursorToSearch,
    currentWindowsMarketLoadKey,
    loadWindowsFullMarketProducts,
    applyWindowsFullMarketQuery,
    showUnpairedOwnStorePrompt,
    applyInquirySimilarQuery,
    applyProductCategoryParams,
    isInChosenCategories,
    saveProductCategorySelection,
    clearProductCategorySelectionForInquirySearch,
    resetAndroidInquirySearchCategory,
    closeInquiryList,
    captureInquiryEditorReturn,
    restoreInquiryAfterProductEditor,
    takeInquiryListBack,
    clearInquiryAfterProductSave,
    applyProductsToInquiry,
    finishAutoBarcodeCreation,
    tryOpenMarketProductFromTouch,
  });
  // The starts come after provide, so the services are already registered when these parts begin.
  // They run one after another and nothing is awaited; if one throws, those below it don't start.
  startSalesInquiryProgress();
  startMatchCount();
  startSearchHistory();
  startSearchInputs();
  startScans();
  startStoreChoice();
  startCategoryFilter();
  startFullCatalogue();
  startSearchRecovery();
  // Paging gets a callback that returns nothing: void drops the result of loading, so paging can't
  // wait for it or read from it.
  startListPaging(() => void loadMoreActiveMarketProducts());
  startTableSorting();
}
