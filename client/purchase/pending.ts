import { supplierNames } from '../../contract/purchase';
import { provideLater } from '../core/later-areas';
import { provide } from '../core/services';
import { provideItemSearchPending } from './item-search/pending';
import { publishSuppliersPending } from './suppliers/pending';

/** Until the area is there. What the page asks of it before somebody opens it has the answer of a shop without wholesalers. */
export function providePurchasePending(): void {
  publishSuppliersPending();
  provideItemSearchPending();
  provideLater('purchase', 'loadResultRuns', 'loadResults', 'loadRuns', 'loadPromotionCombos');
  provide({
    loadPdfCatalogs: async () => {},
    loadReferenceSources: async () => {},
    loadSchedules: async () => {},
    loadSavedSupplierIdentities: async () => {},
    loadSkuBindings: async () => {},
    supplierLabel: (key) => supplierNames[key] ?? key,
    watchRun: () => {},
    fillSettings: () => {},
  });
}
