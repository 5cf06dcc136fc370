import { provideLater } from '../core/later-areas';
import { provide } from '../core/services';

/** Nothing is saved for later yet. */
export function provideSavingPending(): void {
  provide({
    productSaveQueueContext: () => null,
    productSaveQueue: async () => null,
    deferredProductEditContext: () => null,
    pendingProductDrafts: () => ({ identity: null, items: [] }),
    reconcileSyncedProductDrafts: () => {},
    renderLocalNewProducts: () => {},
    offlineNewProductScope: () => null,
    tryOpenOfflineNewProduct: async () => false,
    openOfflineNewProduct: async () => {},
    saveOfflineNewProduct: async () => false,
    showOfflineNewProductPrompt: () => {},
    maybePromptOfflineProductSync: async () => {},
    openQueuedProductCreate: async () => false,
    submitQueuedProductCreate: async () => {},
    discardQueuedProductDraftMirror: () => {},
    confirmQueuedProductDraft: () => {},
    completeQueuedProductSave: () => {},
  });
  provideLater('kept-changes', 'openOfflineProductSyncDialog');
  provideLater('phone-saves', 'reviewQueuedProductSave');
}
