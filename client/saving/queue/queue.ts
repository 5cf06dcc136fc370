import { QueueMemory } from './memory';
import { beginEdit, discardEditing, giveUpRest, prepareExistingReview, retry, submit } from './operations';
import { pump } from './pump';
import { refresh } from './refresh';
import type { ProductSaveQueueCore } from './services';

/**
 * Keeps product saves on the phone until the database has them. Each is stored before it is sent, and sent again only
 * where that can't change the product twice.
 */
export const createQueue: ProductSaveQueueCore['createQueue'] = (options) => {
  const queue = new QueueMemory(options);
  return {
    submit: (job, hooks) => submit(queue, job, hooks),
    refresh: () => refresh(queue),
    retry: (id) => retry(queue, id),
    beginEdit: (id) => beginEdit(queue, id),
    prepareExistingReview: (id, review) => prepareExistingReview(queue, id, review),
    discardEditing: (id, beforeDiscard) => discardEditing(queue, id, beforeDiscard),
    giveUpRest: (id) => giveUpRest(queue, id),
    blocked: (_mode, barcode) =>
      queue
        .presentRows()
        .some((job) => job.state !== 'editing' && !queue.isHeld(job) && String(job.barcode) === String(barcode)),
    rows: () => structuredClone(queue.presentRows()),
    pump: () => pump(queue),
  };
};
