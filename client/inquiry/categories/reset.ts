/*
 * Leaves the chosen category before another kind of search in the phone's full catalog, and clears
 * the products found through it. Elsewhere, or without a chosen category, it answers false and
 * leaves the products alone.
 */
import { isAndroidFullCatalogMode, isSunmiHandheldMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { finishInquirySearchProgress, hideListLines, takeOverInquiry } from '../search-box/progress';
import { clearProductCategorySelectionForInquirySearch, ensureProductCategorySelection } from './filter';
import { categoryLists, closeProductSecondaryCategory, renderProductCategoryFilter } from './picker';

/** On the phone every other way to search goes through the whole shop. True when a category was left for it. */
export function resetAndroidInquirySearchCategory(): boolean {
  if (!isAndroidFullCatalogMode()) return false;
  ensureProductCategorySelection();
  if (!state.marketPrimaryCategory) return false;
  clearProductCategorySelectionForInquirySearch();
  // Has to come before the drawing, since an opened category would take the highlight there.
  closeProductSecondaryCategory();
  renderProductCategoryFilter(categoryLists());
  if (isSunmiHandheldMode()) {
    finishInquirySearchProgress(state.globalSearchRequestId ?? 0);
    services.clearSunmiHandheldInquiry();
  } else {
    takeOverInquiry();
    // Rows, selection and text search mode go together, so nothing of the category's result is
    // left behind the blank message.
    Object.assign(state, {
      marketSelectedBarcode: null,
      marketSearchRows: [],
      marketDisplayRows: [],
      marketSearchHasMore: false,
      marketTextSearchMode: false,
    });
    services.showInquiryMessage('blank', '输入条码或商品名称查询');
  }
  hideListLines();
  return true;
}
