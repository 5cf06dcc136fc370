import type { Id } from '../../../contract/values';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { leaseVerified } from './access';
import { isListOpen, openOfflineProductSyncDialog, renderOfflineProductDraftCard } from './card';

/** When the page itself turns to the kept changes. */

/** Once after the database came back: whether to look through them. */
export async function maybePromptOfflineProductSync(): Promise<void> {
  if (state.databaseConnection?.mode === 'unavailable') state.offlineSyncPromptedResource = null;
  // The right to keep changes comes with the connection, and the phone verifies it first.
  await leaseVerified();
  const scope = services.offlineProductDraftScope();
  const resourceId = scope?.resource.id;
  if (!resourceId || !services.androidCatalogOnline() || state.offlineSyncPromptedResource === resourceId) return;
  renderOfflineProductDraftCard();
  const pending = services.offlineProductDrafts(scope).filter(({ status }) => status === 'pending').length;
  if (pending === 0) return;
  state.offlineSyncPromptedResource = resourceId;
  // Whoever is looking through them needs no question, and it would lie over the row that he is about to press.
  if (isListOpen()) return;
  const isWanted = await services.showVarnoConfirm({
    icon: '商',
    title: '商品数据库已经连上',
    message: `没有连接时，这部手机改了 ${pending} 个商品，还没有同步。`,
    confirmText: '查看修改',
    cancelText: '稍后',
  });
  if (isWanted) await openOfflineProductSyncDialog();
}

/** The phone's copy has what was sent before its run began. */
export function reconcileSyncedProductDrafts(resourceId: Id, since: number): void {
  const scope = services.offlineProductDraftScope();
  if (!scope || String(scope.resource.id) !== String(resourceId)) return;
  try {
    for (const draft of services.offlineProductDrafts(scope)) {
      const isCopied = draft.status === 'synced' && Date.parse(draft.marked_at) < since;
      if (isCopied) services.removeOfflineProductDraft(scope, draft);
    }
    renderOfflineProductDraftCard();
  } catch {
    // They are shown to nobody, and the next run takes them along.
  }
}
