import { publishScaleLabels } from '../../core/cart-prices/publish';
import { bindEntry } from './entry';
import { bindProductSearch } from './search';
import { bindShortCodes } from './short-codes';

/** Finds products on this device: by code, by name, by their short codes. */
export function startLookup(): void {
  publishScaleLabels();
  bindEntry();
  bindProductSearch();
  bindShortCodes();
}
