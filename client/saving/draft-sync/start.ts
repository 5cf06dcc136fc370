import { $ } from '../../core/dom';
import { withMarkup } from '../../core/later-markup';
import { provide } from '../../core/services';
import { closeOfflineProductSyncPanel, openOfflineProductSyncDialog, renderOfflineProductDraftCard } from './card';
import { maybePromptOfflineProductSync, reconcileSyncedProductDrafts } from './occasions';
import { pressDraftKey } from './row-keys';

/** The changes that the phone kept, from their list to the database. */
export function start(): void {
  provide({
    renderOfflineProductDraftCard,
    openOfflineProductSyncDialog,
    maybePromptOfflineProductSync,
    reconcileSyncedProductDrafts,
  });
  withMarkup('settings', () => {
    $('#openOfflineProductDrafts')?.addEventListener('click', (press) => void openOfflineProductSyncDialog(press));
    $('#closeOfflineProductSync')?.addEventListener('click', closeOfflineProductSyncPanel);
    $('#offlineProductSyncItems')?.addEventListener('click', pressDraftKey);
    renderOfflineProductDraftCard();
  });
  // The database may have been reached before this was here.
  void maybePromptOfflineProductSync();
}
