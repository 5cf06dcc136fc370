/*
 * Applies the user's decision about a taken barcode to the product that already has it.
 * changeExisting checks that the decision belongs to this job and changes only what was typed,
 * sends it to editor-save and records the reply, which a later attempt returns without sending
 * again. A decision that does not fit or is refused is removed from the progress, while one
 * without an answer can be sent again with the same request id.
 */
import { productParts } from '../../../contract/editor';
import type { PosProductEditorSaveReply, PosProductFields } from '../../../contract/saving';
import { errorStatus } from '../../core/requests/error';
import type { ExistingReviewRecord, ProductSaveJob, SaveFields } from '../queue/job';
import type { SaveResult } from '../queue/services';
import { isOfBarcode, type Send, withMarks } from './send';

/** The barcode of a new product was taken: the user has decided what to change of the product that has it. */

const texts = {
  invalid: '核对结果和原来的新建内容对不上，请重新核对',
  otherProduct: '电脑未确认已核对商品的身份，原输入仍保留',
};

/** What the user may take over from the new product. */
const reviewed: ReadonlySet<string> = new Set([
  'name',
  'retail_price',
  'cost_price',
  'specification',
  'unit_code',
  'category_code',
  'subcategory_code',
  'short_name',
  'additional_info',
  'safe_stock',
  'profit_percent',
  'carton_quantity',
  'carton_price',
] satisfies (keyof PosProductFields)[]);

const bodyMembers = ['request_id', 'gid', 'resource', 'version', 'product'];
/**
 * These state what the product looked like and change nothing, so isTakenOver leaves them out.
 */
const guards = ['expected_updated_at', 'expected_category_snapshot'];
/**
 * With one of these statuses the decision is dropped. A 500 or a broken line is not among them, so
 * the decision stays for another attempt.
 */
const refusals: ReadonlySet<number> = new Set([400, 401, 403, 404, 409, 422]);

export async function changeExisting(send: Send, review: ExistingReviewRecord): Promise<SaveResult> {
  const { job, progress } = send;
  const { gid, request } = review;
  // A confirmed base save means that the creation itself went through, so there is no existing
  // product left to change.
  if (progress.base_confirmed || !isReviewOf(job, review) || !isAllowed(send, review)) {
    // Once a reply is recorded the change has been made, so the decision is kept beside it even
    // when the check fails.
    if (!progress.existing_review_done) await send.record({ existing_review: null });
    throw withMarks(new Error(texts.invalid), { retryable: false });
  }
  const reply = progress.existing_review_done ?? (await sendReview(send, request));
  if (!isOfBarcode(reply, job) || Number(reply.product.gid) !== gid) {
    throw withMarks(new Error(texts.otherProduct), { retryable: false });
  }
  // Recorded only after barcode and gid have matched, so a reply about another product is never
  // kept as the result.
  if (!progress.existing_review_done) await send.record({ existing_review_done: reply, auto_retry_at: 0 });
  return { ...reply, existing_review: true };
}

/** Refused, the decision is out of date for good: the user makes a new one. Without an answer it stays as it is. */
async function sendReview(send: Send, request: ExistingReviewRecord['request']): Promise<PosProductEditorSaveReply> {
  try {
    return await send.request(request.url, { method: request.method, json: request.body });
  } catch (error) {
    if (refusals.has(errorStatus(error))) await send.record({ existing_review: null, auto_retry_at: 0 });
    throw error;
  }
}

const isReviewOf = (job: ProductSaveJob, review: ExistingReviewRecord): boolean =>
  job.mode === 'create' &&
  review.original_id === job.id &&
  review.identity === job.identity &&
  review.scope === job.scope &&
  review.barcode === job.barcode;

/**
 * The request comes from the stored progress, so its address, method and members are checked again
 * before sending. The gid must agree inside and outside the body, and the request needs an id
 * other than the job's. Version 0 passes, but an empty resource or a missing expected_updated_at
 * does not.
 */
function isAllowed({ job, path }: Send, { gid, request }: ExistingReviewRecord): boolean {
  const { url, method, body } = request;
  return (
    gid > 0 &&
    body.gid === gid &&
    url === path + productParts.editorSave &&
    method === 'POST' &&
    /^single-[\w-]{20,73}$/.test(body.request_id) &&
    body.request_id !== job.id &&
    Boolean(body.resource && body.product?.expected_updated_at) &&
    Number.isInteger(body.version) &&
    Object.keys(body).every((member) => bodyMembers.includes(member)) &&
    isTakenOver(job.request.body, body.product)
  );
}

/** Nothing but what the user had typed for the new product. */
function isTakenOver(typed: SaveFields, changes: object): boolean {
  // The typed fields stand either under product or directly in the body.
  const own = typed.product ?? typed;
  const changed = Object.entries(changes).filter(([field]) => !guards.includes(field));
  // Values are compared as JSON, so a typed 120 matches 120 but not "120".
  const isTyped = ([field, value]: [string, unknown]): boolean =>
    reviewed.has(field) &&
    Object.hasOwn(own, field) &&
    JSON.stringify(Reflect.get(own, field)) === JSON.stringify(value);
  // A decision that holds only guards has nothing to change and is refused; every on an empty list
  // alone would let it pass.
  return changed.length > 0 && changed.every(isTyped);
}
