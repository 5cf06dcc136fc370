import { interruptedSend } from '../../core/connection-errors';
import { finishStored } from './confirmed';
import { transient } from './failures';
import type { ProductSaveJob } from './job';
import { keyOf, type QueueMemory } from './memory';
import { pump } from './pump';
import { scheduleRetry } from './retries';
import { isStagedEdit } from './routes';
import { waitsForAutomaticRetry } from './standing';

/** Brings the page's rows in line with what the phone has stored, and takes up what an earlier page left behind. */

const texts = {
  interrupted: `${interruptedSend}，还不知道电脑有没有收到`,
  notSentYet: '尚未提交电脑，继续核对',
};

/** One after another: each works on what the one before has left. */
export function refresh(queue: QueueMemory): Promise<void> {
  const run = queue.refreshes.then(() => refreshOnce(queue));
  queue.refreshes = run.catch((error: unknown) => queue.report(error));
  return run;
}

async function refreshOnce(queue: QueueMemory): Promise<void> {
  const identity = queue.context()?.identity;
  try {
    if (identity) await takeOver(queue, identity);
  } finally {
    queue.notify();
    if (identity) void pump(queue);
  }
}

async function takeOver(queue: QueueMemory, identity: string): Promise<void> {
  queue.changed.clear();
  const isUntouched = (job: ProductSaveJob): boolean => !queue.isTaken(keyOf(job)) && !queue.changed.has(keyOf(job));
  const listed = await queue.options.store.list(identity);
  if (queue.context()?.identity !== identity) return;
  const stored = new Set(listed.map(keyOf));
  for (const [key, row] of queue.rows) {
    if (row.identity === identity && !stored.has(key) && isUntouched(row)) queue.forget(key);
  }
  const errors: unknown[] = [];
  for (const job of listed) {
    if (!isUntouched(job)) continue;
    // One job that the phone refuses to write must not hide the others.
    await queue.whileBusy(keyOf(job), () => reconcile(queue, job)).catch((error: unknown) => errors.push(error));
  }
  if (errors.length > 0) throw errors[0];
}

async function reconcile(queue: QueueMemory, listed: ProductSaveJob): Promise<void> {
  let job = queue.keep(listed);
  if (job.state === 'confirmed') {
    await queue.whileClaimed(keyOf(job), () => finishStored(queue, job));
    return;
  }
  if (job.state === 'sending') {
    const interrupted = await queue.whileClaimed(keyOf(job), () => endSending(queue, job));
    if (!interrupted) return;
    job = interrupted;
  }
  if (job.state !== 'unknown' || waitsForAutomaticRetry(job)) return;
  if (isUnprepared(job)) await queue.move(job, ['unknown'], 'queued', texts.notSentYet);
  else if (transient({ message: job.error })) await retryLater(queue, job);
}

/** Nobody sends it any more: the page that did has ended, or is done with it. */
async function endSending(queue: QueueMemory, listed: ProductSaveJob): Promise<ProductSaveJob | null> {
  const job = await queue.read(listed);
  if (!job) queue.forget(keyOf(listed));
  if (job?.state !== 'sending') return job && queue.keep(job);
  try {
    return await queue.move(job, ['sending'], 'unknown', texts.interrupted);
  } catch (error) {
    queue.keepUnwritten(job, error);
    throw error;
  }
}

/** It was only being compared with the database. */
const isUnprepared = (job: ProductSaveJob): boolean =>
  isStagedEdit(job) && !job.progress.prepared_request && !job.progress.base_confirmed;

async function retryLater(queue: QueueMemory, job: ProductSaveJob): Promise<void> {
  const stored = await queue.read(job);
  if (stored) await scheduleRetry(queue, stored);
}
