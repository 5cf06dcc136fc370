import { type BatchReadReply, type InquiryRow, inquiryPaths } from '../../../contract/inquiry';
import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { connectionErrorText, isAbortError } from '../../core/connection-errors';
import { services } from '../../core/services';
import { isBarcode } from '../../core/values/barcode';
import { batchDialogOpen } from '../batch-changes-state/dialogs';
import { invalidateBatchPreview } from '../batch-changes-state/preview-validity';
import { batchScopeCurrent, ensureBatchWritable } from '../batch-changes-state/scope';
import { showBatchStatus } from '../batch-changes-state/status';
import { batch } from '../batch-changes-state/workspace';
import { renderBatchList } from './list';

/** Products read by their barcodes, whether typed or scanned. */

/** The products as the inquiry's table has them. Fails as given up when the workspace is no longer the one that asked. */
export async function readBatchProducts(barcodes: readonly string[], generation: number): Promise<InquiryRow[]> {
  const { items = [] } = await services.api<Partial<BatchReadReply>>(inquiryPaths.batchRead, {
    method: 'POST',
    json: { barcodes },
    changesNothing: true,
  });
  if (!batchScopeCurrent(generation)) throw new DOMException('批量修改已关闭', 'AbortError');
  return items.map((product) => ({ ...product, specification: String(product.specification ?? '') }));
}

/** While products are being changed, or about to be, the list stays as it is. */
export const listIsSettled = (): boolean => batch.busy || batchDialogOpen();

function list(product: InquiryRow): void {
  const barcode = String(product.barcode);
  batch.products.set(barcode, product);
  if (!batch.listed.includes(barcode)) batch.listed.push(barcode);
  invalidateBatchPreview();
  renderBatchList();
  showBatchStatus('');
}

/** Null when no product has the barcode; undefined when nothing was asked, or nobody waits for the answer. */
export async function lookupBatchBarcode(
  typed: string,
  isCurrent: () => boolean = () => true,
): Promise<InquiryRow | null | undefined> {
  const barcode = typed.trim();
  if (listIsSettled() || !ensureBatchWritable()) return undefined;
  if (!isBarcode(barcode)) {
    showBatchStatus(barcode ? '条码只能是数字，最多 32 位。按名称找请换成“关键词”。' : '请输入或扫描商品条码', true);
    return undefined;
  }
  inquiry.clearSearchCategory();
  const { generation } = batch;
  try {
    const products = await readBatchProducts([barcode], generation);
    if (!isCurrent() || listIsSettled()) return undefined;
    const product = products.find((each) => String(each.barcode) === barcode);
    if (product) list(product);
    else showBatchStatus(`没有条码是 ${barcode} 的商品，请核对后再试`, true);
    return product ?? null;
  } catch (error) {
    const isAwaited = batchScopeCurrent(generation) && isCurrent();
    if (isAwaited && !isAbortError(error)) showBatchStatus(`查询失败：${connectionErrorText(error)}`, true);
    return undefined;
  }
}
