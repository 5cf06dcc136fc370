import type { SaveQueueContext } from '../services';
import { messageOf } from './failures';
import type { ProductSaveJob, SaveJobState, SaveProgress } from './job';
import { isOnRoute } from './routes';
import type { ProductSaveQueueOptions, SaveOutcome, SubmitHooks } from './services';
import { isUnsent } from './standing';

export type JobKey = string;
type Named = Pick<ProductSaveJob, 'identity' | 'id'>;

export const keyOf = ({ identity, id }: Named): JobKey => JSON.stringify([identity, id]);

/** The save stays where it is: on the phone. */
const notSentText = '现在没能发送，修改仍保存在手机上';

interface Timer {
  at: number;
  handle?: unknown;
}

/**
 * What one page knows of the jobs. The phone's store has the last word on them: this is lost with the page at any moment.
 * Rows are replaced, never changed.
 */
export class QueueMemory {
  readonly options: Required<ProductSaveQueueOptions>;
  /** In the order in which the page learnt of them. */
  readonly rows = new Map<JobKey, ProductSaveJob>();
  readonly hooks = new Map<JobKey, SubmitHooks>();
  /** The user waits for these: they go out at once. */
  readonly requested = new Set<JobKey>();
  /** Something else is done with these just now. */
  readonly busy = new Set<JobKey>();
  /** Since the store was last asked for its list: what it says of these is out of date. */
  readonly changed = new Set<JobKey>();
  /** The present way to the database, for saves that were made on another one. */
  readonly chosenRoutes = new Map<JobKey, string>();
  /** What follows their save was done; only the job itself couldn't be cleared away. */
  readonly completed = new Set<JobKey>();
  sending: JobKey | null = null;
  timer: Timer | null = null;
  refreshes: Promise<void> = Promise.resolve();
  readonly #waiters = new Map<JobKey, ((outcome: SaveOutcome) => void)[]>();

  constructor(options: ProductSaveQueueOptions) {
    this.options = {
      onChange: () => {},
      onConfirmed: () => {},
      onRecoveredConfirmed: () => {},
      onReplaced: () => {},
      onLost: () => {},
      onRefused: () => {},
      onError: () => {},
      claim: async () => () => {},
      isInEditor: () => false,
      now: () => Date.now(),
      schedule: (run, ms) => setTimeout(run, ms),
      cancelSchedule: (handle) => clearTimeout(Number(handle)),
      ...options,
    };
  }

  context(): SaveQueueContext | null {
    return this.options.context();
  }

  isTaken(key: JobKey): boolean {
    return this.sending === key || this.busy.has(key);
  }

  isOnRoute(job: ProductSaveJob): boolean {
    return isOnRoute(job, this.context(), this.chosenRoutes.get(keyOf(job)));
  }

  /** The user may be changing it just now: it isn't sent meanwhile. */
  isHeld(job: ProductSaveJob): boolean {
    return isUnsent(job) && this.options.isInEditor(job);
  }

  /** What the user saves next of this product takes its place. */
  isBeingChanged(job: ProductSaveJob): boolean {
    return this.isHeld(job) || (job.state === 'editing' && this.options.isInEditor(job));
  }

  keep(job: ProductSaveJob): ProductSaveJob {
    const key = keyOf(job);
    this.changed.add(key);
    this.rows.set(key, job);
    return job;
  }

  /** The phone can't write down how an attempt ended: the page alone knows that the job needs the user. */
  keepUnwritten(job: ProductSaveJob, storeError: unknown): void {
    const error = `本机状态未确认：${messageOf(storeError)}`;
    this.keep({ ...job, state: 'unknown', error, progress: { ...job.progress, auto_retry_at: 0 } });
  }

  forget(key: JobKey): void {
    this.changed.add(key);
    for (const known of [this.rows, this.hooks, this.chosenRoutes, this.completed]) known.delete(key);
  }

  /** Adds to what is written down of the job's progress. */
  async checkpoint({ identity, id, progress }: ProductSaveJob, more: SaveProgress): Promise<ProductSaveJob> {
    return this.keep(await this.options.store.checkpoint(identity, id, { ...progress, ...more }));
  }

  async move(
    { identity, id }: Named,
    allowed: readonly SaveJobState[],
    state: SaveJobState,
    error = '',
  ): Promise<ProductSaveJob> {
    return this.keep(await this.options.store.transition(identity, id, allowed, state, error));
  }

  read({ identity, id }: Named): Promise<ProductSaveJob | null> {
    return this.options.store.read(identity, id);
  }

  /** Resolves with what comes of the next attempt. */
  nextOutcome(key: JobKey): Promise<SaveOutcome> {
    return new Promise((resolve) => {
      this.#waiters.set(key, [...(this.#waiters.get(key) ?? []), resolve]);
    });
  }

  answer(key: JobKey, outcome: SaveOutcome): void {
    const waiters = this.#waiters.get(key) ?? [];
    this.#waiters.delete(key);
    for (const resolve of waiters) resolve(outcome);
  }

  answerNotSent(key: JobKey): void {
    const state = this.rows.get(key)?.state ?? 'queued';
    this.answer(key, { ok: false, state, error: new Error(notSentText) });
  }

  /** Nothing else touches the job meanwhile. */
  async whileBusy<Result>(key: JobKey, work: () => Promise<Result>): Promise<Result> {
    this.busy.add(key);
    try {
      return await work();
    } finally {
      this.busy.delete(key);
    }
  }

  /** Null, and nothing done, while another page of the app is at work on the job. */
  async whileClaimed<Result>(key: JobKey, work: () => Promise<Result>): Promise<Result | null> {
    const release = await this.options.claim(key);
    if (!release) return null;
    try {
      return await work();
    } finally {
      release();
    }
  }

  presentRows(): ProductSaveJob[] {
    const identity = this.context()?.identity;
    return [...this.rows.values()].filter((job) => job.identity === identity);
  }

  /** Hands out copies: what the screens do with them changes nothing here. */
  notify(): void {
    try {
      this.options.onChange(structuredClone(this.presentRows()));
    } catch (error) {
      this.report(error);
    }
  }

  report(error: unknown): void {
    this.options.onError(error);
  }
}
