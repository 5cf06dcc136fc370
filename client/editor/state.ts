/*
 * Gives the editor's share of the application state its starting values; `satisfies` checks names
 * and types against `AppState` without widening the object to it.
 */
import type { AppState } from '../core/state';

export const editorState = {
  posProductMetadata: null,
  posProductMetadataKey: '',
  posProductLoadToken: 0,
  posProductOpenPromise: null,
  posShortcutSettings: null,
  posEditorHiddenCells: null,
  posSalesController: null,
  posSalesRequestId: 0,
  posSalesLoadedBarcode: null,
  posSalesManualRequest: null,
  posRecentSalesController: null,
  posRecentSalesRequestId: 0,
  posRecentSalesReturn: null,
} satisfies Partial<AppState>;
