import { parentPort, workerData } from 'node:worker_threads';
import { shopIn } from '../store/shop-identity';
import { openStoreFile } from './copy-store';
import type { FileOwner } from './shop-of-file';

function ownerOf(path: string): FileOwner {
  try {
    const file = openStoreFile(path);
    const shop = shopIn(file);
    file.close();
    return { shop };
  } catch {
    // Any file may come, and each that can't be read is as good as damaged.
    return 'damaged';
  }
}

parentPort?.postMessage(ownerOf(workerData.data));
