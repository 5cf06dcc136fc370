import { once } from 'node:events';
import { availableParallelism } from 'node:os';
import { MessageChannel, type MessagePort, type Worker } from 'node:worker_threads';
import type { Id } from '../../contract/values';
import { Refusal } from '../requests/errors';
import type { Answer, Input, QuestionName } from './questions';
import { startThread } from './start-thread';

export interface AskedStore {
  /** Its database. */
  path: string;
  /** The asker may not know what the products cost. */
  withoutCosts?: boolean;
}

export interface AskedQuestion extends AskedStore {
  name: QuestionName;
  input: readonly unknown[];
}

export type ThreadOrder = AskedQuestion | { letGoOf: string; done: MessagePort };

/** What a thread says: first that it is there, then its answers, one after the other. */
export type ThreadMessage =
  'ready' | { answer: unknown } | { refusal: Pick<Refusal, 'status' | 'reply'> } | { failure: string };

interface Question extends AskedQuestion {
  asker: Id;
  resolve(answer: unknown): void;
  reject(error: unknown): void;
}

/** Answered in a few milliseconds, to people who stand and wait. The others always leave a thread free for these. */
const quick: ReadonlySet<QuestionName> = new Set([
  'productSearch',
  'productRows',
  'similarProducts',
  'scaleLabelSummary',
  'scaleLabelPage',
]);

/** Asks the first search of a thread, which takes as long as a report. */
const preparation = '';

const mostThreads = Math.min(4, Math.max(2, availableParallelism() - 1));

/** Threads that read the stores' databases, so that nobody waits for somebody else's question. */
export class Readers {
  private readonly waiting: Question[] = [];
  private readonly idle = new Set<Worker>();
  private readonly working = new Map<Worker, Question>();
  private starting: Worker | undefined;
  /** Databases whose files are being exchanged. */
  private readonly shut = new Set<string>();
  /** Where somebody searched last. */
  private searched: AskedStore | undefined;

  constructor() {
    this.addThread();
  }

  /** `asker` is the account, or whatever else has its questions answered in turn with those of others. */
  ask<Name extends QuestionName>(
    { asker, ...store }: AskedStore & { asker: Id },
    name: Name,
    ...input: Input<Name>
  ): Promise<Answer<Name>> {
    return new Promise((resolve, reject) => {
      this.waiting.push({ ...store, asker, name, input, resolve: (answer) => resolve(answer as Answer<Name>), reject });
      this.handOut();
    });
  }

  /** Exchanges the file of a database, which no thread has open meanwhile. Who asks about it waits. */
  async whileShut<Result>(path: string, exchange: () => Result): Promise<Result> {
    this.shut.add(path);
    try {
      await Promise.all(this.threads().map((thread) => letGoOf(thread, path)));
      return exchange();
    } finally {
      this.shut.delete(path);
      this.handOut();
    }
  }

  async close(): Promise<void> {
    await Promise.all(this.threads().map((thread) => thread.terminate()));
  }

  private threads(): Worker[] {
    return [...this.idle, ...this.working.keys(), ...(this.starting ? [this.starting] : [])];
  }

  private handOut(): void {
    while (this.waiting.length > 0) {
      const question = this.next();
      // The one that has just worked: a thread's first search reads all products.
      const thread = [...this.idle].at(-1);
      if (!thread || !question) {
        this.addThread();
        return;
      }
      this.waiting.splice(this.waiting.indexOf(question), 1);
      this.idle.delete(thread);
      this.working.set(thread, question);
      const { path, withoutCosts, name, input } = question;
      if (name === 'productSearch') this.searched = { path, withoutCosts };
      thread.postMessage({ path, withoutCosts, name, input } satisfies AskedQuestion);
    }
  }

  /** A thread's first search reads all products, for seconds in a large shop: nobody at a till should be the one who waits. */
  private prepare(thread: Worker): void {
    if (!this.searched || this.shut.has(this.searched.path)) return;
    const search: Input<'productSearch'> = [{ search: { text: 'a' }, page: { limit: 1, offset: 0 } }];
    const first = { ...this.searched, name: 'productSearch', input: search } satisfies AskedQuestion;
    this.idle.delete(thread);
    this.working.set(thread, { ...first, asker: preparation, resolve: () => {}, reject: () => {} });
    thread.postMessage(first);
  }

  /** The oldest that may begin. Who asks a hundred at once waits for himself: whoever has none at work comes first. */
  private next(): Question | undefined {
    const atWork = [...this.working.values()];
    const slow = atWork.filter(({ name, asker }) => !quick.has(name) || asker === preparation).length;
    const slowMayBegin = slow + 1 < this.idle.size + atWork.length;
    const ready = this.waiting.filter(({ name, path }) => (slowMayBegin || quick.has(name)) && !this.shut.has(path));
    return ready.find(({ asker }) => atWork.every((question) => question.asker !== asker)) ?? ready[0];
  }

  /** One at a time, and only when those that are there don't suffice: each takes memory, and a moment to start. */
  private addThread(): void {
    if (this.starting || this.idle.size + this.working.size === mostThreads) return;
    try {
      this.starting = this.startReader();
    } catch (error) {
      this.giveUpWaiting(error);
    }
  }

  private startReader(): Worker {
    const thread = startThread(new URL('./reader-thread.ts', import.meta.url));
    thread.on('message', (message: ThreadMessage) => {
      const question = this.working.get(thread);
      this.working.delete(thread);
      this.idle.add(thread);
      if (message === 'ready') {
        this.starting = undefined;
        this.prepare(thread);
      } else if ('answer' in message) question?.resolve(message.answer);
      else if ('refusal' in message) question?.reject(new Refusal(message.refusal.status, message.refusal.reply));
      else question?.reject(new Error(message.failure));
      this.handOut();
    });
    // Out of memory, for instance: its question fails, and the next one gets another thread.
    thread.on('error', (error) => {
      this.working.get(thread)?.reject(error);
      this.working.delete(thread);
      this.idle.delete(thread);
      if (this.starting === thread) {
        this.starting = undefined;
        this.giveUpWaiting(error);
      }
      this.handOut();
    });
    return thread;
  }

  /** No thread can start. To try again at once would keep the computer busy for nothing; the next question does it. */
  private giveUpWaiting(error: unknown): void {
    for (const question of this.waiting.splice(0)) question.reject(error);
  }
}

/** After what it is at. A thread that ends meanwhile has let go, too. */
async function letGoOf(thread: Worker, path: string): Promise<void> {
  const { port1, port2 } = new MessageChannel();
  const done = once(port1, 'close');
  thread.postMessage({ letGoOf: path, done: port2 } satisfies ThreadOrder, [port2]);
  await done;
}
