import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { isAndroidFullCatalogMode, isSunmiHandheldMode, isWindowsFullCatalogMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { isEditorOpen } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { saveProductCategorySelection } from '../categories/filter';
import { loadWindowsFullMarketProducts } from '../lists/full-catalogue';
import { loadRecentMarketProducts } from '../lists/product-lists';
import { forgetBarcodeLookup } from '../search/barcode';
import { runInquirySearch } from '../search/search';
import { defaultInquirySort, inquirySearchInput, showListFromTop, typedQuery } from '../search-box/box';
import { inquirySearchMode, setInquirySearchMode } from '../search-box/modes';
import { enableSearchButton, hideSearchStatus, tableMessage, takeOverInquiry } from '../search-box/progress';
import type { InquiryEditorReturn } from '../services';
import { openNextScanned } from './scans';

/** The product editor lies over the inquiry; whoever closes it finds the inquiry where it stood. */

/** Moving on to another product inside the editor keeps the first place. */
export function captureInquiryEditorReturn(): void {
  if (isEditorOpen() && state.inquiryEditorReturn) return;
  const mode = inquirySearchMode();
  const query = mode === 'barcode' ? typedQuery() : state.marketSearchQuery.trim() || typedQuery();
  state.inquiryEditorReturn = {
    storeId: chosenStoreId(),
    resource: services.posProductMetadataCacheKey(),
    mode,
    query,
    primary: state.marketPrimaryCategory,
    secondary: state.marketSecondaryCategory,
    barcodeLookup: mode === 'barcode' && query !== '',
    saved: false,
  };
}

export async function restoreInquiryAfterProductEditor(): Promise<void> {
  const place = state.inquiryEditorReturn;
  state.inquiryEditorReturn = null;
  if (openNextScanned()) return;
  // Whoever changed the store or the database works on something else now.
  if (!place || place.storeId !== chosenStoreId() || place.resource !== services.posProductMetadataCacheKey()) return;
  // Reading the sales takes its time and may ask first: without a change the list is as good as it was.
  if (place.mode === 'sales' && !place.saved) return;
  takeOverInquiry();
  putBack(place);
  try {
    await showAgain(place);
  } catch (error) {
    services.notice(`商品列表没有刷新：${connectionErrorText(error)}`, true);
  }
}

function putBack({ storeId, mode, query: shownQuery, primary, secondary, barcodeLookup }: InquiryEditorReturn): void {
  const query = barcodeLookup ? '' : shownQuery;
  // A handheld terminal doesn't read its list again, and never lists the newest changes.
  const isHandheld = isSunmiHandheldMode();
  Object.assign(state, {
    marketSort: isHandheld ? state.marketSort : defaultInquirySort,
    marketSearchQuery: query,
    marketSearchMode: mode,
    marketSearchStoreId: storeId,
    marketRecentMode: query === '' && !isHandheld,
    marketPrimaryCategory: barcodeLookup ? null : primary,
    marketSecondaryCategory: barcodeLookup ? null : secondary,
    marketSelectedBarcode: null,
    marketSavedRow: null,
  });
  setInquirySearchMode(mode, { focus: false });
  const input = inquirySearchInput();
  if (input) input.value = query;
  saveProductCategorySelection();
  showListFromTop();
}

/** The list is read anew, so that it shows what was just saved. It never opens a product again by itself. */
async function showAgain({ saved }: InquiryEditorReturn): Promise<void> {
  if (isWindowsFullCatalogMode()) {
    await loadWindowsFullMarketProducts({ force: true });
  } else if (isAndroidFullCatalogMode()) {
    const isCurrent = holdCurrent(
      () => state.globalSearchRequestId,
      () => services.posProductMetadataCacheKey(),
      chosenStoreId,
    );
    if (saved || !services.androidCatalogAvailable()) await services.refreshAndroidCatalog({ force: true });
    if (isCurrent()) services.applyAndroidCatalogQuery();
  } else {
    await runInquirySearch({ opensSingle: false });
  }
}

/**
 * After another screen had the search box and the table: lists in memory may have been searched for what it asked, and a
 * list that was being read may have been given up.
 */
export function takeInquiryListBack(): void {
  services.renderMarketSearchRows();
  if (isWindowsFullCatalogMode()) void loadWindowsFullMarketProducts();
  else if (isAndroidFullCatalogMode()) services.applyAndroidCatalogQuery();
  else if (state.marketRecentMode && tableMessage()?.kind === 'reading') void loadRecentMarketProducts(true);
}

/** Ends a creation that a search for an unknown barcode began: the next code can be typed at once. */
export function finishAutoBarcodeCreation(): void {
  if (!state.autoCreationBarcode) return;
  state.autoCreationBarcode = '';
  state.globalSearchRequestId = (state.globalSearchRequestId ?? 0) + 1;
  forgetBarcodeLookup();
  hideSearchStatus();
  enableSearchButton(true);
  const input = inquirySearchInput();
  if (input) input.value = '';
  setInquirySearchMode('barcode', { focus: false });
  requestAnimationFrame(() => input?.focus({ preventScroll: true }));
}
