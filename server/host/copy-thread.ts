/*
 * Carries out one copy order in a worker thread and posts its progress. Damage is posted as a
 * word, since an error loses its class between threads.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { type CopyOrder, type CopyProgress, DamagedStore, replaceStore } from './copy-store';
import { rebuildStore } from './rebuild-store';

export type CopyMessage = CopyProgress | 'done' | 'damaged';

const tell = (message: CopyMessage): void => parentPort?.postMessage(message);

const order: CopyOrder = workerData.data;
try {
  if (order.isNew) rebuildStore(order, tell);
  else replaceStore(order, tell);
  tell('done');
} catch (error) {
  if (!(error instanceof DamagedStore)) throw error;
  tell('damaged');
}
