/*
 * Holds one offer to create a product in the shared state, together with the request, scope, store
 * and typed text it was made for. Remembering a barcode replaces the offer or drops it. The check
 * reads the same four values anew and compares them, so an offer left over from an earlier search
 * no longer counts.
 */
import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { MissingProduct } from '../services';

/** A barcode that was not found offers to create its product; the phone's list may be read anew meanwhile. */

const presentQuestion = (): Omit<MissingProduct, 'barcode'> => ({
  requestId: state.globalSearchRequestId ?? 0,
  scope: services.androidCatalogScope(),
  storeId: chosenStoreId(),
  query: $<HTMLInputElement>('#globalSearchInput')?.value.replace(/\s/g, '') ?? '',
});

export function rememberAndroidMissingProductPrompt(barcode: string): void {
  const isKept = isAndroidFullCatalogMode() && barcode !== '';
  state.androidMissingProductPrompt = isKept ? { barcode, ...presentQuestion() } : null;
  // An empty list stays: it says what was not found.
  if (!isKept || state.marketSearchRows.length === 0) return;
  state.marketSearchRows = [];
  state.marketDisplayRows = [];
  services.renderMarketSearchRows();
}

export function hasActiveAndroidMissingProductPrompt(): boolean {
  const prompt = state.androidMissingProductPrompt;
  if (!prompt || services.inquirySearchMode() !== 'barcode') return false;
  const now = presentQuestion();
  // Whitespace is taken out of the typed text on both sides, so 77 9 and 779 are the same
  // question.
  const isSameQuestion =
    prompt.requestId === now.requestId &&
    prompt.scope === now.scope &&
    prompt.storeId === now.storeId &&
    prompt.query === now.query;
  // State alone is not enough: once the line is hidden or its text replaced, the offer has ended.
  const offer = $('#globalSearchStatus:not(.hidden) [data-new-product]');
  return isSameQuestion && offer?.dataset.newProduct === prompt.barcode;
}
