/*
 * Sets up the catalog's later areas in one call. It also provides loadCatalogFoundation as a step
 * that resolves at once, so waiting for it delays nothing.
 */
import { publishLater } from '../core/later-areas';
import { provide } from '../core/services';
import { provideBatchChangesPending } from './batch-changes/pending';
import { loadLinkedPricesWithProduct } from './linked-prices/pending';

export function provideCatalogPending(): void {
  loadLinkedPricesWithProduct();
  publishLater('price-table', 'LumatraPriceTableImport', 'priceTableImport');
  provideBatchChangesPending();
  // The settings read the categories when they start.
  provide({ loadCatalogFoundation: async () => {} });
}
