/*
 * Turns the typed product, stock change and details into one POST, and takes the reply back into
 * the shared state. prepareCombinedSave checks the input, marks the product busy and answers an
 * object that needs a true confirm before execute if the stock changes, and release at the end.
 * Meanwhile shown.pendingSave remembers the body and its request ID, so that a save with an
 * unknown result can only be repeated unchanged.
 */
import { editorPaths, productParts } from '../../../contract/editor';
import { type PosProductEditorSaveReply, savingCodes } from '../../../contract/saving';
import { errorCode } from '../../core/requests/error';
import { services } from '../../core/services';
import { isPresentPlace, keyOnPresentWay } from '../../core/sessions/product-place';
import type { PreparedEditorSave, ProductChanges } from '../services';
import { validateInventoryReason } from '../stock/reasons';
import { formatStock, stockChangeOf } from '../stock/rules';
import { changedDetails, checkChineseName, checkInventoryOnly, checkNetContent } from './combined-save-rules';
import {
  clearInventoryFields,
  productOwnsChineseName,
  refreshDetailFields,
  showStock,
  type TypedDetails,
  typedDetails,
} from './fields';
import { type CombinedBody, hasEditableStock, holdProduct, type PendingSave, type ShownDetails, shown } from './shown';

/** The product, its stock and its details, saved together or not at all. */

const notVerified = '商品附加资料尚未核对，请重新打开商品后再保存';

export function combinedSavePath(barcode: string, { inventory_only }: ShownDetails): string {
  const scope = inventory_only ? '?scope=inventory' : '';
  return editorPaths.product + encodeURIComponent(barcode) + productParts.editorSave + scope;
}

/**
 * This code alone settles that the save failed; after other errors execute leaves the save
 * pending.
 */
function isBaseFailed(error: unknown): boolean {
  return errorCode(error) === savingCodes.baseFailed;
}

/** Null when only the product record is to be saved; throws with what the user must do first. */
export function prepareCombinedSave(changes: ProductChanges): PreparedEditorSave | null {
  const isCurrent = holdProduct();
  const { detail, baseOnly, unverifiedDisplay: unverified } = shown;
  if (!isCurrent()) throw new Error('这件商品的资料已经过时，请重新打开商品再修改');
  if (shown.busy) throw new Error('正在处理商品操作，请稍后重试');
  const typed = typedDetails();
  const ownsName = productOwnsChineseName();
  // In these three cases the name isn't sent with the details, so a differing text has to stop the
  // save instead of getting lost.
  if (!ownsName && (!detail || baseOnly || detail.inventory_only)) {
    checkChineseName(typed.chineseName, detail, unverified);
  }
  if (detail?.inventory_only) checkInventoryOnly(typed, detail, unverified);
  // Null leaves the details out of the save, so a typed stock change or net content is refused
  // first. With a stock-only database, checkInventoryOnly has already compared the net content.
  if (!detail || baseOnly) {
    if (typed.stockChange) throw new Error('库存资料尚未核对，请重新打开商品');
    if (!detail?.inventory_only && (typed.netQuantity || typed.netUnit)) throw new Error(notVerified);
    return null;
  }
  if (shown.recovery) throw new Error('上次保存还没完成，请先点“完成上次保存”');
  if (detail.shared_save_version !== 1) throw new Error('门店电脑的程序版本太旧，请先更新再保存');
  if (!detail.inventory_only) checkNetContent(typed.netQuantity, typed.netUnit);
  // Has to come before the body is built: it writes the inventory fields into changes, which the
  // body then copies.
  const change = addStockChange(changes, typed, detail);
  const body: CombinedBody = {
    gid: detail.gid,
    resource: detail.resource,
    version: detail.version,
    product: { ...changes },
    ...changedDetails(typed, detail, ownsName),
  };
  const pending = pendingSaveOf(body);
  // Set only after the checks have passed, so that a refused save doesn't lock the fields.
  shown.busy = true;
  refreshDetailFields();
  return preparedSave(body, pending, change, detail);
}

/** Answers the change. */
function addStockChange(changes: ProductChanges, typed: TypedDetails, detail: ShownDetails): number {
  const change = stockChangeOf(typed.stockChange);
  if (change === 0) return 0;
  if (!hasEditableStock(shown)) throw new Error('这个数据库不能在这里修改库存');
  if (!validateInventoryReason()) throw new Error('销售由收银自动扣减库存，请填写其他原因');
  // The stock that the change was reckoned from goes along with it. Stock 3 with a change of -5
  // gives -2 and sets the negative flag; a change of -3 gives 0 and doesn't.
  Object.assign(changes, {
    inventory_delta: typed.stockChange,
    inventory_expected_stock: String(detail.stock),
    inventory_reason: typed.reason || '未填写',
    confirm_negative_stock: Number(detail.stock) + change < 0,
  });
  return change;
}

/**
 * The signature leaves out the request ID, so repeating the same body finds the same pending save
 * and its ID. If +5 got no answer, +5 may be sent again, but +6 throws.
 */
function pendingSaveOf(body: CombinedBody): PendingSave {
  const signature = JSON.stringify(body);
  if (shown.pendingSave && shown.pendingSave.signature !== signature) {
    throw new Error('上次保存的结果还没确认。请原样再保存一次；要改别的，先点“放弃修改”看最新资料');
  }
  shown.pendingSave ??= { signature, requestId: '', baseFailed: false };
  return shown.pendingSave;
}

function preparedSave(
  body: CombinedBody,
  pending: PendingSave,
  change: number,
  detail: ShownDetails,
): PreparedEditorSave {
  const isCurrent = holdProduct();
  const { generation, barcode } = shown;
  const scope = services.posProductMetadataCacheKey();
  // A deep copy, so later changes to the body don't reach the request. The ID is empty on a first
  // attempt until sendAs sets it, there and in the pending save.
  const request = {
    url: combinedSavePath(barcode, detail),
    method: 'POST' as const,
    body: { ...structuredClone(body), request_id: pending.requestId },
  };
  const drop = (): void => {
    // A later save may have taken the place by now, and that one must stay.
    if (shown.pendingSave === pending) shown.pendingSave = null;
  };
  const markFailed = (): void => {
    // The mark stays on the object after the drop, where a draft captured earlier still finds it.
    pending.baseFailed = true;
    drop();
  };
  let isAnswered = change === 0;

  return {
    request,
    requestId: pending.requestId,
    sendAs: (requestId) => {
      pending.requestId = requestId;
      request.body.request_id = requestId;
    },
    confirm: async () => {
      if (isAnswered) return true;
      // Without a dialog the answer is undefined, which counts as a no.
      const isConfirmed = await window.LumatraDialog?.confirm({
        icon: '库',
        title: '确认库存与商品一起保存',
        message: stockQuestion(Number(detail.stock), change),
        confirmText: '确认保存',
      });
      // The product or the database may have changed while the dialog was open.
      if (!isCurrent() || !isPresentPlace(scope)) return false;
      isAnswered = isConfirmed === true;
      if (!isAnswered) drop();
      return isAnswered;
    },
    markFailed,
    execute: async (signal) => {
      if (!isAnswered) throw new Error('已取消保存');
      try {
        const reply = await services.api<PosProductEditorSaveReply>(request.url, {
          method: request.method,
          json: request.body,
          signal,
          productSaveScopeKey: keyOnPresentWay(scope),
          preserveDatabaseSessionOnForbidden: true,
        });
        // The result is known even if the user has moved on, so the pending save goes in either
        // case; only the page update depends on the product still being shown.
        drop();
        if (isCurrent()) takeReply(reply, body.note ?? detail.displayed_note, change);
        return reply;
      } catch (error) {
        if (isBaseFailed(error)) markFailed();
        throw error;
      }
    },
    release: () => {
      // After a reset, busy belongs to the newer generation and isn't this save's to clear.
      if (shown.generation !== generation) return;
      shown.busy = false;
      refreshDetailFields();
    },
  };
}

function stockQuestion(stock: number, change: number): string {
  // Rounds to four decimals to hide binary fractions: 0.1 + 0.2 gives 0.3, not
  // 0.30000000000000004.
  const after = Math.round((stock + change) * 10_000) / 10_000;
  const [before, by, then] = [stock, change, after].map(formatStock);
  return `当前库存 ${before}，${change > 0 ? '增加' : '变动'} ${by}，调整后 ${then}。`;
}

export function takeReply(
  { editor_details, product }: PosProductEditorSaveReply,
  displayedNote: string,
  change: number,
): void {
  shown.detail = { ...editor_details, displayed_note: displayedNote };
  shown.loadedProduct = { ...shown.loadedProduct, ...product };
  // Without a stock in the product, the one from editor_details stays.
  if (product.stock !== undefined) {
    shown.detail.stock = product.stock;
    showStock(product.stock);
  }
  // Left in its field, the change would be sent again with the next save.
  if (change !== 0) clearInventoryFields();
}
