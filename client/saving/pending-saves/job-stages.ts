import type { ProductSaveJob } from '../queue/job';
import { isOfPlace, mayTakePresentRoute, waitsForOtherWay } from '../queue/routes';
import { awaitsReview, failingStep, isUnsent, waitsForAutomaticRetry } from '../queue/standing';
import type { PendingProductDraft, SaveQueueContext } from '../services';

/** How far a waiting save has come, and what can be done with it. */

export type StageTone = 'done' | 'sending' | 'queued' | 'waiting' | 'attention';

export interface Stage {
  words: string;
  tone: StageTone;
}

/** Nobody needs to hear of a save that is just on its way. */
export function isSentAtOnce(job: ProductSaveJob, context: SaveQueueContext | null): boolean {
  return context?.online === true && isOfPlace(job, context) && !job.error && !job.progress.preflight_retry_at;
}

const queued: Stage = { words: '待同步', tone: 'queued' };

function progressOf(job: ProductSaveJob): Stage {
  if (job.state === 'confirmed') return { words: '已保存', tone: 'done' };
  if (job.state === 'failed') return { words: '失败', tone: 'attention' };
  if (waitsForAutomaticRetry(job)) return { words: '等待自动重试', tone: 'waiting' };
  if (job.state === 'unknown' || awaitsReview(job)) return { words: '结果待确认', tone: 'attention' };
  if (job.state === 'editing') return { words: '待处理', tone: 'attention' };
  return job.state === 'sending' ? { words: '同步中', tone: 'sending' } : queued;
}

export function stageOf(job: ProductSaveJob, context: SaveQueueContext | null): Stage {
  // Nothing is tried again before the phone is back on the way that this one needs.
  const { words, tone } = context && waitsForOtherWay(job, context) ? queued : progressOf(job);
  return { words: `${job.mode === 'create' ? '新建' : '修改'}${words}`, tone };
}

const draftStages: Partial<Record<PendingProductDraft['status'], Stage>> = {
  pending: { words: '修改待同步', tone: 'queued' },
  conflict: { words: '修改冲突', tone: 'attention' },
  unknown: { words: '修改结果待确认', tone: 'attention' },
};

/** Null for a draft that nobody has to think of any more. */
export const stageOfDraft = ({ status }: PendingProductDraft): Stage | null => draftStages[status] ?? null;

/** Drafts beside the jobs; what the phone keeps of a job's own change isn't listed twice. */
export function draftsBesideJobs(
  { identity, items }: { identity: string | null; items: readonly PendingProductDraft[] },
  jobs: readonly ProductSaveJob[],
  context: SaveQueueContext | null,
): PendingProductDraft[] {
  if (!identity || identity !== context?.identity) return [];
  const isOfJob = ({ request_id, barcode }: PendingProductDraft): boolean =>
    jobs.some((job) => job.identity === identity && job.id === request_id && String(job.barcode) === String(barcode));
  return items.filter((draft) => stageOfDraft(draft) !== null && !isOfJob(draft));
}

/** The database has nothing of it: the user may go on where he left the editor. */
export function isCorrectable(job: ProductSaveJob): boolean {
  const { state, progress } = job;
  const isRefused =
    (state === 'failed' || state === 'editing') && !progress.base_confirmed && !progress.existing_review;
  return isRefused || isUnsent(job);
}

export type JobAction =
  'view' | 'correct' | 'retry' | 'skipNetContent' | 'skipImage' | 'discardChange' | 'discardCreation' | 'finish';

/** In the order of their keys. */
export function actionsOf(job: ProductSaveJob): JobAction[] {
  const { state, mode, progress } = job;
  const isCreation = mode === 'create';
  const isStopped = state === 'failed' || state === 'unknown';
  // From then on the database may have it.
  const isReturnable = !progress.base_confirmed && !progress.existing_review;
  const step = failingStep(job);
  const offered: [JobAction, boolean][] = [
    ['view', true],
    ['correct', isCorrectable(job)],
    ['retry', !awaitsReview(job) && (isStopped || (isCreation && state === 'queued'))],
    ['skipNetContent', step === 'netContent'],
    ['skipImage', step === 'image'],
    ['discardChange', isReturnable && (isStopped || state === 'editing' || (!isCreation && isUnsent(job)))],
    ['discardCreation', isReturnable && isCreation && state === 'queued'],
    ['finish', state === 'confirmed'],
  ];
  return offered.filter(([, isOffered]) => isOffered).map(([action]) => action);
}

/** For the one key that sends everything again. */
export function isRetryable(job: ProductSaveJob, context: SaveQueueContext | null): boolean {
  const isWaiting = job.state === 'queued' || job.state === 'failed' || job.state === 'unknown';
  if (!context || !isWaiting || awaitsReview(job)) return false;
  return isOfPlace(job, context) || mayTakePresentRoute(job, context);
}
