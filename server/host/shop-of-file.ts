import { once } from 'node:events';
import type { Id } from '../../contract/values';
import { startThread } from '../reading/start-thread';
import { DamagedStore } from './copy-store';

/** Whose the data in a file from outside are. */
export type FileOwner = { shop: Id | undefined } | 'damaged';

/** Nobody knows what the file holds, so it is opened where it holds up nobody. Fails as `DamagedStore` for one that is no shop. */
export async function shopOfFile(path: string): Promise<Id | undefined> {
  const thread = startThread(new URL('./shop-of-file-thread.ts', import.meta.url), path);
  try {
    const [answer]: FileOwner[] = await once(thread, 'message');
    if (!answer || answer === 'damaged') throw new DamagedStore();
    return answer.shop;
  } finally {
    await thread.terminate();
  }
}
