/*
 * Reads the products for a list of barcodes in batches, one after the other, and joins the replies
 * in that order. With a limit of 50, 120 barcodes would make requests of 50, 50 and 20; an empty
 * list makes none.
 */
import { type BatchReadReply, inquiryPaths, mostProductsAtOnce } from '../../../contract/inquiry';
import type { Id } from '../../../contract/values';
import { refusals } from '../requests/refusals';
import { services } from '../services';

/** The products behind the rows of the print table, whose own columns show any of their fields. */
export async function readLabelTableProducts(
  resourceId: Id,
  _fields: readonly string[],
  barcodes: readonly string[],
): Promise<BatchReadReply['items']> {
  const products: BatchReadReply['items'] = [];
  for (let start = 0; start < barcodes.length; start += mostProductsAtOnce) {
    // Checked before each batch, as the database may change during a wait. What was read so far is
    // then discarded.
    if (services.currentScopedIdentity().resource_id !== String(resourceId)) throw new Error(refusals.productScope);
    const { items } = await services.api<BatchReadReply>(inquiryPaths.batchRead, {
      method: 'POST',
      json: { barcodes: barcodes.slice(start, start + mostProductsAtOnce), include_detail_fields: true },
      changesNothing: true,
    });
    products.push(...items);
  }
  return products;
}
