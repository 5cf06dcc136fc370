import { once } from 'node:events';
import type { ResourceLimits, Worker } from 'node:worker_threads';
import type { Id } from '../../contract/values';
import { FairTurns } from './fair-turns';
import { startThread } from './start-thread';

/** It took all the time or memory that one may take. */
export class TooMuch extends Error {}

/** What they have opened takes memory, and few shops need it all day. */
const idleMs = 5 * 60_000;

interface ThreadLimits {
  threads: number;
  /** How many of them one person may keep busy. */
  ofOne: number;
  memory: ResourceLimits;
}

/**
 * Threads that answer one order after the other, for what would begin too slowly with a thread of its own each time. They start
 * when they are needed, and keep neither the server nor a test from ending.
 */
export class KeptThreads<Order, Answer> {
  private readonly turns: FairTurns;
  private readonly idle = new Map<Worker, NodeJS.Timeout>();

  constructor(
    private readonly module: URL,
    private readonly limits: ThreadLimits,
  ) {
    this.turns = new FairTurns({ all: limits.threads, ofOne: limits.ofOne });
  }

  ask(asker: Id, order: Order, longestMs: number): Promise<Answer> {
    return this.turns.take(asker, () => this.answer(order, longestMs));
  }

  countOf(asker: Id): number {
    return this.turns.countOf(asker);
  }

  /** Whether somebody who asks now gets his answer at once. It will stay so for a while. */
  keepsOneReady(): boolean {
    const [ready] = this.idle.keys();
    if (ready) this.rest(ready);
    return ready !== undefined;
  }

  private async answer(order: Order, longestMs: number): Promise<Answer> {
    const thread = this.idle.keys().next().value ?? this.newThread();
    this.wake(thread);
    thread.ref();
    const end = new AbortController();
    const limit = setTimeout(() => end.abort(), longestMs);
    try {
      const answered = once(thread, 'message', { signal: end.signal });
      thread.postMessage(order);
      const [answer] = (await answered) as [Answer];
      this.rest(thread);
      return answer;
    } catch (error) {
      void thread.terminate();
      throw end.signal.aborted || isOutOfMemory(error) ? new TooMuch() : error;
    } finally {
      clearTimeout(limit);
    }
  }

  private newThread(): Worker {
    const thread = startThread(this.module, undefined, this.limits.memory);
    thread.on('error', () => this.wake(thread));
    return thread;
  }

  private rest(thread: Worker): void {
    this.wake(thread);
    thread.unref();
    const end = setTimeout(() => {
      this.idle.delete(thread);
      void thread.terminate();
    }, idleMs);
    this.idle.set(thread, end.unref());
  }

  private wake(thread: Worker): void {
    clearTimeout(this.idle.get(thread));
    this.idle.delete(thread);
  }
}

const isOutOfMemory = (error: unknown): boolean =>
  error instanceof Error && 'code' in error && error.code === 'ERR_WORKER_OUT_OF_MEMORY';
