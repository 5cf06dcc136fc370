import type { ProductSaveQueueRuntime } from '../queue/services';
import { saveBase } from './base-save';
import { saveNetContent, savePhoto } from './follow-ups';
import { changeExisting } from './reviewed-create';
import { beginSend, withMarks } from './send';

const reviewFirst = '条码已存在，请先核对已有商品';

/**
 * Sends a job step by step. Each step is written down before the next one begins: a later attempt goes on after the last
 * one that was done. What may be tried again, and when, is the queue's affair.
 */
export const createExecutor: ProductSaveQueueRuntime['createExecutor'] = (options) => async (job, controls) => {
  const send = beginSend(options, job, controls);
  const { existing_review: review, existing_product_review: isTaken } = send.progress;
  if (review) return changeExisting(send, review);
  if (isTaken) throw withMarks(new Error(reviewFirst), { retryable: false });
  const base = await saveBase(send);
  await saveNetContent(send, base);
  await savePhoto(send, base);
  return base;
};
