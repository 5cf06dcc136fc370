import { on } from 'node:events';
import { startThread } from '../reading/start-thread';
import { type CopyOrder, type CopyProgress, DamagedStore } from './copy-store';
import type { CopyMessage } from './copy-thread';

/** Tells how far it is. Who stops listening ends it, and then nothing has changed. */
export async function* copyInThread(order: CopyOrder): AsyncGenerator<CopyProgress, void> {
  const thread = startThread(new URL('./copy-thread.ts', import.meta.url), order);
  try {
    for await (const [message] of on(thread, 'message') as AsyncIterable<[CopyMessage]>) {
      if (message === 'done') return;
      if (message === 'damaged') throw new DamagedStore();
      yield message;
    }
  } finally {
    await thread.terminate();
  }
}
