import type { ProductSaveJob } from '../queue/job';
import { waitsForOtherWay } from '../queue/routes';
import { waitsForAutomaticRetry } from '../queue/standing';
import type { PendingProductDraft, SaveQueueContext } from '../services';
import { isSentAtOnce } from './job-stages';

/** What the page says of the waiting saves while their list is closed. */

/** Most saves are done before anybody could read of them. */
const quietMs = 5000;

interface SaveCounts {
  processing: number;
  waiting: number;
  retrying: number;
  attention: number;
  /** In so many milliseconds a save has been on its way long enough to be counted; null when none is. */
  nextInMs: number | null;
}

export function countSaves(
  jobs: readonly ProductSaveJob[],
  drafts: readonly PendingProductDraft[],
  context: SaveQueueContext | null,
  /** How long a job has been on its way, in milliseconds. */
  sendingMs: (job: ProductSaveJob) => number,
): SaveCounts {
  const sending = jobs.filter(({ state }) => state === 'sending').map(sendingMs);
  const quiet = sending.filter((ms) => ms <= quietMs);
  const queued = jobs.filter((job) => job.state === 'queued' && !isSentAtOnce(job, context));
  const isElsewhere = (job: ProductSaveJob): boolean => context !== null && waitsForOtherWay(job, context);
  const elsewhere = jobs.filter((job) => job.state === 'unknown' && isElsewhere(job));
  const retrying = jobs.filter((job) => waitsForAutomaticRetry(job) && !isElsewhere(job));
  const settled = jobs.filter(({ state }) => state !== 'sending' && state !== 'queued');
  const pendingDrafts = drafts.filter(({ status }) => status === 'pending');
  return {
    processing: sending.length - quiet.length,
    waiting: queued.length + elsewhere.length + pendingDrafts.length,
    retrying: retrying.length,
    attention: settled.length - retrying.length - elsewhere.length + drafts.length - pendingDrafts.length,
    nextInMs: quiet.length > 0 ? quietMs + 1 - Math.max(...quiet) : null,
  };
}

/** Empty when there is nothing to say. */
export function buttonText({ processing, waiting, retrying, attention }: SaveCounts, isOnline: boolean): string {
  const parts: [string, number][] = [
    ['正在处理', processing],
    ['待同步', waiting],
    [isOnline ? '自动重试中' : '等网络恢复', retrying],
    ['待处理', attention],
  ];
  return parts
    .filter(([, number]) => number > 0)
    .map(([words, number]) => `${words} ${number} 件`)
    .join(' · ');
}
