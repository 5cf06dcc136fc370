/*
 * Runs the kept products of one scope through Sending, one at a time, and adds up the results in a
 * summary that is reported along the way. Sending often turns a failure into a kept message, so
 * the hooks are wrapped to hold on to the original error. That error decides whether the run goes
 * on to the next product or stops. The permission to continue is asked between products and also
 * within one, through canWrite.
 */
import { isAccessLost, isConnectionFailure } from '../../core/connection-errors';
import { isRecord } from '../../core/json-record';
import { errorMessage, errorStatus } from '../../core/requests/error';
import type {
  OfflineCreateHooks,
  OfflineCreateItem,
  OfflineCreateSyncOptions,
  OfflineCreateSyncSummary,
  OfflineNewProductDraft,
  OfflineNewProductJournal,
} from '../new-products/services';
import type { KeptProducts } from './kept-products';
import type { Sending } from './sending';
import { canSync } from './standing';

/** Sends everything that waits, one after another, and stops when the line is gone: the next one would fail too. */

const messages = {
  alreadyRunning: '正在同步全部新商品，请稍候',
  stopped: '账号、数据库或连接已变化，同步已停止；没同步的商品仍保留',
  draftChanged: '这件商品在本机已经改动过，请重新打开列表核对',
  failed: '这件商品没有同步成功，仍保留在本机',
};

const lineStatuses: ReadonlySet<number> = new Set([401, 403, 408, 425, 429, 500, 502, 503, 504]);

/** Another product would fail for the same reason. */
function isLineLost(error: unknown): boolean {
  // An error that was wrapped in another, one level deep, still counts as a lost line.
  const cause = isRecord(error) ? error.cause : null;
  return [error, cause].some(
    (failure) => lineStatuses.has(errorStatus(failure)) || isAccessLost(failure) || isConnectionFailure(failure),
  );
}

type Hook = (...details: never[]) => unknown;

/** The hooks of one product, with the last failure among them: the product itself keeps only its message. */
function watched(hooks: OfflineCreateHooks, mayGoOn: () => boolean) {
  // An object, so that the caller sees failures that are set after this function has returned.
  const line: { failure: unknown } = { failure: null };
  const watch =
    (hook: Hook): Hook =>
    async (...details) => {
      try {
        return await hook(...details);
      } catch (error) {
        line.failure = error;
        // Thrown on, since Sending has to handle the failure as if the hook were not wrapped.
        throw error;
      }
    };
  const watchedHooks = Object.fromEntries(Object.entries(hooks).map(([name, hook]) => [name, watch(hook)]));
  const canWrite = (): boolean => mayGoOn() && (hooks.canWrite?.() ?? true);
  // canWrite must come last. The wrapped one is async, and its promise would count as true even
  // when the answer is false.
  return { line, hooks: { ...hooks, ...watchedHooks, canWrite } };
}

/** One run at a time. It never fails because of one product: what went wrong is that product's result. */
export function syncAllOf(kept: KeptProducts, sending: Sending): OfflineNewProductJournal['syncAll'] {
  let isRunning = false;

  return async (hooksOf, options = {}) => {
    const scope = kept.scope();
    if (isRunning) throw new Error(messages.alreadyRunning);
    // Nothing is awaited between the check and this line, so two calls can't both get through.
    isRunning = true;
    try {
      const waiting = (options.items ?? (await kept.list())).filter(
        (item) => item.scope === scope && item.status !== 'synced',
      );
      // Without the await, the finally block would clear the flag while the run was still going.
      return await new Run(kept, sending, scope, hooksOf, options).through(waiting);
    } finally {
      isRunning = false;
    }
  };
}

class Run {
  readonly #summary: OfflineCreateSyncSummary = {
    ...{ total: 0, processed: 0, synced: 0, attention: 0, remaining: 0 },
    ...{ stopped: false, reason: '', results: [] },
  };

  constructor(
    readonly kept: KeptProducts,
    readonly sending: Sending,
    readonly scope: string,
    readonly hooksOf: (draft: OfflineNewProductDraft) => OfflineCreateHooks,
    readonly options: OfflineCreateSyncOptions,
  ) {}

  async through(waiting: OfflineCreateItem[]): Promise<OfflineCreateSyncSummary> {
    const items = waiting.filter(canSync);
    const summary = this.#summary;
    summary.total = items.length;
    summary.remaining = items.length;
    // Products that can't be sent now need the user from the start. With 5 waiting and 3 that can
    // be sent, total and remaining are 3 and attention is 2; after one success and one failure,
    // remaining is 1, synced 1 and attention 3.
    summary.attention = waiting.length - items.length;
    this.#report();
    for (const item of items) {
      if (!this.#mayGoOn()) this.#stop(messages.stopped);
      if (summary.stopped) break;
      const { result, failure } = await this.#send(item);
      await this.#count(result, item);
      // Asked again because the user or the connection may have changed during sending or in
      // onResult. A synced product doesn't stop the run by an error of its hooks.
      if (!this.#mayGoOn()) this.#stop(messages.stopped);
      else if (result.status !== 'synced' && isLineLost(failure)) {
        this.#stop(errorMessage(failure) || result.reason || messages.stopped);
      }
      this.#report();
    }
    this.#report();
    return summary;
  }

  /**
   * A canContinue that throws counts as a no.
   */
  #mayGoOn = (): boolean => {
    try {
      return this.kept.isPresent(this.scope) && (this.options.canContinue?.() ?? true);
    } catch {
      return false;
    }
  };

  #stop(reason: string): void {
    this.#summary.stopped = true;
    this.#summary.reason = reason;
  }

  #report(): void {
    // Each report gets its own copy of the counts, but the results array is shared with the
    // running summary.
    this.options.onProgress?.({ ...this.#summary });
  }

  async #send(item: OfflineCreateItem): Promise<{ result: OfflineNewProductDraft; failure: unknown }> {
    let line: { failure: unknown } = { failure: null };
    try {
      const draft = await this.kept.find(item.barcode);
      // An item may have been edited since the list was made; saving gave it a new request_id
      // then.
      if (draft?.request_id !== item.request_id) throw new Error(messages.draftChanged);
      // One that was synced in the meantime comes back as it is and counts as synced.
      if (!canSync(draft)) return { result: draft, failure: null };
      const watching = watched(this.hooksOf(draft), this.#mayGoOn);
      line = watching.line;
      // Past canSync, a product that isn't pending is confirmed, so it is never created a second
      // time here.
      const send = draft.status === 'pending' ? this.sending.submit : this.sending.resumePostCreate;
      // send can succeed although a hook failed, with just the message kept in the result. The
      // failure is read after the await, when the hooks have run.
      return { result: await send(draft, watching.hooks), failure: line.failure };
    } catch (error) {
      return { result: await this.#failed(item, error), failure: line.failure ?? error };
    }
  }

  /** Where it stands now, with the reason why it got no further. */
  async #failed(item: OfflineCreateItem, error: unknown): Promise<OfflineNewProductDraft> {
    const reason = errorMessage(error) || messages.failed;
    // After a change of user, find would look among the other user's products, so it isn't asked.
    const stored = this.kept.isPresent(this.scope) ? await this.kept.find(item.barcode).catch(() => null) : null;
    if (stored?.request_id === item.request_id) return { ...stored, reason };
    // The record can't be read or is another version, so what became of it is given as unknown.
    // This answer isn't written to the store.
    return { ...item, status: 'unknown', reason } as OfflineNewProductDraft;
  }

  async #count(result: OfflineNewProductDraft, item: OfflineCreateItem): Promise<void> {
    const summary = this.#summary;
    const { barcode, request_id, status, reason = '' } = result;
    summary.processed += 1;
    summary.remaining = summary.total - summary.processed;
    // Whatever isn't synced, a conflict as well as a draft put back to pending, is left for the
    // user.
    if (status === 'synced') summary.synced += 1;
    else summary.attention += 1;
    summary.results.push({ barcode, request_id, status, reason });
    try {
      await this.options.onResult?.(result, item);
    } catch {
      // What the page shows of it changes nothing about the product.
    }
  }
}
