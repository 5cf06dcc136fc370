import { provide } from '../core/services';

/** There are no suppliers, price runs or bindings yet. */
export function providePurchasePending(): void {
  provide({
    loadResultRuns: async () => {},
    loadResults: async () => false,
    loadPdfCatalogs: async () => {},
    loadReferenceSources: async () => {},
    loadSchedules: async () => {},
    loadSavedSupplierIdentities: async () => {},
    loadRuns: async () => {},
    loadSkuBindings: async () => {},
    supplierLabel: (key) => key,
    watchRun: () => {},
    fillSettings: () => {},
  });
}
