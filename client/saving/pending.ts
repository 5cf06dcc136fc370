import { provide } from '../core/services';

/** Nothing is saved for later yet. */
export function provideSavingPending(): void {
  provide({
    productSaveQueueContext: () => null,
    deferredProductEditContext: () => null,
    pendingProductDrafts: () => ({ identity: null, items: [] }),
    offlineProductDraftScope: () => null,
    offlineProductDraftReadScope: () => null,
    offlineProductDraftContext: () => null,
    offlineProductDrafts: () => [],
    markOfflineProductDraft: () => {},
    removeOfflineProductDraft: () => {},
    offlineProductMetadataKey: (resourceId) => `varno-offline-product-metadata-v1:${resourceId}`,
    reconcileSyncedProductDrafts: () => {},
    renderLocalNewProducts: () => {},
    offlineNewProductScope: () => null,
    tryOpenOfflineNewProduct: async () => false,
    openOfflineNewProduct: async () => {},
    saveOfflineNewProduct: async () => false,
    showOfflineNewProductPrompt: () => {},
    openOfflineProductSyncDialog: async () => {},
    maybePromptOfflineProductSync: async () => {},
    openQueuedProductCreate: async () => {},
    submitQueuedProductCreate: async () => {},
    saveOfflinePosProductDraft: async () => false,
    tryOpenOfflinePosProductDraft: async () => false,
    preserveFailedOnlineProductDraft: () => false,
    confirmFailedOnlineProductDraft: () => false,
    confirmBackupFirstProduct: async () => true,
    discardQueuedProductDraftMirror: () => {},
    confirmQueuedProductDraft: () => {},
    reviewQueuedProductSave: async () => null,
    completeQueuedProductSave: () => {},
  });
}
