import { $ } from '../core/dom';
import { areaReady } from '../core/later-areas';
import { withMarkup } from '../core/later-markup';
import { provide } from '../core/services';
import { provideBatchChangesPending } from './batch-changes/pending';
import { loadLinkedPricesWithProduct } from './linked-prices/pending';
import type { PriceTableImport } from './services';
import { startSettingsTabs } from './settings-tab';

/** Whoever opens the page of price lists gets the area first. Its style says that it is on its way. */
const priceTableImport: PriceTableImport = {
  async activate() {
    const page = $('#priceTableImport');
    page?.setAttribute('aria-busy', 'true');
    try {
      await areaReady('price-table');
    } finally {
      page?.removeAttribute('aria-busy');
    }
    if (window.LumatraPriceTableImport !== priceTableImport) await window.LumatraPriceTableImport?.activate();
  },
};

export function provideCatalogPending(): void {
  loadLinkedPricesWithProduct();
  window.LumatraPriceTableImport = priceTableImport;
  provideBatchChangesPending();
  // The settings read the categories when they start.
  provide({ loadCatalogFoundation: async () => {} });
  withMarkup('settings', startSettingsTabs);
}
