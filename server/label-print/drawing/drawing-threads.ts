import type { Worker } from 'node:worker_threads';
import { startThread } from '../../reading/start-thread';
import { invalidInput } from '../../requests/errors';
import type { DrawingOrder, DrawnLabels } from './draw-labels';
import type { DrawingAnswer } from './drawing-thread';

interface Waiting {
  order: DrawingOrder;
  resolve(drawn: DrawnLabels): void;
  reject(error: unknown): void;
}

/** Two, so that one label needn't wait for somebody else's five hundred. */
const mostThreads = 2;
/** One long text in a large font can take hours, and all others would wait behind it. */
const longestMs = 2 * 60_000;
/** Each holds its fonts in memory, and few shops print all day. */
const idleMs = 5 * 60_000;

/** They begin with the first label, and keep neither the server nor a test from ending. */
export class DrawingThreads {
  private readonly waiting: Waiting[] = [];
  private readonly working = new Map<Worker, Waiting & { limit: NodeJS.Timeout }>();
  private readonly idle = new Map<Worker, NodeJS.Timeout>();

  draw(order: DrawingOrder): Promise<DrawnLabels> {
    return new Promise((resolve, reject) => {
      this.waiting.push({ order, resolve, reject });
      this.handOut();
    });
  }

  /** The order is for practice: whatever is wrong with it, its print will say. */
  keepReady(order: DrawingOrder): void {
    const [ready] = this.idle.keys();
    if (ready) this.rest(ready);
    else if (this.working.size === 0) this.draw(order).catch(() => undefined);
  }

  private handOut(): void {
    while (this.waiting.length > 0) {
      const thread = this.idle.keys().next().value ?? this.newThread();
      const next = thread && this.waiting.shift();
      if (!thread || !next) return;
      clearTimeout(this.idle.get(thread));
      this.idle.delete(thread);
      this.working.set(thread, { ...next, limit: setTimeout(() => this.giveUp(thread), longestMs) });
      thread.ref();
      thread.postMessage(next.order);
    }
  }

  private newThread(): Worker | undefined {
    if (this.working.size === mostThreads) return undefined;
    const thread = startThread(new URL('./drawing-thread.ts', import.meta.url));
    thread.on('message', (answer: DrawingAnswer) => {
      const asked = this.working.get(thread);
      this.rest(thread);
      if ('drawn' in answer) asked?.resolve(answer.drawn);
      else asked?.reject(invalidInput(answer.failure));
      this.handOut();
    });
    // Out of memory, for instance.
    thread.on('error', (error) => this.fail(thread, error));
    return thread;
  }

  private giveUp(thread: Worker): void {
    this.fail(thread, invalidInput('价签太多或太复杂，没有画完。请减少商品，或简化价签模板。'));
    void thread.terminate();
  }

  /** Its labels fail, and the next ones get another thread. */
  private fail(thread: Worker, error: unknown): void {
    this.working.get(thread)?.reject(error);
    this.forget(thread);
    this.handOut();
  }

  private rest(thread: Worker): void {
    this.forget(thread);
    thread.unref();
    const end = setTimeout(() => {
      this.forget(thread);
      void thread.terminate();
    }, idleMs);
    this.idle.set(thread, end.unref());
  }

  private forget(thread: Worker): void {
    clearTimeout(this.idle.get(thread));
    clearTimeout(this.working.get(thread)?.limit);
    this.idle.delete(thread);
    this.working.delete(thread);
  }
}
