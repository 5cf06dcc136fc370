/*
 * Sends the previewed change for saving and brings the page up to date. saveBatchChange locks the
 * page, sendSave makes or reuses the request and sends it, and the outcome decides between taking
 * over the saved products and telling the failure. batch.saveRequest and batch.mayBeSaved carry
 * what is known from one try to the next, so that a save without an answer can be repeated
 * unchanged.
 */
import { type BatchSaveReply, type BatchSaveRequest, catalogPaths } from '../../../contract/catalog';
import type { PosProduct } from '../../../contract/editor';
import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { $ } from '../../core/dom';
import { errorStatus } from '../../core/requests/error';
import { reasonOf } from '../../core/requests/refusals';
import { services } from '../../core/services';
import { count } from '../../ui/numbers/amounts';
import { batchSaveAllowed, invalidateBatchPreview } from '../batch-changes-state/preview-validity';
import { batchScopeCurrent, ensureBatchWritable } from '../batch-changes-state/scope';
import { showBatchStatus } from '../batch-changes-state/status';
import { batch } from '../batch-changes-state/workspace';
import { confirmPricesBelowCost } from './below-cost';
import { returnToEditKey, setBatchBusy } from './busy';
import { validatesBelowCost } from './change';
import { holdPreview, sendBatch } from './preview';

/** Saves what the preview showed, and nothing else: its id names the change, and a repeated save is the same one. */

/** Nothing was saved, and nothing will be from this preview. */
const isRefusal = (error: unknown): boolean => [400, 409, 422].includes(errorStatus(error));

/** Whether a save that failed may have been done all the same; who isn't let in learns nothing of an earlier one. */
function mayBeSavedAfter(error: unknown, before: boolean): boolean {
  // After a timeout, a 403 on the next try leaves the answer at true; a 403 on the very first try
  // leaves it at false.
  return [401, 403].includes(errorStatus(error)) ? before : !isRefusal(error);
}

/** Null when the user doesn't want one of the prices after all. */
async function newSaveRequest(printLabel: boolean, isCurrent: () => boolean): Promise<BatchSaveRequest | null> {
  const { preview, previewId } = batch;
  if (!preview || previewId === null) return null;
  // False when the check is switched off or no price is below cost, true when the user agreed to
  // each one, null when one was declined or the preview is out of date.
  const isConfirmed = validatesBelowCost() && (await confirmPricesBelowCost(preview.items, isCurrent));
  return isConfirmed === null
    ? null
    : { preview_id: previewId, print_label: printLabel, confirm_below_cost: isConfirmed };
}

function takeSaved(products: readonly PosProduct[]): void {
  // Cleared before the preview is given up below, which would otherwise warn that the products may
  // have been saved.
  batch.mayBeSaved = false;
  inquiry.applyProducts([...products]);
  for (const product of products) {
    const barcode = String(product.barcode);
    const known = batch.products.get(barcode);
    const specification = String(product.specification ?? '');
    // The reply wins over what was known, and the specification is always text here, empty if
    // there is none. Products that aren't in the map are not added.
    if (known) batch.products.set(barcode, { ...known, ...product, specification });
  }
  invalidateBatchPreview();
  batch.selected.clear();
  services.renderBatchList();
}

function savedText({ saved_count = 0, label_count = 0 }: BatchSaveReply, printLabel: boolean): string {
  const saved = `已保存 ${count(saved_count)} 件商品`;
  return printLabel ? `${saved}；${count(label_count)} 件的价签已加入待打印` : saved;
}

function tellFailure(reason: string, isRefused: boolean): void {
  // Without its id the preview can't be saved again. After any other failure the id stays, for the
  // next try.
  if (isRefused) batch.previewId = null;
  showBatchStatus(isRefused ? `${reason}。` : `没能确认保存成功：${reason}。再按一次保存，不会重复修改。`, true);
}

/** Whether the products were saved. */
async function sendSave(printLabel: boolean): Promise<boolean> {
  const isCurrent = holdPreview();
  // A request from an earlier try is sent again as it was, without new questions and whatever
  // printLabel says now. A declined question leaves null here, so the next try asks afresh.
  batch.saveRequest ??= await newSaveRequest(printLabel, isCurrent);
  const request = batch.saveRequest;
  if (!request) return false;
  showBatchStatus('正在保存，请不要关闭页面…');
  const { mayBeSaved } = batch;
  // Set before sending, so that whoever leaves while the save is under way is told it may have
  // been done.
  batch.mayBeSaved = true;
  try {
    const reply = await sendBatch<BatchSaveReply>(catalogPaths.batchSave, request);
    // mayBeSaved stays true here: the reply came, but its products no longer belong to what is
    // shown.
    if (!isCurrent()) return false;
    takeSaved(reply.items ?? []);
    // Goes by the request that was sent, which may differ from the key pressed last.
    showBatchStatus(savedText(reply, request.print_label));
    return true;
  } catch (error) {
    batch.mayBeSaved = mayBeSavedAfter(error, mayBeSaved);
    const reason = reasonOf(error);
    if (isCurrent()) tellFailure(reason, isRefusal(error));
    return false;
  }
}

export async function saveBatchChange(printLabel: boolean, scanAfterwards = false): Promise<void> {
  if (batch.busy || !batchSaveAllowed() || !ensureBatchWritable()) return;
  if (printLabel && !inquiry.canPrint()) return;
  const { generation } = batch;
  // Remembered before the keys are disabled, as that takes the focus away.
  const pressed = document.activeElement;
  batch.saving = true;
  setBatchBusy(true);
  const isSaved = await sendSave(printLabel);
  batch.saving = false;
  // Another shop or workspace is in place by now, so this one is closed and no key or focus is
  // touched.
  if (!batchScopeCurrent(generation)) {
    services.closeBatchWorkspace();
    return;
  }
  // Has to come after saving is false, for the key texts and the cancel key depend on it, and
  // before the focus is set, as a disabled key can't take it.
  setBatchBusy(false);
  // Disabled meanwhile, the key has lost the focus; Enter tries again.
  const next = batchSaveAllowed() ? pressed : returnToEditKey();
  if (!isSaved && next instanceof HTMLElement) next.focus({ preventScroll: true });
  if (isSaved && scanAfterwards) await services.scanBatchProducts($('#openBarcodeScanner'));
}
