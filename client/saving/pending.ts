import { provide } from '../core/services';

/** Nothing is saved for later yet. */
export function provideSavingPending(): void {
  provide({
    productSavesUnderWay: () => false,
    productSaveQueueContext: () => null,
    deferredProductEditContext: () => null,
    pendingProductDrafts: () => ({ identity: '', items: [] }),
    offlineProductDraftScope: () => null,
    offlineProductMetadataKey: (resourceId) => `varno-offline-product-metadata-v1:${resourceId}`,
    renderOfflineProductDraftCard: () => {},
    renderLocalNewProducts: () => {},
    offlineNewProductScope: () => null,
    tryOpenOfflineNewProduct: async () => false,
    showOfflineNewProductPrompt: () => {},
    openOfflineProductSyncDialog: async () => {},
    maybePromptOfflineProductSync: async () => {},
    openQueuedProductCreate: async () => {},
    discardQueuedProductDraftMirror: () => {},
    confirmQueuedProductDraft: () => {},
    reviewQueuedProductSave: async () => null,
    completeQueuedProductSave: () => {},
    reopenScannerAfterDeferredSave: () => {},
  });
}
