import { supplierNames } from '../../contract/purchase';
import { areaReady, provideLater } from '../core/later-areas';
import { provide, services } from '../core/services';
import { provideItemSearchPending } from './item-search/pending';
import { publishSuppliersPending } from './suppliers/pending';

/** Until the area is there. What the page asks of it before somebody opens it has the answer of a shop without wholesalers. */
export function providePurchasePending(): void {
  publishSuppliersPending();
  provideItemSearchPending();
  provideLater('purchase', 'loadResultRuns', 'loadResults', 'loadRuns', 'loadPromotionCombos');
  provideLater('purchase', 'loadSchedules', 'loadSavedSupplierIdentities');
  provideLater('purchase', 'loadPdfCatalogs', 'loadSelectedPdf', 'loadSkuBindings');
  provideLater('purchase', 'loadReferenceSources');
  provide({
    supplierLabel: (key) => supplierNames[key] ?? key,
    // Without the area nobody could see how the crawl goes.
    watchRun: (runId) =>
      void areaReady('purchase').then(
        () => services.watchRun(runId),
        () => {},
      ),
    fillSettings: () => {},
  });
}
