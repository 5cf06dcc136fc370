import type { ProductSaveJob } from './job';

/** Where a job stands, and whom it waits for. */

/** The outcome of its last attempt isn't known, and it will be sent again by itself. */
export const waitsForAutomaticRetry = ({ state, progress }: ProductSaveJob): boolean =>
  state === 'unknown' && (progress.auto_retry_at ?? 0) > 0;

export const isSendable = (job: ProductSaveJob): boolean => job.state === 'queued' || waitsForAutomaticRetry(job);

/** As far as this save goes, the database has nothing: it may still be changed, or given up, without asking there. */
export function isUnsent({ state, progress }: ProductSaveJob): boolean {
  const { retryingUnknown, base_confirmed, existing_product_review, existing_review } = progress;
  return state === 'queued' && !retryingUnknown && !base_confirmed && !existing_product_review && !existing_review;
}

/** The barcode of a new product is taken: the user must look at the existing one first. */
export const awaitsReview = ({ progress }: ProductSaveJob): boolean =>
  progress.existing_product_review === true && !progress.existing_review;

/** The product is stored, but this step after it fails for good: only the user can end the job, by giving the step up. */
export function failingStep(job: ProductSaveJob): 'netContent' | 'image' | null {
  const { state, progress, followups } = job;
  if (state !== 'unknown' || !progress.base_confirmed || waitsForAutomaticRetry(job)) return null;
  if (followups.netContent && !progress.net_done) return 'netContent';
  return followups.image && !progress.image_done ? 'image' : null;
}
