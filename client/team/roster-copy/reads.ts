import type { Id } from '../../../contract/values';
import { withinAnswerLimit } from '../../core/requests/answer-limit';
import { errorStatus } from '../../core/requests/error';
import type { RosterKind } from '../services';

/** Whose copies may be read and written right now. */
export interface TeamBackupContext {
  /** Account, database and rights: copies under another one are never read. */
  readonly key: string;
  /** The name that the same copies had before; empty without one. */
  readonly legacyKey: string;
  readonly resource: Id;
  readonly online: boolean;
}

export type Fetch<Reply> = (signal?: AbortSignal) => Promise<Reply> | Reply;

interface Copies {
  has(kind: RosterKind): boolean;
  /** These two are what a refusal takes away. */
  drop(key: string, kind: RosterKind): void;
  forget(): void;
}

interface Read<Reply> {
  /** Whoever asks the same meanwhile gets this answer. */
  readonly name: string;
  readonly fetch: Fetch<Reply>;
  /** Keeps what is worth keeping of the answer. */
  readonly keep: (reply: Reply, context: TeamBackupContext) => void;
  /** The copy that holds the answer. */
  readonly kind: RosterKind;
  /** A 403 says something about that copy alone, not about all of them. */
  readonly isRefusedAlone?: boolean;
}

const contextMissing = '请先选择门店和账号';
const offline = '当前离线，显示上次人员备份';
const offlineWithoutCopy = '当前离线，这台设备上也没有备份。';
const changed = '账号、门店或人员权限已变化，旧响应未写入备份';
const tooSlow = '门店太久没有答复，请稍后再试。';

/** Somebody waits before the screen for these; on a poor line an answer takes its five seconds, and some need two. */
const quickReads = ['context', 'people', 'cashiers'];
const quickReadMs = 20_000;

/** Asks each thing once at a time, and lets no answer through that belongs to another account, store or right by now. */
export class GuardedReads {
  readonly #running = new Map<string, Promise<unknown>>();
  readonly #generations = new Map<string, number>();
  readonly #context: () => TeamBackupContext | null;
  readonly #limitMs: number;
  readonly #copies: Copies;

  constructor(context: () => TeamBackupContext | null, limitMs: number, copies: Copies) {
    this.#context = context;
    this.#limitMs = limitMs;
    this.#copies = copies;
  }

  present(): TeamBackupContext | null {
    const context = this.#context();
    return context?.key && context.resource ? context : null;
  }

  require(): TeamBackupContext {
    const context = this.present();
    if (!context) throw new Error(contextMissing);
    return context;
  }

  /** What is on its way under this name is refused when it arrives. */
  outdate(key: string): void {
    this.#generations.set(key, this.#generation(key) + 1);
  }

  readonly #generation = (key: string): number => this.#generations.get(key) ?? 0;

  /** Still the same account, store and rights, and nothing was changed there meanwhile. */
  hold({ key }: TeamBackupContext): () => boolean {
    const generation = this.#generation(key);
    return () => this.present()?.key === key && this.#generation(key) === generation;
  }

  async read<Reply>(read: Read<Reply>): Promise<Reply> {
    const context = this.require();
    if (!context.online) throw new Error(this.#copies.has(read.kind) ? offline : offlineWithoutCopy);
    const name = JSON.stringify([context.key, this.#generation(context.key), read.name]);
    // The same name is always the same question.
    const running = this.#running.get(name) as Promise<Reply> | undefined;
    if (running) return running;
    const promise = this.#ask(read, context).finally(() => {
      if (this.#running.get(name) === promise) this.#running.delete(name);
    });
    this.#running.set(name, promise);
    return promise;
  }

  async #ask<Reply>(
    { name, fetch, keep, kind, isRefusedAlone }: Read<Reply>,
    context: TeamBackupContext,
  ): Promise<Reply> {
    const isCurrent = this.hold(context);
    try {
      const limit = quickReads.includes(name) ? Math.min(quickReadMs, this.#limitMs) : this.#limitMs;
      const reply = await withinAnswerLimit(async (signal) => fetch(signal), limit, { tooLate: tooSlow });
      if (!isCurrent()) throw new Error(changed);
      keep(reply, context);
      return reply;
    } catch (error) {
      if (isCurrent()) this.#takeRefusal(errorStatus(error), context, isRefusedAlone ? kind : null);
      throw error;
    }
  }

  #takeRefusal(status: number, { key }: TeamBackupContext, kind: RosterKind | null): void {
    if (status === 403 && kind) this.#copies.drop(key, kind);
    else if (status === 401 || status === 403) this.#copies.forget();
  }
}
