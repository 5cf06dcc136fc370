/*
 * Carries out what the user asks of stored saves: submit, retry, correct, turn into changes of an
 * existing product, give up a remaining step, or discard. Each operation first checks the page's
 * row, then marks the job busy while it reads and writes the phone's store, whose copy may differ
 * from that row. Sending isn't done here: request marks the job and registers a waiter, and pump
 * is started afterwards. A refused operation throws, while a failed attempt comes back as an
 * outcome with ok: false.
 */
import type { Id } from '../../../contract/values';
import type { SaveQueueContext } from '../services';
import type { ExistingReviewRecord, ProductSaveJob, SaveProgress } from './job';
import { type JobKey, keyOf, type QueueMemory } from './memory';
import { pump } from './pump';
import { mayBeDiscarded, mayTakePresentRoute } from './routes';
import type { ProductSaveQueue, SaveOutcome } from './services';
import { awaitsReview, failingStep } from './standing';

/** What the user does with the jobs. Each refusal says what he can do instead. */

const texts = {
  offline: '现在没有连接电脑，恢复连接后再重试',
  busy: '这项保存正在处理，请稍等',
  notRetryable: '这项保存的状态已变化，或已经在重试',
  otherRoute: '请恢复这笔任务原来的数据库连接，手机暂存仍保留',
  routeChanged: '连接已变化，原修改仍保留在手机',
  gone: '这项保存已不在手机上',
  reviewFirst: '条码已存在，请先点“查看”核对已有商品',
  notEditable: '这项保存现在不能修改，请稍后再试',
  editing: '正在修改原输入，改好后请重新保存',
  notReviewable: '这项保存现在不能核对，请稍后再试',
  otherReview: '核对的不是这件商品，请重新点“查看”',
  nothingToGiveUp: '这项保存没有可以放弃的后续步骤',
  notDiscardable: '原保存状态已变化，请重新核对',
  changedWhileDiscarding: '放弃时这项保存又有变化，原保存仍保留',
  alreadyKept: '这项保存已经在手机上，请点“待处理”查看',
};

interface Known {
  key: JobKey;
  row: ProductSaveJob | undefined;
  context: SaveQueueContext | null;
}

/**
 * The key is built from the present identity, so a job of another account or database isn't found
 * even when its id is right.
 */
function known(queue: QueueMemory, id: Id): Known {
  const context = queue.context();
  const key = keyOf({ identity: context?.identity ?? '', id });
  return { key, row: queue.rows.get(key), context };
}

/** The screens show at once what has become of the job, and what it held up goes on. */
async function thenGoOn<Result>(queue: QueueMemory, work: () => Promise<Result>): Promise<Result> {
  try {
    // Without this await the finally block would run while the work was still under way, and pump
    // would start too early.
    return await work();
  } finally {
    queue.notify();
    void pump(queue);
  }
}

async function readStored(queue: QueueMemory, row: ProductSaveJob, gone: string): Promise<ProductSaveJob> {
  // The row may be out of date, for instance after another page has finished the job, so decisions
  // before a write rest on this copy.
  const stored = await queue.read(row);
  if (!stored) throw new Error(gone);
  return stored;
}

function retryableRow(queue: QueueMemory, id: Id): ProductSaveJob {
  const { key, row, context } = known(queue, id);
  if (!context?.online) throw new Error(texts.offline);
  if (queue.isTaken(key)) throw new Error(texts.busy);
  const waits = row?.state === 'queued' || row?.state === 'failed' || row?.state === 'unknown';
  // A job that is missing, 'sending', 'editing' or 'confirmed' is refused, and so is one whose
  // next attempt was already asked for.
  if (!row || !waits || queue.requested.has(key)) throw new Error(texts.notRetryable);
  if (queue.isOnRoute(row)) return row;
  if (!mayTakePresentRoute(row, context)) throw new Error(texts.otherRoute);
  // From here on isOnRoute accepts the job on the present connection. The choice lives only in
  // this page and goes when the job is forgotten.
  queue.chosenRoutes.set(key, context.scope);
  return row;
}

/** A promise within a record: whoever waits for the record doesn't wait for the attempt. */
interface Requested {
  outcome: Promise<SaveOutcome>;
}

/**
 * Marking and waiting happen in one synchronous step, before thenGoOn calls pump, so the attempt
 * can't answer before somebody listens.
 */
function request(queue: QueueMemory, key: JobKey): Requested {
  queue.requested.add(key);
  return { outcome: queue.nextOutcome(key) };
}

export async function retry(queue: QueueMemory, id: Id): Promise<SaveOutcome> {
  const row = retryableRow(queue, id);
  const key = keyOf(row);
  const { outcome } = await thenGoOn(queue, async () => {
    // A queued job needs no write: it only has to be marked as requested.
    if (row.state === 'queued') return request(queue, key);
    return queue.whileBusy(key, async () => {
      await queueAgain(queue, row);
      // The connection may have changed during the writes. The job then stays queued, and the user
      // hears at once that it wasn't sent.
      if (queue.isOnRoute(row)) return request(queue, key);
      const notSent: SaveOutcome = { ok: false, state: 'queued', error: new Error(texts.routeChanged) };
      return { outcome: Promise.resolve(notSent) };
    });
  });
  return outcome;
}

async function queueAgain(queue: QueueMemory, row: ProductSaveJob): Promise<void> {
  const stored = await readStored(queue, row, texts.gone);
  if (awaitsReview(stored)) throw new Error(texts.reviewFirst);
  // Where the phone couldn't write down how the last attempt ended, it still says that one is under way.
  const isFailed = stored.state === 'failed';
  // A failed job gets no mark of its own, but checkpoint merges into the stored progress, so a
  // retryingUnknown from an earlier attempt stays true.
  const progress: SaveProgress = isFailed ? {} : { retryingUnknown: true };
  const job = await queue.checkpoint(stored, { legacy_mirror_possible: true, ...progress });
  await queue.move(job, ['failed', 'unknown', 'sending', 'queued'], 'queued');
}

export async function beginEdit(queue: QueueMemory, id: Id): Promise<ProductSaveJob> {
  const { key, row } = known(queue, id);
  if (queue.isTaken(key)) throw new Error(texts.busy);
  if (row?.state !== 'failed' && row?.state !== 'editing') throw new Error(texts.notEditable);
  // A failed job is moved to 'editing'. One that is already there is only read again, so opening
  // it twice writes nothing.
  const job = await queue.whileBusy(key, () =>
    row.state === 'failed' ? queue.move(row, ['failed'], 'editing', texts.editing) : readStored(queue, row, texts.gone),
  );
  queue.notify();
  return job;
}

function isReviewable(queue: QueueMemory, job: ProductSaveJob | undefined): job is ProductSaveJob {
  return job !== undefined && queue.isOnRoute(job) && (job.state === 'failed' || job.state === 'unknown');
}

function isReviewOf(job: ProductSaveJob, review: ExistingReviewRecord): boolean {
  const { base_confirmed, existing_review } = job.progress;
  // A job takes one such record only: once existing_review is set, another can't replace it.
  const isOpen = job.mode === 'create' && !base_confirmed && !existing_review;
  const isSame =
    review.original_id === job.id &&
    review.identity === job.identity &&
    review.scope === job.scope &&
    review.barcode === job.barcode;
  return isOpen && isSame;
}

export async function prepareExistingReview(
  queue: QueueMemory,
  id: Id,
  review: ExistingReviewRecord,
): Promise<SaveOutcome> {
  const { key, row } = known(queue, id);
  if (queue.isTaken(key) || !isReviewable(queue, row)) throw new Error(texts.notReviewable);
  await queue.whileBusy(key, async () => {
    const stored = await readStored(queue, row, texts.gone);
    // The same test is repeated on the stored copy, since the job may have moved on since the page
    // last saw it.
    if (!isReviewable(queue, stored) || !isReviewOf(stored, review)) throw new Error(texts.otherReview);
    // The record has to be stored before retry, because queueAgain reads the job afresh. The clone
    // keeps later changes of the caller's object out of it.
    await queue.checkpoint(stored, {
      existing_product_review: true,
      existing_review: structuredClone(review),
      auto_retry_at: 0,
    });
  });
  // This has to wait until whileBusy has ended, since retryableRow refuses a busy job. If retry
  // refuses for another reason, such as a lost connection, the record stays stored.
  return retry(queue, id);
}

export async function giveUpRest(queue: QueueMemory, id: Id): Promise<SaveOutcome> {
  // Checking first that a retry is possible keeps a step from being given up while the job
  // couldn't go on anyway.
  const row = retryableRow(queue, id);
  await queue.whileBusy(keyOf(row), async () => {
    const stored = await readStored(queue, row, texts.gone);
    const step = failingStep(stored);
    if (!step) throw new Error(texts.nothingToGiveUp);
    // The step is marked done without being sent, so the next attempt passes over it: 'image' sets
    // image_done, any other step net_done.
    await queue.checkpoint(stored, step === 'image' ? { image_done: true } : { net_done: true });
  });
  return retry(queue, id);
}

export async function discardEditing(
  queue: QueueMemory,
  id: Id,
  beforeDiscard?: (job: ProductSaveJob) => unknown,
): Promise<void> {
  const { key, row } = known(queue, id);
  // A queued job that the user asked to send may go out at any moment, so it can't be discarded.
  const isRequested = row?.state === 'queued' && queue.requested.has(key);
  if (!row || queue.isTaken(key) || isRequested || !mayBeDiscarded(row, queue.context())) {
    throw new Error(texts.notDiscardable);
  }
  const readDiscardable = async (otherwise: string): Promise<ProductSaveJob> => {
    const stored = await readStored(queue, row, otherwise);
    if (!mayBeDiscarded(stored, queue.context())) throw new Error(otherwise);
    return stored;
  };
  await thenGoOn(queue, () =>
    queue.whileBusy(key, async () => {
      await beforeDiscard?.(await readDiscardable(texts.notDiscardable));
      // beforeDiscard may take a while, so the job is read and judged once more right before it is
      // removed.
      await readDiscardable(texts.changedWhileDiscarding);
      await queue.options.store.discard(row.identity, row.id);
      // The row goes only after the store has let go of the job. If discard fails, the job stays
      // listed.
      queue.forget(key);
      // Of the others nobody knows whether they arrived.
      if (row.state !== 'unknown') queue.options.onLost(row);
    }),
  );
}

/** Hands over a new save. It counts as kept only once the phone has stored it. */
export const submit = (
  queue: QueueMemory,
  ...[job, hooks]: Parameters<ProductSaveQueue['submit']>
): ReturnType<ProductSaveQueue['submit']> => {
  const accepted = thenGoOn(queue, () => keepNew(queue, job, hooks));
  // accepted rejects when the save couldn't be kept; completion turns that into an outcome with
  // ok: false, so whoever waits for it needs no catch.
  const completion = accepted.then(
    ({ outcome }) => outcome,
    (error: unknown): SaveOutcome => ({ ok: false, error }),
  );
  return { id: job.id, accepted, completion };
};

async function keepNew(queue: QueueMemory, ...[job, hooks]: Parameters<ProductSaveQueue['submit']>) {
  const key = keyOf(job);
  // Looks for a save of the same barcode that is open in the editor, so that the new one takes its
  // place instead of being sent after it.
  const shown = queue.presentRows().find((row) => row.barcode === job.barcode && queue.isBeingChanged(row));
  if (queue.isTaken(key)) throw new Error(texts.alreadyKept);
  return queue.whileBusy(key, async () => {
    const stored = await (shown ? replace(queue, shown, job) : put(queue, job));
    // This clears what an earlier job under the same id left behind, hooks included, so the new
    // row and hooks must be set after it.
    queue.forget(key);
    queue.keep(stored);
    if (hooks) queue.hooks.set(key, hooks);
    return request(queue, key);
  });
}

type NewJob = Parameters<ProductSaveQueue['submit']>[0];

async function put(queue: QueueMemory, job: NewJob): Promise<ProductSaveJob> {
  const earlier = queue.rows.get(keyOf(job));
  // The same id comes again when the user saves what he had opened to correct, and left as it was.
  if (earlier && earlier.state !== 'editing') throw new Error(texts.alreadyKept);
  // A new save starts with empty progress, even under an id that was used before: nothing of an
  // earlier attempt is carried over.
  return queue.options.store.put({ ...job, state: 'queued', error: '', progress: {} });
}

/** Wherever the page ends in between, the phone doesn't send both, and lists what it doesn't send. */
async function replace(queue: QueueMemory, shown: ProductSaveJob, job: NewJob): Promise<ProductSaveJob> {
  const { state, error: reason } = shown;
  // The old save is taken out of sending before the new one is stored. With the same id this also
  // lets put accept it, as put refuses a known row that isn't 'editing'.
  await queue.move(shown, [state], 'editing', texts.editing);
  let stored: ProductSaveJob;
  try {
    stored = await put(queue, job);
  } catch (error) {
    // The old save gets back its state and reason, for example 'failed' with its message. If that
    // fails too, it is only reported, and the caller still sees why the new save wasn't stored.
    await queue.move(shown, ['editing'], state, reason).catch((storeError: unknown) => queue.report(storeError));
    throw error;
  }
  // With the same id the new save already took the old one's place, and discarding would remove
  // the new one.
  if (shown.id !== job.id) await dropReplaced(queue, shown);
  return stored;
}

/**
 * The new save is stored by now, so trouble here is reported and doesn't make submit fail. If
 * discard itself fails, the old save stays listed as 'editing'.
 */
async function dropReplaced(queue: QueueMemory, replaced: ProductSaveJob): Promise<void> {
  try {
    await queue.options.store.discard(replaced.identity, replaced.id);
    queue.forget(keyOf(replaced));
    queue.options.onLost(replaced);
    await queue.options.onReplaced(replaced);
  } catch (error) {
    queue.report(error);
  }
}
