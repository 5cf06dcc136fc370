/*
 * Puts the functions of the inquiry search into the shared services and then starts the parts that
 * make up its page. Code elsewhere reaches the search through services instead of importing these
 * modules, which also lets the modules call one another that way. startInquirySearch does both
 * steps in one synchronous run, registering first and starting afterwards.
 */
import { provide } from '../core/services';
import {
  applyProductCategoryParams,
  clearProductCategorySelectionForInquirySearch,
  isInChosenCategories,
} from './category-filter';
import { startCategoryFilter } from './category-filter-choice';
import {
  captureInquiryEditorReturn,
  finishAutoBarcodeCreation,
  restoreInquiryAfterProductEditor,
} from './editor-return';
import { clearInquiryAfterProductSave } from './editor-return-saved';
import {
  applyWindowsFullMarketQuery,
  currentWindowsMarketLoadKey,
  loadWindowsFullMarketProducts,
  startFullCatalogue,
} from './full-catalogue';
import { startMatchCount } from './match-count';
import { startListPaging } from './product-lists-end';
import { startSalesInquiryProgress } from './sales-inquiry-progress';
import { runInquirySearch } from './search';
import { dismissInquirySearchKeyboard } from './search-box';
import { readSearchHistory, rememberSearch, setSearchHistoryOpen, startSearchHistory } from './search-history';
import { searchInquiryByMode, startSearchInputs } from './search-inputs';
import {
  categoryKeywordSearchContext,
  inquirySearchMode,
  restoreInquirySearchMode,
  setInquirySearchMode,
} from './search-modes';
import { finishInquirySearchProgress } from './search-progress';
import { globalSearch } from './search-run';
import { startTableSorting } from './search-sorting';
import { startStoreChoice } from './search-store';
import { tryOpenMarketProductFromTouch } from './search-touch-open';
import { applyInquirySimilarQuery } from './similar-products';

/** From here on the search box answers. */
export function startInquirySearch(): void {
  // Registered ahead of the start calls below, so that whatever they set going can already find
  // these functions in services.
  provide({
    runInquirySearch,
    // The wrapper drops any arguments: a caller through services gets the default, where a single
    // result may open by itself. Keeping the list instead takes a direct call with opensSingle set
    // to false.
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
    currentWindowsMarketLoadKey,
    loadWindowsFullMarketProducts,
    applyWindowsFullMarketQuery,
    applyInquirySimilarQuery,
    applyProductCategoryParams,
    isInChosenCategories,
    clearProductCategorySelectionForInquirySearch,
    captureInquiryEditorReturn,
    restoreInquiryAfterProductEditor,
    clearInquiryAfterProductSave,
    finishAutoBarcodeCreation,
    tryOpenMarketProductFromTouch,
  });
  // None of these calls is awaited or has its result used.
  startSalesInquiryProgress();
  startMatchCount();
  startSearchHistory();
  startSearchInputs();
  startStoreChoice();
  startCategoryFilter();
  startFullCatalogue();
  startListPaging();
  startTableSorting();
}
