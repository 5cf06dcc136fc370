/*
 * Starts a batch change from products found elsewhere: it opens the workspace afresh, fills it
 * with the products and ticks the wanted barcodes. The checks that need no workspace come first,
 * so a refusal there leaves an open one untouched.
 */
import { mostBatchProducts } from '../../../contract/catalog';
import type { InquiryRow } from '../../../contract/inquiry';
import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { services } from '../../core/services';
import { showBatchStatus } from '../batch-changes-state/status';
import { batch } from '../batch-changes-state/workspace';
import { selectBatchProducts } from './selection';

/** Opens the workspace with these products, whose prices are linked; false when it can't be finished here. */
export function openForProducts(products: readonly InquiryRow[], barcodes: readonly unknown[]): boolean {
  // Repeated barcodes count once, so they don't use up the limit.
  const chosen = [...new Set(barcodes.map(String))];
  if (batch.saving || batch.busy || !inquiry.canWrite()) return false;
  if (chosen.length === 0 || chosen.length > mostBatchProducts) return false;
  if (batch.active) services.closeBatchWorkspace();
  services.openBatchWorkspace();
  // Opening may be refused, and without an active workspace there is nothing to fill.
  if (!batch.active) return false;
  for (const product of products) if (product.barcode) batch.products.set(String(product.barcode), product);
  batch.listed = [...batch.products.keys()];
  // A wanted barcode without its product can't be changed, so the workspace just opened is closed
  // again and the caller gets false.
  if (!chosen.every((barcode) => batch.products.has(barcode))) {
    services.closeBatchWorkspace();
    return false;
  }
  selectBatchProducts(chosen);
  showBatchStatus(`这里有 ${batch.listed.length} 件价格联动商品，勾选 ${chosen.length} 件，可以一起修改`);
  return true;
}
