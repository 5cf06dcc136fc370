/*
 * Readies the server's preview reply for display. Each reply item is laid over its original
 * product, so present values and the item's own fields sit in one object, and it gets
 * preview_values: the fields to show, with the value each will hold. These start from what the
 * request asked for, so a wanted field that needs no change still appears.
 */
import type { BatchPreview, BatchPreviewItem, BatchPriceChange } from '../../../contract/catalog';
import { isRecord } from '../../core/json-record';
import { isBatchField } from '../batch-changes-choices/dialog-fields';
import type { PreviewedProduct, ShownPreview } from '../batch-changes-state/workspace';

/** The reply as the preview shows it: also the fields that were to change and turn out to be as wanted already. */

/** What the request asks for, by field. */
function askedValues(
  { changes, rule }: BatchPriceChange,
  { rounded_retail }: BatchPreviewItem,
): Record<string, unknown> {
  const { basis, linked_value: linked, retail_value: retail } = rule;
  return {
    ...changes,
    ...(linked !== null && basis && { [basis === 'cost' ? 'cost_price' : 'carton_price']: linked }),
    ...(retail !== null && { retail_price: rounded_retail ?? retail }),
  };
}

function previewValues(item: BatchPreviewItem, request: BatchPriceChange): Record<string, unknown> {
  // For a refused product only the changes in the reply are shown, not what was asked for.
  if (item.errors.length > 0) return item.changes;
  const now: Readonly<Record<string, unknown>> = { ...item.original };
  const asked = Object.entries(askedValues(request, item)).filter(([key]) => isBatchField(key));
  // The present value comes first and item.changes then overrides it: with 110 asked for, 110
  // stored and no changes, retail_price still shows as 110.
  const values = asked.map(([key, value]) => [key, key in now ? now[key] : value]);
  return { ...Object.fromEntries(values), ...item.changes };
}

const prepared = (item: BatchPreviewItem, request: BatchPriceChange): PreviewedProduct => ({
  ...item.original,
  ...item,
  preview_values: previewValues(item, request),
});

export function preparedPreview(reply: BatchPreview, request: BatchPriceChange): ShownPreview {
  if (!isRecord(reply) || !Array.isArray(reply.items) || !isRecord(reply.rule)) {
    throw new Error('预览结果无效，请重试');
  }
  return { ...reply, items: reply.items.map((item) => prepared(item, request)) };
}
