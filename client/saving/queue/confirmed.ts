import { messageOf } from './failures';
import type { ProductSaveJob } from './job';
import { keyOf, type QueueMemory } from './memory';
import type { SaveOutcome, SaveResult } from './services';

/**
 * The database has the save. What still follows on this phone, its draft, the lists and a label, mustn't be lost with the
 * page: the job stays stored until that is done, and whatever fails is done again at the next refresh.
 */

const texts = {
  draftNotSettled: '电脑已保存，手机暂存状态待更新：',
  notCleared: '电脑已保存，手机上的记录还没清除：',
  notFinished: '电脑已保存，手机上还有一步没有完成：',
};

/** The phone notes the label before it forgets the save. */
const owesLabel = ({ followups: { editorAction: action } }: ProductSaveJob): boolean =>
  action?.staged === true || (action?.target === 'bluetooth' && !action.immediate);

/** The label that was asked for is due whenever and wherever the save arrives. */
const followsAnywhere = (job: ProductSaveJob): boolean =>
  owesLabel(job) || (job.followups.editorAction?.target ?? 'none') !== 'none';

function keepUnfinished(queue: QueueMemory, job: ProductSaveJob, text: string, error: unknown): void {
  queue.keep({ ...job, cleanupPending: true, error: text + messageOf(error) });
  queue.report(error);
}

export async function finishSent(queue: QueueMemory, job: ProductSaveJob, result: SaveResult): Promise<SaveOutcome> {
  const isDraftSettled = await settleDraft(queue, job);
  try {
    await followSave(queue, job, result);
    queue.completed.add(keyOf(job));
  } catch (error) {
    if (owesLabel(job)) {
      keepUnfinished(queue, job, texts.notFinished, error);
      return { ok: true, result };
    }
    queue.report(error);
  }
  if (isDraftSettled) await clear(queue, job);
  queue.hooks.delete(keyOf(job));
  return { ok: true, result };
}

async function settleDraft(queue: QueueMemory, job: ProductSaveJob): Promise<boolean> {
  try {
    await queue.options.onRecoveredConfirmed(job);
    return true;
  } catch (error) {
    keepUnfinished(queue, job, texts.draftNotSettled, error);
    return false;
  }
}

async function followSave(queue: QueueMemory, job: ProductSaveJob, result: SaveResult): Promise<void> {
  if (!queue.isOnRoute(job) && !followsAnywhere(job)) return;
  const success = queue.hooks.get(keyOf(job))?.success;
  if (success && !result.existing_review) await success(result);
  else await queue.options.onConfirmed(job, result);
}

async function clear(queue: QueueMemory, job: ProductSaveJob): Promise<void> {
  try {
    await queue.options.store.remove(job.identity, job.id);
    queue.forget(keyOf(job));
  } catch (error) {
    keepUnfinished(queue, job, texts.notCleared, error);
  }
}

/** For a job that the page, or the one before it, left confirmed. */
export async function finishStored(queue: QueueMemory, listed: ProductSaveJob): Promise<void> {
  const key = keyOf(listed);
  try {
    const job = await queue.read(listed);
    // Another page has done it.
    if (!job) return queue.forget(key);
    await queue.options.onRecoveredConfirmed(job);
    if (!queue.completed.has(key)) await followStored(queue, job);
    queue.completed.add(key);
    await queue.options.store.remove(job.identity, job.id);
    queue.forget(key);
  } catch (error) {
    keepUnfinished(queue, listed, texts.notFinished, error);
  }
}

async function followStored({ options }: QueueMemory, job: ProductSaveJob): Promise<void> {
  const { existing_review_done: reviewed, base_result: saved } = job.progress;
  if (reviewed) await options.onConfirmed(job, { ...reviewed, existing_review: true });
  else if (followsAnywhere(job)) await options.onConfirmed(job, saved);
}
