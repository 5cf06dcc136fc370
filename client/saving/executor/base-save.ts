import { type PosProduct, productParts } from '../../../contract/editor';
import { type BarcodeResolution, inquiryPaths } from '../../../contract/inquiry';
import { purchasePaths } from '../../../contract/purchase';
import { barcodeTaken, type PosProductSaveReply, savingCodes } from '../../../contract/saving';
import type { SupplierListReply, SupplierUpsert } from '../../../contract/suppliers';
import { isTimeOut } from '../../core/connection-errors';
import { isRecord } from '../../core/json-record';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { errorStatus, isRefusedAs } from '../../core/requests/error';
import { rejected } from '../queue/failures';
import type { SaveFields, SaveRequest } from '../queue/job';
import { isOfBarcode, type Send, withMarks } from './send';

/** The product itself: created, or changed. */

const preparationLimitMs = 20_000;

const texts = {
  unclearBarcode: '还不能确认这个条码属于哪件商品，请稍后重试',
  otherProduct: '原条码已属于另一件商品，请保留原保存并核对',
  noPreparation: '手机暂存核对组件尚未载入',
  preparationTimedOut: '核对商品时读取超时，连接恢复后会继续',
  otherSupplierList: '供应商目录已变化，请打开商品重新选择供应商',
  otherReply: '电脑未确认原商品身份',
  noReply: '电脑没有留下这件商品的结果，请核对后重试',
};

/** Answers what the database said when it stored the product, now or at an earlier attempt. */
export async function saveBase(send: Send): Promise<PosProductSaveReply> {
  if (!send.progress.base_confirmed) {
    if (send.retry) await checkOwner(send);
    const reply = await sendBase(send);
    await send.record({ base_confirmed: true, base_result: reply });
  }
  const base = send.progress.base_result;
  if (!base?.product) throw new Error(texts.noReply);
  return base;
}

/** Since the first attempt the barcode may have gone to another product. */
async function checkOwner({ job, path, request }: Send): Promise<void> {
  const current = job.mode === 'create' ? await ownerOf(job.barcode, request) : await request<PosProduct>(path);
  const body: SaveFields = job.request.body;
  const expected = body.gid ?? job.base?.gid;
  if (current && expected !== undefined && String(current.gid) !== String(expected)) {
    throw new Error(texts.otherProduct);
  }
}

async function ownerOf(barcode: string, request: Send['request']): Promise<PosProduct | null> {
  const reply = await request<BarcodeResolution | null>(inquiryPaths.barcodeResolution + encodeURIComponent(barcode));
  const isClear =
    reply?.found === true ? Boolean(reply.product?.barcode) : reply?.found === false && reply.product === null;
  if (!reply || !isClear) throw new Error(texts.unclearBarcode);
  return reply.product;
}

async function sendBase(send: Send): Promise<PosProductSaveReply> {
  const { job, progress } = send;
  const wasPrepared = progress.prepared_request !== undefined;
  const request = progress.prepared_request ?? (job.followups.deferredEdit ? await prepare(send) : job.request);
  await checkSupplierLinks(send, request);
  let reply: PosProductSaveReply;
  try {
    reply = await send.request(request.url, { method: request.method, json: request.body });
  } catch (error) {
    if (isNothingWritten(request, error)) {
      // What was compared with the product before it changed has to be compared again.
      if (job.followups.deferredEdit) await send.record({ prepared_request: undefined });
      if (wasPrepared) return sendBase(send);
      throw withMarks(error, { saveState: rejected });
    }
    if (job.mode !== 'create' || !isRefusedAs(error, barcodeTaken)) throw error;
    await send.record({ existing_product_review: true, auto_retry_at: 0 });
    throw withMarks(error, { retryable: false });
  }
  if (!isOfBarcode(reply, job)) throw new Error(texts.otherReply);
  return reply;
}

/** The product has changed since it was seen, and only that: what the editor saves together is told apart by its own code. */
function isNothingWritten({ url }: SaveRequest, error: unknown): boolean {
  if (errorStatus(error) !== 409 || !isRecord(error)) return false;
  const isWhole = url.includes(productParts.editorSave);
  return error.code === savingCodes.baseFailed || (!isWhole && error.code === savingCodes.versionConflict);
}

/** Whatever fails here, nothing has reached the database yet. */
async function beforeMutation<Result>(work: () => Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    throw withMarks(error, { beforeMutation: true });
  }
}

/** Turns a staged edit into a request, once: later attempts send the same. */
function prepare(send: Send): Promise<SaveRequest> {
  return beforeMutation(async () => {
    const { job, prepareDeferred, request } = send;
    if (!prepareDeferred) throw withMarks(new Error(texts.noPreparation), { status: 422, saveState: rejected });
    const prepared = await withinAnswerLimit(
      (signal) => prepareDeferred(job, (path, options) => request(path, { ...options, signal, transientRetry: false })),
      preparationLimitMs,
    ).catch((error: unknown) => {
      throw isTimeOut(error) ? withMarks(new Error(texts.preparationTimedOut), { retryable: true }) : error;
    });
    await send.record({ prepared_request: prepared });
    return prepared;
  });
}

function catalogLinksOf(body: SaveFields): SupplierUpsert[] {
  const changes = [body.supplier_changes, body.product?.supplier_changes];
  return changes.flatMap((change) => change?.upsert ?? []).filter((link) => link.catalog_choice_expected);
}

/** A link chosen from a supplier's own catalogue is good only where the database still has that catalogue. */
async function checkSupplierLinks({ request }: Send, { body }: SaveRequest): Promise<void> {
  const links = catalogLinksOf(body);
  if (links.length === 0) return;
  await beforeMutation(async () => {
    const { catalog_version, resource } = await request<SupplierListReply>(
      `${purchasePaths.suppliers}?limit=1&offset=0`,
    );
    if (catalog_version >= 2 && links.every((link) => link.resource === resource)) return;
    throw withMarks(new Error(texts.otherSupplierList), { status: 409, saveState: rejected });
  });
}
