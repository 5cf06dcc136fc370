/*
 * Settles a draft whose save got no answer. It first looks among the product's recorded saves for
 * the draft's own request id: a begun save can be completed from its record. Without one, the
 * draft is compared with the product as the database has it now, and is either marked as synced or
 * offered for another sending. Failures on the way end in one message, and no path here removes
 * the draft.
 */
import { productParts } from '../../../contract/editor';
import type { ProductSaveRecord, UnfinishedSaves } from '../../../contract/saving';
import { connectionErrorText } from '../../core/connection-errors';
import type { OfflineProductDraft } from '../../core/host/bridges';
import { services } from '../../core/services';
import type { DetailsScope } from '../drafts/services';
import { isWaitingDraft } from '../drafts/store';
import { basicSyncBlockReason, compareDraft, readEditorForSync, sameProductIdentity } from '../drafts/sync-one';
import { productPath } from '../editor-requests';
import type { OfflineProductDraftScope } from '../services';
import { type OfflineProductSyncAccess, offlineProductSyncAccess } from './access';
import { renderOfflineProductDraftCard, sayMeanwhile } from './card';
import { refreshPhoneCopy } from './copy-refresh';
import { draftName } from './rows';
import { notConnectedText, readDetails, readProduct } from './run';

/** Whether a save whose answer was lost has reached the database. */

const inScope = (path: string, scope: DetailsScope): string => path + (scope === 'inventory' ? '?scope=inventory' : '');

async function finish(draft: OfflineProductDraft, access: OfflineProductSyncAccess): Promise<void> {
  // The mark comes first: if it fails, neither the card nor the phone's copy is refreshed as
  // though the draft were done.
  await access.mark(draft, 'synced');
  renderOfflineProductDraftCard();
  await refreshPhoneCopy(`“${draftName(draft)}”的修改已经在电脑上`);
}

const stateTexts: Record<ProductSaveRecord['state'], string> = { unfinished: '未完成', failed: '失败' };

/** The database has begun the save: it can complete it, if anybody can. */
async function completeBegunSave(
  draft: OfflineProductDraft,
  access: OfflineProductSyncAccess,
  begun: ProductSaveRecord,
  scope: DetailsScope,
): Promise<void> {
  // All three must hold. A save in state 'failed', for example, only gets the message, and the
  // draft's status stays as it is.
  if (begun.state !== 'unfinished' || !begun.can_complete || !begun.replayable) {
    return sayMeanwhile(`原保存记录仍为 ${stateTexts[begun.state]}，修改还在手机上，请稍后再核对。`);
  }
  const isWanted = await services.showVarnoConfirm({
    icon: '商',
    title: '上次保存只完成了一部分',
    message: `“${draftName(draft)}”的修改只存了一部分。现在把它存完吗？`,
    confirmText: '继续保存',
    cancelText: '稍后',
  });
  if (!isWanted) return;
  const path = inScope(productPath(draft.barcode) + productParts.replaySave, scope);
  // What is sent is the payload from the save's record, not the draft's changes, and in the scope
  // in which that record was read. If the request fails, finish is not reached.
  await access.request(path, { method: 'POST', json: begun.payload });
  await finish(draft, access);
}

/** Without this the changes could only be given up. They name values, not differences: sent twice, they change nothing. */
async function offerToSendAgain(draft: OfflineProductDraft, access: OfflineProductSyncAccess): Promise<void> {
  sayMeanwhile('电脑上还没有这次修改，修改仍在手机上。');
  // A draft that the phone's save queue also holds isn't put back by hand, as the queue sends it.
  if (!isWaitingDraft(draft)) return sayMeanwhile('这次修改还在等待保存，连接正常后会自动发送。');
  const isWanted = await services.showVarnoConfirm({
    icon: '商',
    title: '电脑上还没有这次修改',
    message: `“${draftName(draft)}”的修改没有存进电脑。要放回待同步，再发送一次吗？`,
    confirmText: '放回待同步',
    cancelText: '稍后',
  });
  if (!isWanted) return;
  // Only a pending draft is found by runOfflineProductSync, so without this mark the sync key
  // would have nothing to send.
  await access.mark(draft, 'pending');
  sayMeanwhile('已放回待同步，请点“同步”。');
}

async function compareWithDatabase(draft: OfflineProductDraft, access: OfflineProductSyncAccess): Promise<void> {
  const product = await readProduct(access, draft.barcode);
  const { data: details } = await readEditorForSync((scope) => readDetails(access, draft.barcode, scope));
  // A barcode may now belong to another product, whose values would say nothing about this save.
  if (!sameProductIdentity(draft, product, details)) throw new Error('这个条码现在是另一个商品');
  const reason = basicSyncBlockReason(draft, details);
  if (reason) throw new Error(reason);
  const { conflicts, safe_changes } = compareDraft(draft, product, details);
  // Nothing left means that the database has every wanted value. With a price changed from 100 to
  // 110, a present 110 leaves nothing and finishes; a present 100 leaves a safe change, and 120 a
  // conflict, so both lead to the offer.
  if (conflicts.length + Object.keys(safe_changes).length > 0) await offerToSendAgain(draft, access);
  else await finish(draft, access);
}

export async function checkUnknownOfflineProductDraft(
  scope: OfflineProductDraftScope,
  draft: OfflineProductDraft,
): Promise<void> {
  if (!services.androidCatalogOnline()) return sayMeanwhile(notConnectedText);
  const access = offlineProductSyncAccess(scope);
  sayMeanwhile(`正在核对“${draftName(draft)}”…`);
  try {
    // The inner scope is how much of the details can be read; it hides the outer one, which names
    // database, user and device.
    const saves = await readEditorForSync((scope) =>
      access.request<UnfinishedSaves>(inScope(productPath(draft.barcode) + productParts.editorSaves, scope), {
        cache: 'no-store',
      }),
    );
    const begun = saves.data.items.find(({ request_id }) => request_id === draft.request_id);
    if (begun) await completeBegunSave(draft, access, begun, saves.scope);
    else await compareWithDatabase(draft, access);
  } catch (error) {
    sayMeanwhile(`暂时无法确认保存结果，手机草稿已保留：${connectionErrorText(error)}`);
  }
}
