/*
 * Holds the one state object that the till's modules share; they change its fields in place, so a
 * value kept from it earlier may be outdated.
 */
import type { CheckoutState } from './services';

export const checkout: CheckoutState = {
  cart: new Map(),
  selectedId: '',
  shownTotals: { quantity: 0, subtotal: 0, discount: 0, total: 0 },
  products: new Map(),
  catalog: null,
  liveAvailable: null,
  activated: false,
  activeScopeKey: '',
  activeCartKey: '',
  syncing: false,
  previousTab: null,
  legacyScopeAccepted: false,
  searchResults: [],
  searchRequestId: 0,
  codeResults: [],
  receiptRows: [],
  shiftContext: null,
  messageTimer: null,
  previousVirtualKeyboardOverlay: null,
};
