import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { isWaitingDraft } from '../drafts/store';

/** The ways from the inquiry to the changes that the phone keeps, in apps without a list of waiting saves. */

/** That list holds them too, and its own key counts them: two keys for one thing only raise questions. */
const areListedWithSaves = (): boolean => window.VarnoAndroid?.saveProductSaveJob !== undefined;

function waitingDrafts(): number {
  try {
    return services.offlineProductDrafts().filter(isWaitingDraft).length;
  } catch {
    // Their card in the settings says that they can't be read.
    return 0;
  }
}

export function drawKeptChanges(): void {
  $('#openOfflineProductDraftsShortcut')?.classList.toggle('hidden', areListedWithSaves());
  const total = areListedWithSaves() ? 0 : waitingDrafts();
  $('#androidOfflineDraftShortcut')?.classList.toggle('has-drafts', total > 0);
  $('#offlineProductDraftsCount')?.replaceChildren(String(total));
  const key = $('#openConnectedProductDrafts');
  const isShown = total > 0 && services.androidCatalogOnline();
  key?.classList.toggle('hidden', !isShown);
  key?.replaceChildren(isShown ? `手机上有 ${total} 个商品的修改没有同步` : '');
}

function showKeptChanges(): void {
  services.openOfflineProductSyncDialog().catch(showFailure);
}

export function startKeptChanges(): void {
  $('#openOfflineProductDraftsShortcut')?.addEventListener('click', showKeptChanges);
  $('#openConnectedProductDrafts')?.addEventListener('click', showKeptChanges);
}
