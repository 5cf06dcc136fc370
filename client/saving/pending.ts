/*
 * Registers answers for the saving services that all amount to "nothing is waiting": null, an
 * empty list, false or no effect. Callers can therefore use these services without first asking
 * whether a queue exists.
 */
import { provideLater } from '../core/later-areas';
import { provide } from '../core/services';

/** Nothing is saved for later yet. */
export function provideSavingPending(): void {
  provide({
    productSaveQueueContext: () => null,
    // The asynchronous entries answer with a promise even though they have nothing to wait for, so
    // that callers can await or chain them.
    productSaveQueue: async () => null,
    deferredProductEditContext: () => null,
    pendingProductDrafts: () => ({ identity: null, items: [] }),
    reconcileSyncedProductDrafts: () => {},
    renderLocalNewProducts: () => {},
    maybePromptOfflineProductSync: async () => {},
    waitingEdit: () => null,
    withWaitingEdit: () => null,
    showWaitingEdits: () => {},
    openWaitingSave: async () => false,
    openWaitingCreation: async () => false,
    openQueuedProductCreate: async () => false,
    submitQueuedProductCreate: async () => {},
    discardQueuedProductDraftMirror: () => {},
    confirmQueuedProductDraft: () => {},
    completeQueuedProductSave: () => {},
  });
  // The names from here on get no answer of their own; each is handed to provideLater together
  // with its area.
  provideLater('kept-changes', 'openOfflineProductSyncDialog');
  provideLater(
    'new-products',
    'tryOpenOfflineNewProduct',
    'openOfflineNewProduct',
    'saveOfflineNewProduct',
    'showOfflineNewProductPrompt',
    'openLocalNewProducts',
  );
  provideLater('phone-saves', 'reviewQueuedProductSave');
}
