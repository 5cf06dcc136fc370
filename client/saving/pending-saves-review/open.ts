/*
 * Fetches the product under a waiting save's barcode and decides which page the user gets.
 * openReview ends in one of three ways: the full comparison, a read-only comparison with a
 * complaint, or the phone's input alone. With allowDraftFallback a failure leads to one of the
 * lesser pages; without it the failure is thrown to the caller. Every request goes through read,
 * which checks the place on both sides of the wait.
 */
import { editorPaths, type PosProductEditorContext, productParts } from '../../../contract/editor';
import { html } from '../../core/dom';
import type { ApiOptions } from '../../core/requests/options';
import { messageOf } from '../queue/failures';
import type { ExistingReviewRecord, ProductSaveJob } from '../queue/job';
import { isOfPlace } from '../queue/routes';
import type { SaveQueueContext } from '../services';
import { reviewFields } from './compared-fields';
import { showComparison } from './comparison';
import { contentFold, showReviewPage } from './frame';
import { checkEditable, isSameProduct, prepareReview } from './prepare';

/** Shows a waiting save beside the product that the database has under its barcode. */

export interface ReviewOptions {
  api<T = unknown>(path: string, options?: ApiOptions): Promise<T>;
  /**
   * Asked afresh at each check and never kept, since the account or connection may change while a
   * page is open.
   */
  context(): SaveQueueContext | null;
  /** Takes the reviewed change over; rejects with a message for the user. */
  onPrepare?: (review: ExistingReviewRecord) => Promise<unknown>;
  readOnly?: boolean;
  /** What the user wanted to save, line by line. */
  draftLines?: readonly string[];
  onEdit?: (() => Promise<unknown>) | null;
  /** Shows the phone's input alone where the database can't be asked. */
  allowDraftFallback?: boolean;
}

const placeChanged = '账号、数据库或连接已变化，请返回待同步列表再打开';
const unverified = '当前商品或数据库身份尚未核实，原输入仍保留。';
const notConnected = '现在没有连上商品数据库，手机上填的内容还在。';

function checkPlace(job: ProductSaveJob, context: SaveQueueContext | null): SaveQueueContext {
  // Being offline fails here too, so whoever gets past this has a context that is online and
  // belongs to the job.
  if (!context?.online || !isOfPlace(job, context)) throw new Error(placeChanged);
  return context;
}

async function read<T>(job: ProductSaveJob, { api, context }: ReviewOptions, path: string): Promise<T> {
  // The scope is taken from the context just checked, so the request can't go out under one that
  // belongs to another place.
  const { editorScope } = checkPlace(job, context());
  const reply = await api<T>(path, { productSaveScopeKey: editorScope, preserveDatabaseSessionOnForbidden: true });
  // The place may have changed during the wait; a reply that arrives after that is thrown away.
  checkPlace(job, context());
  return reply;
}

function showInputAlone(job: ProductSaveJob, options: ReviewOptions, reason: string): HTMLDialogElement {
  // checkPlace would refuse while offline, which is just when this page is needed. The identity
  // alone must match, so one account's input isn't shown under another.
  if (options.context()?.identity !== job.identity) throw new Error(placeChanged);
  return showReviewPage({
    title: '查看商品',
    subtitle: reason || '当前无法读取电脑资料，手机原输入仍保留。',
    content: html`<div class="save-review-product"><b>${job.name || job.barcode}</b><span>条码 ${job.barcode}</span></div>
      ${contentFold('手机上填的内容', options.draftLines ?? [], true)}`,
    closeText: '返回原待办',
    onEdit: options.onEdit,
  });
}

export async function openReview(job: ProductSaveJob, options: ReviewOptions): Promise<HTMLDialogElement> {
  const { allowDraftFallback = false, draftLines = [], onEdit, onPrepare } = options;
  // The barcode is encoded because a slash or question mark in it would change the path.
  const path = editorPaths.product + encodeURIComponent(job.barcode) + productParts.editorContext;
  let context: PosProductEditorContext;
  try {
    context = await read(job, options, path);
  } catch (error) {
    if (!allowDraftFallback) throw error;
    // Online, the error itself is the reason; offline, a plain sentence about the connection
    // replaces it.
    return showInputAlone(job, options, options.context()?.online ? messageOf(error) : notConnected);
  }
  if (!isSameProduct(job, context)) {
    if (!allowDraftFallback) throw new Error(unverified);
    // Without a proven match the way into the editor is taken away as well.
    return showInputAlone(job, { ...options, onEdit: null }, unverified);
  }
  let complaint = '';
  try {
    // A page opened for reading skips this check, so saves other than creations can be viewed too.
    if (!options.readOnly) checkEditable(job, context);
  } catch (error) {
    if (!allowDraftFallback) throw error;
    complaint = messageOf(error);
  }
  return showComparison({
    job,
    context,
    readOnly: options.readOnly === true || complaint !== '',
    complaint,
    draftLines,
    onEdit,
    onPrepare,
    read: (address) => read(job, options, address),
    // Looks up the context anew at each call, so the comparison notices a change that came after
    // opening.
    checkPlace: () => void checkPlace(job, options.context()),
  });
}

interface ExistingProductReview {
  /** The fields that can be taken over, with their labels. */
  readonly fields: typeof reviewFields;
  readonly prepare: typeof prepareReview;
  readonly open: typeof openReview;
}

declare global {
  interface Window {
    VarnoExistingProductReview?: ExistingProductReview;
  }
}

/**
 * Has to run before other code looks for the review on `window`; until then the property is
 * undefined.
 */
export function publishReview(): void {
  window.VarnoExistingProductReview = { fields: reviewFields, prepare: prepareReview, open: openReview };
}
