/*
 * Sends one pending draft to the database and tells how it went. The draft is looked up by barcode
 * and request id, then handed to syncOne together with hooks that read the product, ask about
 * conflicts, save and mark the status. All of that runs inside whileBusy. Afterwards the card is
 * drawn again, and either the phone's copy is refreshed or the reason for stopping is shown.
 */
import type { PosProduct, PosProductEditorDetails } from '../../../contract/editor';
import {
  type PosProductEditorSaveReply,
  type PosProductEditorSaveRequest,
  savingCodes,
} from '../../../contract/saving';
import type { OfflineProductDraft } from '../../core/host/bridges';
import { errorCode, errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import type { DetailsScope, DraftSyncHooks, DraftSyncResult } from '../drafts/services';
import { syncOne } from '../drafts/sync-one';
import { editorDetailsPath, editorSavePath, productPath } from '../editor-requests';
import { type OfflineProductSyncAccess, offlineProductSyncAccess } from './access';
import { isSyncBusy, renderOfflineProductDraftCard, say, sayMeanwhile, whileBusy } from './card';
import { chooseOfflineProductConflicts } from './conflicts';
import { refreshPhoneCopy } from './copy-refresh';
import { draftName } from './rows';

/** Sends one product's kept changes, at the user's press. */

export const notConnectedText = '现在没有连接商品数据库，连接后再试。';

export const readProduct = ({ request }: OfflineProductSyncAccess, barcode: string): Promise<PosProduct> =>
  request(productPath(barcode), { cache: 'no-store' });

export const readDetails = (
  { request }: OfflineProductSyncAccess,
  barcode: string,
  scope: DetailsScope,
): Promise<PosProductEditorDetails> => request(editorDetailsPath(barcode, scope), { cache: 'no-store' });

/**
 * An earlier try may have been stored although its answer was lost. What was chosen since then is another save, which the
 * database refuses under the same id without writing anything.
 */
async function saveUnderFreeId(
  body: PosProductEditorSaveRequest,
  send: (body: PosProductEditorSaveRequest) => Promise<PosProductEditorSaveReply>,
): Promise<PosProductEditorSaveReply> {
  try {
    return await send(body);
  } catch (error) {
    // Only this answer proves that nothing was written. After any other failure, such as a lost
    // connection, the save may have been stored, so sending it under a new id could store it
    // twice.
    const isUnwritten = errorStatus(error) === 409 && errorCode(error) === savingCodes.baseFailed;
    if (!isUnwritten) throw error;
    // An id 'r1' becomes something like 'r1-1700000000000'. There is no third try: if this one
    // fails too, the error goes to the caller.
    return send({ ...body, request_id: `${body.request_id}-${Date.now()}` });
  }
}

/**
 * Binds each step that syncOne may take to this draft and this access, so that syncOne itself
 * needs no knowledge of requests or dialogs.
 */
function syncHooks(draft: OfflineProductDraft, access: OfflineProductSyncAccess): DraftSyncHooks {
  const { barcode } = draft;
  return {
    readProduct: () => readProduct(access, barcode),
    readDetails: (_barcode, scope) => readDetails(access, barcode, scope),
    chooseConflicts: (conflicts) => chooseOfflineProductConflicts(conflicts, draft),
    saveCombined: async (combined, { scope }) => {
      const { product } = await saveUnderFreeId(combined, (body) =>
        access.request(editorSavePath(barcode, scope), { method: 'POST', json: body }),
      );
      // The draft's own request id is passed on, even when the save went through under a fresh
      // one.
      const saved = { barcode, requestId: draft.request_id, product, scope: services.posProductMetadataCacheKey() };
      // Not awaited, so the sync goes on to its result without waiting for the display.
      void services.showSavedProduct(saved);
    },
    saveDetails: (body) => access.request(editorDetailsPath(barcode, 'full'), { method: 'PATCH', json: body }),
    markStatus: (status) => access.mark(draft, status),
  };
}

/**
 * The last sentence is for 'conflict', the only status left by then.
 */
function whyNot(result: Exclude<DraftSyncResult, { status: 'synced' }>): string {
  if (result.status === 'cancelled') return '还没有同步，修改仍在手机上。';
  if (result.status === 'blocked') return `暂时不能同步：${result.reason}`;
  if (result.status === 'unknown') return `没有收到电脑的答复，请点“核对结果”：${result.reason}`;
  return `没有同步成功，修改还在手机上：${result.reason}`;
}

export async function runOfflineProductSync(barcode: string, requestId: string): Promise<void> {
  if (isSyncBusy()) return;
  const scope = services.offlineProductDraftScope();
  if (!scope || !services.androidCatalogOnline()) return sayMeanwhile(notConnectedText);
  // Only pending drafts are sent. One with an unknown result has to be checked first, and one in
  // conflict put back.
  const draft = services
    .offlineProductDrafts(scope)
    .find((kept) => kept.barcode === barcode && kept.request_id === requestId && kept.status === 'pending');
  if (!draft) return sayMeanwhile('这个商品没有要同步的修改。');
  const access = offlineProductSyncAccess(scope);
  await whileBusy(async () => {
    sayMeanwhile(`正在同步“${draftName(draft)}”…`);
    // Most failures come back as results. Those of a choice, a comparison or the phone's store are
    // thrown, and aren't caught here; pressDraftKey reports what reaches it.
    const result = await syncOne(draft, syncHooks(draft, access));
    // By now syncOne may have marked a new status, so the rows and their keys must be redrawn
    // whatever the result.
    renderOfflineProductDraftCard();
    if (result.status === 'synced') await refreshPhoneCopy(`“${draftName(draft)}”已同步`);
    else say(whyNot(result), result.status !== 'cancelled');
  });
}
