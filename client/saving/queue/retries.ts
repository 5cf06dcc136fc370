import { replayable } from './failures';
import type { ProductSaveJob } from './job';
import type { QueueMemory } from './memory';
import { awaitsReview } from './standing';

/** When a job is sent without the user. */

const longestWaitMs = 30_000;
const shortestWaitMs = 5_000;

export function dueTimeOf({ state, progress }: ProductSaveJob, now: number): number {
  const time = (state === 'queued' ? progress.preflight_retry_at : progress.auto_retry_at) ?? 0;
  // Nothing waits that long: the phone's clock was set back.
  return time > now + longestWaitMs ? now : time;
}

/** Nothing reached the database: only the connection is waited for. */
export function preflightRetry(now: number, { preflight_attempts = 0 }: ProductSaveJob['progress']) {
  const attempts = preflight_attempts + 1;
  return {
    preflight_retry_at: now + Math.min(longestWaitMs, shortestWaitMs * attempts),
    preflight_attempts: attempts,
  };
}

/** Sends a job of unknown outcome again after a while, where that can't change the product twice. */
export async function scheduleRetry(queue: QueueMemory, job: ProductSaveJob): Promise<ProductSaveJob> {
  if (awaitsReview(job) || !replayable(job)) return job;
  const attempts = Math.max(0, job.progress.auto_retry_attempts ?? 0) + 1;
  // The database may still be busy with the last attempt: the waits grow quickly.
  const wait = Math.min(longestWaitMs, shortestWaitMs * 2 ** (attempts - 1));
  return queue.checkpoint(job, { auto_retry_at: queue.options.now() + wait, auto_retry_attempts: attempts });
}
