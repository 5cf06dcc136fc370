/*
 * Joins the camera to the product list. The scanner hands over the codes of each picture, the
 * queue picks which to look up, and lookUp reads the product into the list and tells the scanner
 * what came of it.
 */
import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { connectionErrorText } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { isBarcode } from '../../core/values/barcode';
import { batchScopeCurrent, ensureBatchWritable } from '../batch-changes-state/scope';
import { showBatchStatus } from '../batch-changes-state/status';
import { batch } from '../batch-changes-state/workspace';
import { listIsSettled, lookupBatchBarcode } from './reading';
import { type BatchScanJob, createScanQueue } from './scan-queue';

/** The camera stays open while product after product goes into the list. */

async function lookUp({ code, isCurrent, isLatest }: BatchScanJob): Promise<void> {
  const product = await lookupBatchBarcode(code, isCurrent);
  // An older scan's product has already joined the list by now; just its message is held back, so
  // that it doesn't cover that of a later code.
  if (!isCurrent() || !isLatest()) return;
  if (product) inquiry.showScanProduct(product);
  else if (product === null) inquiry.showScanMissing();
  else inquiry.showScanError(code);
}

export async function scanBatchProducts(opener: HTMLElement | null): Promise<void> {
  if (!ensureBatchWritable()) return;
  const { generation } = batch;
  const queue = createScanQueue({
    isBarcode,
    recognized: inquiry.showScanRecognized,
    full: () => showBatchStatus('正在查询较多商品，请稍候再扫描', true),
    lookUp,
  });
  inquiry.prepareScanFeedback();
  try {
    await inquiry.openScanner({
      button: opener,
      statusElement: $('#batchPriceStatus'),
      continuous: true,
      onCodes: (codes, frame) => {
        // This goes along with the code and is asked again before and after its lookup, so closing
        // the workspace or the scanner also stops codes that still wait.
        const isCurrent = (): boolean => batchScopeCurrent(generation) && frame.isCurrent();
        // Codes seen while products are being changed or a dialog is open are dropped, not kept
        // for later.
        if (!listIsSettled() && isCurrent()) queue.take(codes, isCurrent);
      },
    });
  } catch (error) {
    if (batchScopeCurrent(generation)) showBatchStatus(`扫码未打开：${connectionErrorText(error)}`, true);
  }
}
