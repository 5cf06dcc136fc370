/*
 * Takes a job out of the store, sends it, and stores how that ended. sendJob leads it through
 * takeJob, execute and finishSent; an error on the way goes to settleFailure, which puts the job
 * back in the queue or stores it as failed or unknown. The steps share one Attempt, whose flags
 * tell the failure path how far the job had come. The move to "sending" must be stored before
 * execute runs, and the one to "confirmed" before finishSent.
 */
import { isRecord } from '../../core/json-record';
import { finishSent } from './confirmed';
import { definite, isBeforeMutation, isRejected, messageOf, replayable, transient } from './failures';
import type { ProductSaveJob, SaveJobState } from './job';
import { type JobKey, keyOf, type QueueMemory } from './memory';
import { preflightRetry, scheduleRetry } from './retries';
import type { SaveOutcome, SaveResult } from './services';
import { isSendable } from './standing';

/** One attempt at one job: from the phone's store to the database, and back with what came of it. */

interface Attempt {
  key: JobKey;
  /** What came of the attempt before this one wasn't known. */
  wasUnknown: boolean;
  /** Something may have reached the database. */
  isStarted: boolean;
  isConfirmed: boolean;
}

const texts = {
  routeChanged: '账号、数据库或连接已变化，恢复原来的连接后会继续发送',
  sentAgain: '上次没有等到结果，正在重新发送',
  unconfirmed: '电脑没有确认这件商品，请稍后重试',
  waitsForConnection: '等待连接恢复，修改已保存在手机',
};

/** Null when there was nothing to send after all. Never fails. */
export async function sendJob(queue: QueueMemory, row: ProductSaveJob): Promise<SaveOutcome | null> {
  // wasUnknown is read from the row now, because takeJob moves an unknown job on to "queued" and
  // "sending".
  const attempt: Attempt = {
    key: keyOf(row),
    wasUnknown: row.state === 'unknown',
    isStarted: false,
    isConfirmed: false,
  };
  try {
    const job = await takeJob(queue, row);
    if (!job) return null;
    const result = await execute(queue, job, attempt);
    const confirmed = await queue.move(job, ['sending'], 'confirmed');
    attempt.isConfirmed = true;
    // The await keeps a rejection of finishSent inside this try: the save then still counts as ok,
    // only without a result.
    return await finishSent(queue, confirmed, result);
  } catch (error) {
    return attempt.isConfirmed ? { ok: true } : settleFailure(queue, attempt, error);
  }
}

/** The store has the last word on whether the job still waits. */
async function takeJob(queue: QueueMemory, row: ProductSaveJob): Promise<ProductSaveJob | null> {
  let job = await queue.read(row);
  if (!job) {
    queue.forget(keyOf(row));
    return null;
  }
  if (!isSendable(job) || !queue.isOnRoute(job) || queue.isHeld(job)) {
    queue.keep(job);
    return null;
  }
  if (job.state === 'unknown') {
    if (!replayable(job)) {
      // With auto_retry_at at 0 an unknown job is no longer sendable, so it isn't sent again by
      // itself.
      queue.keep({ ...job, progress: { ...job.progress, auto_retry_at: 0 } });
      return null;
    }
    // Marked before the state changes: a queued job no longer shows by its state that an earlier
    // attempt may have arrived.
    job = await queue.checkpoint(job, { retryingUnknown: true, auto_retry_at: 0 });
    job = await queue.move(job, ['unknown'], 'queued', texts.sentAgain);
  }
  job = await queue.move(job, ['queued'], 'sending');
  queue.notify();
  // A due time left over would make a job that ends as unknown look scheduled, even where
  // scheduleRetry sets nothing.
  if (job.progress.auto_retry_at || job.progress.preflight_retry_at) {
    job = await queue.checkpoint(job, { auto_retry_at: 0, preflight_retry_at: 0 });
  }
  // The connection may have changed during the writes above; this attempt has sent nothing yet, so
  // the job can go back.
  if (queue.isOnRoute(job)) return job;
  await queue.move(job, ['sending'], 'queued', texts.routeChanged);
  return null;
}

async function execute(queue: QueueMemory, job: ProductSaveJob, attempt: Attempt): Promise<SaveResult> {
  const send = queue.hooks.get(attempt.key)?.execute ?? queue.options.execute;
  const chosenRoute = queue.chosenRoutes.get(attempt.key);
  const progress = structuredClone(job.progress);
  attempt.isStarted = true;
  const result = await send(chosenRoute ? { ...job, scope: chosenRoute } : job, {
    progress,
    retry: job.progress.retryingUnknown === true || chosenRoute !== undefined,
    async checkpoint(record) {
      // Stored first, then copied: when the write rejects, the send's own progress doesn't run
      // ahead of the store.
      await queue.checkpoint(job, record);
      Object.assign(progress, record);
    },
  });
  // Compared as text, so 690 matches "690"; a missing reply fails here too, after the send has
  // started.
  if (String(result?.product?.barcode) !== String(job.barcode)) throw new Error(texts.unconfirmed);
  return result;
}

async function settleFailure(queue: QueueMemory, attempt: Attempt, error: unknown): Promise<SaveOutcome> {
  const row = queue.rows.get(attempt.key);
  if (!row) return { ok: false, error, state: 'failed' };
  // Goes back to the queue without calling the failure hook. The third such attempt waits 15
  // seconds, the sixth and later ones 30. If the store refuses this, the job is settled below like
  // other failures.
  if (isBeforeMutation(error) && transient(error)) {
    try {
      await queue.checkpoint(row, preflightRetry(queue.options.now(), row.progress));
      const { state } = await queue.move(row, ['sending'], 'queued', texts.waitsForConnection);
      return { ok: false, error, state };
    } catch (storeError) {
      queue.report(storeError);
    }
  }
  const state = stateAfter(error, attempt, row);
  await keepFailure(queue, row, state, error);
  await tellFailure(queue, attempt.key, error);
  if (state === 'failed') tellRefusal(queue, queue.rows.get(attempt.key) ?? row);
  return { ok: false, error, state };
}

function tellRefusal({ options, hooks }: QueueMemory, job: ProductSaveJob): void {
  options.onLost(job);
  // Whoever waits for it has been told already.
  if (!hooks.get(keyOf(job))?.failure) options.onRefused(job);
}

/** "failed" only where the database certainly hasn't changed the product. */
function stateAfter(error: unknown, attempt: Attempt, { progress }: ProductSaveJob): SaveJobState {
  const mayHaveArrived = !isBeforeMutation(error) && attempt.isStarted;
  // A rejection settles even a job whose earlier attempt was unknown, unless the product is
  // already confirmed.
  if (isRejected(error) && !isBeforeMutation(error) && !progress.base_confirmed) return 'failed';
  const isDoubtful = !definite(error) || progress.retryingUnknown || progress.base_confirmed;
  // An error before the start gives "failed", but "unknown" if the earlier outcome was open, since
  // it says nothing about that one.
  return attempt.wasUnknown || (mayHaveArrived && isDoubtful) ? 'unknown' : 'failed';
}

async function keepFailure(
  queue: QueueMemory,
  row: ProductSaveJob,
  state: SaveJobState,
  error: unknown,
): Promise<void> {
  try {
    // The error may have come before, between or after the moves in takeJob, hence three allowed
    // states.
    const job = await queue.move(row, ['sending', 'queued', 'unknown'], state, messageOf(error));
    // Waits 5, 10, 20, then 30 seconds: takeJob clears the due time but not the count.
    if (state === 'unknown' && transient(error)) await scheduleRetry(queue, job);
  } catch (storeError) {
    queue.keepUnwritten(row, storeError);
    queue.report(storeError);
  }
}

/** Whoever handed the save over may keep a draft of it on the phone as well, and then says so on the error. */
async function tellFailure(queue: QueueMemory, key: JobKey, error: unknown): Promise<void> {
  try {
    // Awaited before backupSaved is read, because the hook may set it on this same error.
    await queue.hooks.get(key)?.failure?.(error);
    const job = queue.rows.get(key);
    if (job && isRecord(error) && error.backupSaved === true) {
      await queue.checkpoint(job, { legacy_mirror_expected: true });
    }
  } catch (hookError) {
    queue.report(hookError);
  }
}
