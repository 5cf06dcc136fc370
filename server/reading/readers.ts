import { availableParallelism } from 'node:os';
import type { Worker } from 'node:worker_threads';
import { Refusal } from '../requests/errors';
import type { Answer, Input, QuestionName } from './questions';
import { startThread } from './start-thread';

export interface AskedQuestion {
  /** The store's database. */
  path: string;
  name: QuestionName;
  input: readonly unknown[];
}

/** What a thread says: first that it is there, then its answers, one after the other. */
export type ThreadMessage =
  'ready' | { answer: unknown } | { refusal: Pick<Refusal, 'status' | 'reply'> } | { failure: string };

interface Question extends AskedQuestion {
  resolve(answer: unknown): void;
  reject(error: unknown): void;
}

/** Answered in a few milliseconds, to people who stand and wait. The others always leave a thread free for these. */
const quick: ReadonlySet<QuestionName> = new Set(['productSearch', 'productRows', 'similarProducts']);

const mostThreads = Math.min(4, Math.max(2, availableParallelism() - 1));

/** Threads that read the stores' databases, so that nobody waits for somebody else's question. */
export class Readers {
  private readonly waiting: Question[] = [];
  private readonly idle: Worker[] = [];
  private readonly working = new Map<Worker, Question>();
  private starting: Worker | undefined;

  constructor() {
    this.addThread();
  }

  ask<Name extends QuestionName>(path: string, name: Name, ...input: Input<Name>): Promise<Answer<Name>> {
    return new Promise((resolve, reject) => {
      this.waiting.push({ path, name, input, resolve: (answer) => resolve(answer as Answer<Name>), reject });
      this.handOut();
    });
  }

  async close(): Promise<void> {
    const threads = [...this.idle, ...this.working.keys(), ...(this.starting ? [this.starting] : [])];
    await Promise.all(threads.map((thread) => thread.terminate()));
  }

  private handOut(): void {
    while (this.waiting.length > 0) {
      const place = this.waiting.findIndex((question) => this.mayBegin(question));
      const thread = place < 0 ? undefined : this.idle.pop();
      const [question] = thread ? this.waiting.splice(place, 1) : [];
      if (!thread || !question) {
        this.addThread();
        return;
      }
      this.working.set(thread, question);
      const { path, name, input } = question;
      thread.postMessage({ path, name, input } satisfies AskedQuestion);
    }
  }

  private mayBegin({ name }: Question): boolean {
    const slow = [...this.working.values()].filter((question) => !quick.has(question.name)).length;
    return quick.has(name) || slow + 1 < this.idle.length + this.working.size;
  }

  /** One at a time, and only when those that are there don't suffice: each takes memory, and a moment to start. */
  private addThread(): void {
    if (this.starting || this.idle.length + this.working.size === mostThreads) return;
    const thread = startThread(new URL('./reader-thread.ts', import.meta.url));
    this.starting = thread;
    thread.on('message', (message: ThreadMessage) => {
      const question = this.working.get(thread);
      this.working.delete(thread);
      this.idle.push(thread);
      if (message === 'ready') this.starting = undefined;
      else if ('answer' in message) question?.resolve(message.answer);
      else if ('refusal' in message) question?.reject(new Refusal(message.refusal.status, message.refusal.reply));
      else question?.reject(new Error(message.failure));
      this.handOut();
    });
    // Out of memory, for instance: its question fails, and the next one gets another thread.
    thread.on('error', (error) => {
      if (this.starting === thread) this.starting = undefined;
      this.working.get(thread)?.reject(error);
      this.working.delete(thread);
      this.handOut();
    });
  }
}
