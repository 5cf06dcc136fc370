/*
 * Wraps the app's bridge calls as an asynchronous store of jobs. Jobs go out as JSON text, and
 * answers are turned back into records and checked before they are returned. A write that doesn't
 * answer with a job rejects, while a read without one gives null.
 */
import { type AndroidBridge, readBridgeRecord } from '../../core/host/bridges';
import type { ProductSaveJob } from '../queue/job';
import type { SaveJobStore } from '../queue/services';

/** The jobs as the phone app keeps them. Its calls answer at once; a refusal becomes a rejection. */

const isJob = (record: Partial<ProductSaveJob>): record is ProductSaveJob =>
  typeof record.id === 'string' && typeof record.state === 'string';

/**
 * What the caller gets is the job as the app answered it, not the one that was sent.
 */
function jobIn(answer: unknown): ProductSaveJob {
  const job = readBridgeRecord<ProductSaveJob>(answer);
  if (!isJob(job)) throw new Error('手机没有保留这项保存');
  return job;
}

/** Null where the app keeps no jobs, and in a browser. */
export function openSaveJobStore(app: AndroidBridge | undefined = window.VarnoAndroid): SaveJobStore | null {
  // Saving is the one call that decides whether there is a store; the others are optional at each
  // use.
  if (!app?.saveProductSaveJob) return null;
  return {
    async list(identity) {
      const { jobs } = readBridgeRecord<{ jobs: ProductSaveJob[] }>(app.listProductSaveJobs?.(identity));
      return jobs ?? [];
    },
    async read(identity, id) {
      const job = readBridgeRecord<ProductSaveJob>(app.readProductSaveJob?.(identity, id));
      return isJob(job) ? job : null;
    },
    put: async (job) => jobIn(app.saveProductSaveJob?.(job.identity, JSON.stringify(job))),
    // The allowed states travel as one text: queued and sending become 'queued,sending'.
    transition: async (identity, id, allowed, state, error) =>
      jobIn(app.transitionProductSaveJob?.(identity, id, allowed.join(','), state, error)),
    checkpoint: async (identity, id, progress) =>
      jobIn(app.checkpointProductSaveJob?.(identity, id, JSON.stringify(progress))),
    // Removing and discarding leave no job to answer with, so their record is returned without the
    // job check.
    remove: async (identity, id) => readBridgeRecord(app.removeProductSaveJob?.(identity, id)),
    discard: async (identity, id) => readBridgeRecord(app.discardEditingProductSaveJob?.(identity, id)),
  };
}
