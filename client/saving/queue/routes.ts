import type { SaveQueueContext } from '../services';
import { replayable } from './failures';
import type { ProductSaveJob } from './job';
import { awaitsReview, isSendable, isUnsent } from './standing';

/** On which way to the database a job may be sent. */

type Place = Pick<ProductSaveJob, 'identity' | 'scope'>;

/** An edit that was made without the database is bound to no way there. */
export const stagedScopeOf = (identity: string): string => `deferred:${identity}`;

export const isStagedEdit = ({ identity, scope }: Place): boolean => scope === stagedScopeOf(identity);

/** Whether the page works on the job's own way, connected or not. */
export function isOfPlace(job: Place, context: SaveQueueContext | null): boolean {
  return context?.identity === job.identity && (context.scope === job.scope || isStagedEdit(job));
}

/** `chosenRoute` is the way that it takes in place of its own. */
export function isOnRoute(job: Place, context: SaveQueueContext | null, chosenRoute?: string): boolean {
  return context?.online === true && isOfPlace(chosenRoute ? { ...job, scope: chosenRoute } : job, context);
}

function partsOf(text: string): unknown[] {
  try {
    const parts: unknown = JSON.parse(text);
    return Array.isArray(parts) ? parts : [];
  } catch {
    return [];
  }
}

/** A way to a database that knows the account by itself, so that any other such way reaches the same products. */
function registeredRoute(scope: string, identity: string): boolean {
  const [account, resource] = partsOf(identity);
  const [scopeResource, mode, address, scopeAccount] = partsOf(scope);
  return (
    Boolean(account && resource && address) &&
    resource !== 'own' &&
    scopeResource === resource &&
    scopeAccount === account &&
    (mode === 'lan' || mode === 'remote')
  );
}

const areRegistered = (job: Place, { identity, scope }: SaveQueueContext): boolean =>
  identity === job.identity && registeredRoute(job.scope, identity) && registeredRoute(scope, identity);

/** It would go out by itself, but for the way that the phone is on. */
export const waitsForOtherWay = (job: ProductSaveJob, context: SaveQueueContext): boolean =>
  context.online && isSendable(job) && !isOfPlace(job, context) && !mayTakePresentRoute(job, context);

/**
 * A save goes out on another way than its own where the same database answers, and where it can't be applied twice. What
 * the user has compared with the database is bound to the way on which he did.
 */
export function mayTakePresentRoute(job: ProductSaveJob, context: SaveQueueContext): boolean {
  const { existing_review, existing_product_review } = job.progress;
  return !existing_review && !existing_product_review && replayable(job) && areRegistered(job, context);
}

/** Once the database has changed a product for it, a job can only be finished. */
export function mayBeDiscarded(job: ProductSaveJob, context: SaveQueueContext | null): boolean {
  const { mode, state, progress } = job;
  if (!context || progress.base_confirmed || progress.existing_review) return false;
  if (state === 'queued') return (mode === 'create' || isUnsent(job)) && context.identity === job.identity;
  if (state !== 'editing' && state !== 'failed' && state !== 'unknown') return false;
  return isOfPlace(job, context) || (isRefused(job) && areRegistered(job, context));
}

/** The database has said that it changes nothing: so it is on every way there. */
const isRefused = (job: ProductSaveJob): boolean => job.state !== 'unknown' || awaitsReview(job);

/** What was refused may be corrected on any way to the same database. */
export const mayBeCorrected = (job: ProductSaveJob, context: SaveQueueContext | null): boolean =>
  context !== null && (isOfPlace(job, context) || areRegistered(job, context));
