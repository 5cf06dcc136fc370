import type { PosProductSaveReply } from '../../../contract/saving';
import { isAndroidFullCatalogMode, isWindowsFullCatalogMode } from '../../core/host/mode';
import { isEditorOpen } from '../../core/navigation/product-editor';
import { isPanelShown } from '../../core/navigation/shown-area';
import { services } from '../../core/services';
import { isPresentPlace } from '../../core/sessions/product-place';
import { state } from '../../core/state';
import { lastOpenDialog } from '../../ui/dialogs/open-dialogs';
import type { SavedProduct } from '../services';
import { messageOf, type PreparedSave, type Saving } from './session';

/** What follows once the database has answered. By then the editor may show another product. */

/** Whether this save closed the editor, and what stood there afterwards. */
export interface ClosedEditor {
  byThisSave: boolean;
  token: number;
}

const isFree = ({ byThisSave, token }: ClosedEditor, scope: string): boolean =>
  byThisSave && state.posProductLoadToken === token && !isEditorOpen() && isPresentPlace(scope);

/** The next code can be scanned at once. */
export function scanNext(closed: ClosedEditor, scope: string): void {
  if (isFree(closed, scope)) services.reopenScannerAfterDeferredSave();
}

export async function showSavedProduct({ barcode, requestId, product, scope, storeId }: SavedProduct): Promise<void> {
  services.clearInquiryAfterProductSave(barcode, product, storeId);
  services.confirmFailedOnlineProductDraft(barcode, requestId);
  await new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
  redrawInquiry(scope);
}

async function showInInquiry(saving: Saving, { product }: PosProductSaveReply, save: PreparedSave): Promise<void> {
  const barcode = String(product?.barcode ?? saving.barcode);
  const storeId = save.draft.context.inquiryEditorReturn?.storeId;
  await showSavedProduct({
    barcode,
    requestId: save.body.request_id,
    product,
    scope: saving.scope,
    ...(storeId === undefined ? {} : { storeId }),
  });
  if (!saving.action && !isSeenInInquiry(barcode)) {
    services.notice(`已保存：${product?.name || save.body.name || barcode}`);
  }
}

/** Who has gone on to something else is told that the save arrived. */
function isSeenInInquiry(barcode: string): boolean {
  const { marketSearchRows: rows } = state;
  const isInView = isPanelShown('priceSearch') && !lastOpenDialog();
  return isInView && (rows.length === 0 || rows.some((row) => String(row.barcode) === barcode));
}

function redrawInquiry(scope: string): void {
  if (!isPresentPlace(scope)) return;
  try {
    if (isWindowsFullCatalogMode()) services.applyWindowsFullMarketQuery();
    else if (isAndroidFullCatalogMode() && services.androidCatalogAvailable()) {
      services.applyAndroidCatalogQuery();
      void services.startAndroidFreshQuery();
    }
    // A list without rows is being read: what comes has the product in it.
    else if (state.marketSearchRows.length > 0) services.renderMarketSearchRows();
  } catch (error) {
    services.notice(`商品已保存，但列表没有刷新：${messageOf(error)}`, true);
  }
}

/** False when the user must look after the linked products first. */
async function updateLinkedPrices(saving: Saving, save: PreparedSave, reply: PosProductSaveReply): Promise<boolean> {
  if (!save.similarCode) return true;
  const values = Object.fromEntries(
    (['retail_price', 'cost_price', 'total_fee_percent', 'profit_percent'] as const)
      .filter((name) => save.body[name] !== undefined)
      .map((name) => [name, reply.product?.[name] ?? save.body[name]]),
  );
  const saved = { code: save.similarCode, scope: save.usageScope, barcode: saving.barcode, values };
  return (await window.VarnoSimilarCode?.afterSaved(saved)) ?? true;
}

export async function afterSuccess(
  saving: Saving,
  save: PreparedSave,
  reply: PosProductSaveReply,
  closed: ClosedEditor,
): Promise<void> {
  const { body, similarCode, usageScope } = save;
  const { product } = reply;
  const usedCode = product?.similar_code ?? similarCode;
  if (usedCode) window.VarnoSimilarCode?.recordUsed(usedCode, usageScope);
  void showInInquiry(saving, reply, save);
  const { barcode, action, continueScanning, scope } = saving;
  window.dispatchEvent(new Event('preview-product-updated'));
  if (body.print_label && !action) {
    window.dispatchEvent(new CustomEvent('posproductsaved', { detail: { barcode, continueScanning, product } }));
  }
  const isLinked = await updateLinkedPrices(saving, save, reply);
  if ((action || similarCode) && continueScanning && isLinked) scanNext(closed, scope);
}

/** On the phone the change is kept beside the catalogue's copy too; the error says whether that worked. */
export function afterFailure(
  { action, isCreate, barcode }: Saving,
  { body, draft }: PreparedSave,
  error: unknown,
): void {
  // The phone's queue goes on trying, and says for itself when a save is lost.
  if (action?.immediate && !window.VarnoProductSaveQueueUI?.available()) {
    void window.VarnoImmediateProductPrint?.failed(body.request_id, messageOf(error));
  }
  if (isCreate || !isAndroidFullCatalogMode()) return;
  const base = draft.context.onlineProductDraftBase ?? null;
  const backupSaved = services.preserveFailedOnlineProductDraft(barcode, body, base);
  if (error instanceof Error) Object.assign(error, { backupSaved });
}
