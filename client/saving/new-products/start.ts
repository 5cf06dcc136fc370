/*
 * Connects the offline creation of products to the rest of the client. `start` puts two frozen
 * objects on `window`, registers the functions that other modules call through `services`, and
 * then draws the waiting products once.
 */
import { provide } from '../../core/services';
import { normalizeDetails } from '../new-product-fields/details';
import { canonicalBarcode } from '../new-product-fields/product-rules';
import { saveDetails } from '../new-product-fields/save-details';
import { resolveSupplier } from '../new-product-fields/supplier';
import { createJournal } from '../new-product-journal/journal';
import { canSync, stepsLeft } from '../new-product-journal/standing';
import { indexedStorage } from '../new-product-journal/storage';
import { openLocalNewProducts } from '../new-product-sync/keys';
import { renderLocalNewProducts } from '../new-product-sync/waiting-number';
import { openOfflineNewProduct, tryOpenOfflineNewProduct } from './opening';
import { showOfflineNewProductPrompt } from './prompt';
import { saveOfflineNewProduct } from './saving';

/** New products while no database can be reached: they are kept here, and created once it is back. */
export function start(): void {
  window.VarnoOfflineCreate = Object.freeze({ canonicalBarcode, createJournal, indexedStorage, canSync, stepsLeft });
  window.VarnoOfflineCreateFields = Object.freeze({ normalizeDetails, resolveSupplier, saveDetails });
  // Callers such as the save and the offline bar reach these through `services`, not by import, so
  // they must be registered before any of those run.
  provide({
    tryOpenOfflineNewProduct,
    openOfflineNewProduct,
    saveOfflineNewProduct,
    showOfflineNewProductPrompt,
    openLocalNewProducts,
    renderLocalNewProducts,
  });
  // Shows at once what an earlier session left in the journal.
  renderLocalNewProducts();
}
