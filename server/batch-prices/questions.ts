/*
 * Answers two questions about batch prices from the store's database, with replies encoded as JSON
 * bytes. `batchPreview` has the products prepared by import or by rule, then derives from them the
 * counts, the state, the permissions and the confirmations that a save will need. The products to
 * write travel beside the preview, not in it. `savedBatch` reads the saved products afresh and
 * wraps them in the reply.
 */
import type { Database } from 'better-sqlite3';
import type { BatchPreview, BatchPreviewItem, BatchSaveReply } from '../../contract/catalog';
import type { PermissionCode } from '../../contract/database';
import type { Id } from '../../contract/values';
import { Fields } from '../requests/input';
import { jsonBytes } from '../requests/json-reply';
import { readProducts } from '../store/product-records';
import { type ImportTerms, prepareImport } from './import-rows';
import type { PreparedProduct, ProductSave } from './prepared-product';
import { prepareRuleChanges, shownRule } from './rule-changes';
import type { SavedBatch } from './save-batch';

interface BatchQuestion {
  previewId: Id;
  resourceId: Id;
  /** The request's body. */
  values: Readonly<Record<string, unknown>>;
  /** Pesos for a dollar. */
  rate: number;
}

export interface PreparedBatch {
  /** A `BatchPreview` as JSON. */
  preview: Uint8Array;
  /** `ProductSave[]` as JSON; none while something forbids saving. */
  saves: Uint8Array;
  /**
   * This flag and the next make `saveBatch` refuse until the request carries the matching
   * confirmation.
   */
  needsBelowCost: boolean;
  needsNegativeStock: boolean;
  permissions: PermissionCode[];
}

export const batchPriceQuestions = {
  batchPreview,

  /** The reply to a save: a `BatchSaveReply` as JSON, with the products as they are now. */
  savedBatch(db: Database, { barcodes, labelCount, replayed }: SavedBatch & { replayed: boolean }): Uint8Array {
    // A replayed save also shows the products as they stand now, since the outcome of a save holds
    // just barcodes and a label count.
    const items = readProducts(db, barcodes);
    const reply: BatchSaveReply = { items, replayed, saved_count: barcodes.length, label_count: labelCount };
    return jsonBytes(reply);
  },
};

function batchPreview(db: Database, { previewId, resourceId, values, rate }: BatchQuestion): PreparedBatch {
  const fields = new Fields(values);
  const rule = shownRule(fields.record('rule'));
  const products =
    rule.mode === 'import'
      ? prepareImport(db, fields, termsOf(fields, rate))
      : prepareRuleChanges(db, resourceId, fields);
  const items = products.map(({ item }) => item);
  // Products without a `save` fall out here: they are shown, but not written.
  const saves = products.flatMap(({ save }) => save ?? []);
  const permissions = permissionsFor(saves);
  const counts = countsOf(products);
  const preview: BatchPreview = {
    ...{ preview_id: previewId, rule, items, ...counts, ...stateOf(counts, saves.length) },
    requires_negative_confirmation: items.some(fallsBelowNothing),
    import_permissions: permissions,
  };
  return {
    preview: jsonBytes(preview),
    saves: jsonBytes(preview.save_available ? saves : []),
    needsBelowCost: fields.flag('validate_below_cost') && items.some(({ retail_below_cost }) => retail_below_cost),
    needsNegativeStock: preview.requires_negative_confirmation,
    permissions,
  };
}

const termsOf = (fields: Fields, rate: number): ImportTerms => ({
  createMissing: fields.flag('create_missing'),
  requireNewFields: fields.flag('require_new_product_fields'),
  rate,
});

/** Beyond the right to change many prices at once. */
function permissionsFor(saves: readonly ProductSave[]): PermissionCode[] {
  // `seen` is null for a product that the save will create, and otherwise the version that the
  // preview was made from.
  const adds = saves.some(({ seen }) => seen === null);
  const countsStock = saves.some(({ stock, values }) => stock !== undefined || 'inventory_delta' in values);
  return [...(adds ? (['create_product'] as const) : []), ...(countsStock ? (['edit_stock'] as const) : [])];
}

/**
 * A stock already below zero needs no confirmation unless it sinks further: from -3 to -2 passes,
 * from -3 to -5 has to be confirmed. A product without an original counts from 0.
 */
const fallsBelowNothing = ({ changes: { stock }, original }: BatchPreviewItem): boolean =>
  typeof stock === 'number' && stock < 0 && stock < (original?.stock ?? 0);

type Counts = Pick<
  BatchPreview,
  'total_count' | 'modified_count' | 'error_count' | 'inventory_count' | 'created_count'
>;

/**
 * Modified and created products do not overlap: both have a `save`, and a null `seen` tells them
 * apart.
 */
function countsOf(products: readonly PreparedProduct[]): Counts {
  const count = (condition: (product: PreparedProduct) => boolean): number => products.filter(condition).length;
  return {
    total_count: products.length,
    modified_count: count(({ save }) => save !== undefined && save.seen !== null),
    error_count: count(({ item }) => item.blocking_errors.length > 0),
    inventory_count: count(({ item }) => 'stock' in item.changes),
    created_count: count(({ save }) => save?.seen === null),
  };
}

type State = Pick<BatchPreview, 'save_available' | 'save_block_reason' | 'message' | 'has_error'>;

function stateOf(counts: Counts, saves: number): State {
  // Errors come first: one refused product blocks the whole batch, even if others have changes to
  // save.
  if (counts.error_count > 0)
    return {
      save_available: false,
      save_block_reason: 'PRODUCTS_REFUSED',
      message: `有 ${counts.error_count} 件商品需要处理，处理好后才能保存。`,
      has_error: true,
    };
  if (saves === 0)
    return { save_available: false, save_block_reason: 'NOTHING_CHANGED', message: '没有需要修改的内容。' };
  return { save_available: true };
}
