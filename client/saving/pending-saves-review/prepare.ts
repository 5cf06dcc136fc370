/*
 * Checks that a creation may become a change of the existing product, and builds the request for
 * it. prepareReview goes from checkEditable through chosenValues and categoryBinding to the
 * finished record, and each step throws before anything is built. The request carries the version,
 * update time and, for categories, the snapshot that were read with the product, so it names the
 * state the user saw. Nothing is sent or stored here, and the job is left unchanged.
 */
import {
  editorPaths,
  type PosProductEditorContext,
  type PosProductMetadata,
  productParts,
} from '../../../contract/editor';
import type { PosProductEditorSaveRequest } from '../../../contract/saving';
import type { Id } from '../../../contract/values';
import type { ExistingReviewRecord, ProductSaveJob } from '../queue/job';
import { mayChangeCost, requestedProduct, reviewFields } from './compared-fields';

/** Turns a creation whose barcode is taken into a change of the product that has it. */

function resourceOf(identity: string): unknown {
  // The identity is a JSON pair with the database resource second: '["1","7"]' gives '7'. Other
  // shapes and unreadable text give undefined.
  try {
    const parts: unknown = JSON.parse(identity);
    return Array.isArray(parts) && parts.length === 2 ? parts[1] : undefined;
  } catch {
    return undefined;
  }
}

/** Both speak of the same barcode in the same database. */
export function isSameProduct(job: ProductSaveJob, context: PosProductEditorContext): boolean {
  const { progress, request, base } = job;
  const requestedGid = 'gid' in request.body ? request.body.gid : undefined;
  // The most recent knowledge wins: the gid of a prepared review, then that of the request, then
  // that of the base. A creation may have none, and then database and barcode decide.
  const gid = progress.existing_review?.gid ?? requestedGid ?? base?.gid;
  return (
    isOfDatabase(job, context) && (gid === undefined || gid === null || String(gid) === String(context.product.gid))
  );
}

function isOfDatabase({ identity, barcode }: ProductSaveJob, context: PosProductEditorContext): boolean {
  const { database_resource_id: resource, product } = context;
  const barcodes = [context.barcode, product?.barcode];
  // Compared as text, so a resource of 7 matches '7'. The barcode must agree both on the context
  // and on the product inside it.
  return String(resourceOf(identity)) === String(resource) && barcodes.every((shown) => String(shown) === barcode);
}

/** Throws when the existing product can't be changed now. */
export function checkEditable(job: ProductSaveJob, context: PosProductEditorContext): void {
  const { product, details, save_ready, permissions } = context;
  // The order guards the reads: a gid above 0 proves that there is a product, and the equal gid
  // proves that there are details, so the later lines need no `?.`.
  const isVersioned =
    Number(product?.gid) > 0 &&
    product.gid === details?.gid &&
    Boolean(details.resource && product.updated_at) &&
    Number.isInteger(details.version);
  const isAllowed = save_ready === true && permissions?.includes('edit_product');
  if (job.mode !== 'create' || !isOfDatabase(job, context) || !isVersioned || !isAllowed) {
    throw new Error('当前商品、数据库或编辑权限尚未核实，原输入仍保留');
  }
}

function chosenValues(job: ProductSaveJob, context: PosProductEditorContext, fields: readonly string[]) {
  const isKnown = fields.every((name) => Object.hasOwn(reviewFields, name));
  // `every` is true for an empty list, so the length is tested by itself. The set is smaller than
  // the list when a name comes twice.
  if (fields.length === 0 || !isKnown || new Set(fields).size < fields.length) {
    throw new Error('请勾选要修改的商品字段');
  }
  // Values come from the job's request and not from the page, whose texts are formatted.
  const phone = requestedProduct(job);
  // A key with an empty value passes, as that clears the field; a missing key would send
  // undefined.
  if (!fields.every((name) => Object.hasOwn(phone, name))) throw new Error('手机没有填这些字段，请重新勾选');
  if (fields.includes('cost_price') && !mayChangeCost(context)) {
    throw new Error('这件商品按美元进货，成本价请在商品编辑里改');
  }
  return Object.fromEntries(fields.map((name) => [name, phone[name]]));
}

/**
 * Adds nothing unless a category is changed. Missing metadata becomes '' and fails the pattern, so
 * a category never goes out without its snapshot.
 */
function categoryBinding(fields: readonly string[], metadata: Partial<PosProductMetadata> | null) {
  if (!fields.includes('category_code') && !fields.includes('subcategory_code')) return {};
  const snapshot = metadata?.category_snapshot ?? '';
  if (!/^[0-9a-f]{64}$/.test(snapshot)) throw new Error('当前分类尚未核实，请重新读取');
  return { expected_category_snapshot: snapshot };
}

/** Throws with a message for the user. */
export function prepareReview(
  job: ProductSaveJob,
  context: PosProductEditorContext,
  fields: readonly string[],
  metadata: Partial<PosProductMetadata> | null,
  requestId: Id,
): ExistingReviewRecord {
  checkEditable(job, context);
  const chosen = chosenValues(job, context, fields);
  // After 'single-' come 20 to 73 letters, digits, underscores or hyphens. The change needs an id
  // of its own, as the creation's id already stands for another request.
  if (!/^single-[\w-]{20,73}$/.test(requestId) || requestId === job.id) throw new Error('编辑请求编号无效');
  const { id, identity, scope, barcode } = job;
  const { gid, updated_at } = context.product;
  const { resource, version } = context.details;
  const product: PosProductEditorSaveRequest['product'] = {
    ...chosen,
    ...categoryBinding(fields, metadata),
    expected_updated_at: updated_at,
  };
  const url = `${editorPaths.product}${encodeURIComponent(barcode)}${productParts.editorSave}`;
  const body = { request_id: requestId, gid, resource, version, product };
  // original_id leads back to the waiting creation, while request_id in the body names the new
  // change.
  return { original_id: id, identity, scope, barcode, gid, request: { url, method: 'POST', body } };
}
