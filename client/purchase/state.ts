/*
 * Holds the starting values of the purchasing fields in the app's state; satisfies checks them
 * against AppState without widening them.
 */
import type { AppState } from '../core/state';

export const purchaseState = {
  currentRun: null,
  selectedRun: null,
  selectedPdf: null,
  pollTimer: null,
  pdfPollTimer: null,
  skuBindings: [],
  productSearchRows: [],
  skuBindingOffset: 0,
  skuBindingHasNext: false,
  pdfItemsOffset: 0,
  pdfItemsHasNext: false,
  referenceUserPreferences: new Map(),
  referenceSearchResult: null,
} satisfies Partial<AppState>;
