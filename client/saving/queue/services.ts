import type { PosProductSaveReply } from '../../../contract/saving';
import type { Id } from '../../../contract/values';
import type { ApiOptions } from '../../core/requests/options';
import type { SaveQueueContext } from '../services';
import type { ExistingReviewRecord, ProductSaveJob, SaveJobState, SaveProgress, SaveRequest } from './job';

/** What the database answered. */
export interface SaveResult extends PosProductSaveReply {
  /** Its barcode was taken: instead of a new product the existing one was changed, as the user had decided. */
  existing_review?: true;
}

/** How one attempt at a job ended. Without a result the job is done, but what was to follow here failed. */
export interface SaveOutcome {
  ok: boolean;
  result?: SaveResult;
  state?: SaveJobState;
  error?: unknown;
}

/** Where the jobs are kept. Everything rejects when the phone refuses it. */
export interface SaveJobStore {
  list(identity: string): Promise<ProductSaveJob[]>;
  read(identity: string, id: Id): Promise<ProductSaveJob | null>;
  put(job: ProductSaveJob): Promise<ProductSaveJob>;
  /** Fails unless the job is in one of the allowed states. */
  transition(
    identity: string,
    id: Id,
    allowed: readonly SaveJobState[],
    state: SaveJobState,
    error: string,
  ): Promise<ProductSaveJob>;
  checkpoint(identity: string, id: Id, progress: SaveProgress): Promise<ProductSaveJob>;
  remove(identity: string, id: Id): Promise<unknown>;
  discard(identity: string, id: Id): Promise<unknown>;
}

/** What a send goes on from, and what it writes down on its way. */
export interface SendControls {
  progress: SaveProgress;
  checkpoint(progress: SaveProgress): Promise<void>;
  /** The database may have had this save before. */
  retry: boolean;
}

export type SendJob = (job: ProductSaveJob, controls: SendControls) => Promise<SaveResult>;

/** The next job waits for what `success` and `failure` promise. */
export interface SubmitHooks {
  execute?: SendJob;
  success?(result: SaveResult): unknown;
  failure?(error: unknown): unknown;
}

export interface SubmittedSave {
  id: Id;
  /** Settles once the job is stored for sure. */
  accepted: Promise<unknown>;
  completion: Promise<SaveOutcome>;
}

export interface ProductSaveQueueOptions {
  store: SaveJobStore;
  context(): SaveQueueContext | null;
  execute: SendJob;
  onChange?(rows: ProductSaveJob[]): void;
  onConfirmed?(job: ProductSaveJob, result?: SaveResult): unknown;
  onRecoveredConfirmed?(job: ProductSaveJob): unknown;
  /** The user has changed this save in the editor, and the phone keeps the new one in its place. */
  onReplaced?(job: ProductSaveJob): unknown;
  /** The database won't get this save: it was refused, or the user gave it up. */
  onLost?(job: ProductSaveJob): unknown;
  /** The database has refused a save that nobody on this page waits for. */
  onRefused?(job: ProductSaveJob): unknown;
  onError?(error: unknown): void;
  /**
   * Lets one page of the app alone work on a job until it gives it back, or ends. Null while another page does; without
   * it this page counts as the only one.
   */
  claim?(key: string): Promise<(() => void) | null>;
  /** The editor shows this save, and a new one of the same product takes its place. */
  isInEditor?(job: ProductSaveJob): boolean;
  now?(): number;
  schedule?(run: () => void, ms: number): unknown;
  cancelSchedule?(handle: unknown): void;
}

export interface ProductSaveQueue {
  submit(job: Omit<ProductSaveJob, 'state' | 'error' | 'progress'>, hooks?: SubmitHooks): SubmittedSave;
  refresh(): Promise<void>;
  retry(id: Id): Promise<SaveOutcome>;
  beginEdit(id: Id): Promise<ProductSaveJob>;
  prepareExistingReview(id: Id, review: ExistingReviewRecord): Promise<SaveOutcome>;
  discardEditing(id: Id, beforeDiscard?: (job: ProductSaveJob) => unknown): Promise<void>;
  /**
   * The product is stored, and what follows it fails for good: gives up that step alone, its net content or its photo, and
   * goes on with the rest.
   */
  giveUpRest(id: Id): Promise<SaveOutcome>;
  /** The first argument plays no part. */
  blocked(mode: unknown, barcode: string): boolean;
  rows(): ProductSaveJob[];
  pump(): Promise<void>;
}

export interface ProductSaveQueueCore {
  createQueue(options: ProductSaveQueueOptions): ProductSaveQueue;
  /** The save was refused for good. */
  definite(error: unknown): boolean;
  /** The network or a busy server: a later attempt may get through. */
  transient(error: unknown): boolean;
  /** Sending the job again can't change the product twice. */
  replayable(job: Pick<ProductSaveJob, 'id' | 'mode' | 'barcode' | 'request' | 'progress'>): boolean;
}

export type ReadForPreparation = <T = unknown>(path: string, options?: ApiOptions) => Promise<T>;

export interface ProductSaveExecutorOptions {
  api<T = unknown>(path: string, options?: ApiOptions): Promise<T>;
  context(): SaveQueueContext | null;
  /** Turns a staged edit into the request that applies it to the product as the database has it now. */
  prepareDeferred?(job: ProductSaveJob, read: ReadForPreparation): Promise<SaveRequest>;
}

export interface ProductSaveQueueRuntime {
  createExecutor(options: ProductSaveExecutorOptions): SendJob;
}

declare global {
  interface Window {
    VarnoProductSaveQueueCore?: ProductSaveQueueCore;
    VarnoProductSaveQueueRuntime?: ProductSaveQueueRuntime;
  }
}
