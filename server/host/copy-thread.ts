import { parentPort, workerData } from 'node:worker_threads';
import { type CopyProgress, DamagedStore, replaceStore } from './copy-store';

export type CopyMessage = CopyProgress | 'done' | 'damaged';

const tell = (message: CopyMessage): void => parentPort?.postMessage(message);

try {
  replaceStore(workerData.data, tell);
  tell('done');
} catch (error) {
  if (!(error instanceof DamagedStore)) throw error;
  tell('damaged');
}
