import { parse } from './parse';
import { startKeySettings } from './settings';
import { parseCheckout, refreshCheckout } from './till-copy';

/** Keys for categories, so that goods without a barcode are sold by a price and one more key. */
export function start(): void {
  window.VarnoCategoryShortcuts = Object.freeze({ parse, refreshCheckout, parseCheckout });
  startKeySettings();
}
