/*
 * Runs as a worker: takes its order from workerData, lists and measures the data folder, and posts
 * a single message with the result. The reading blocks, which here holds up no request.
 */
import { join } from 'node:path';
import { parentPort, workerData } from 'node:worker_threads';
import { DamagedStore, openStoreFile } from '../host/copy-store';
import { type KeptFile, listFiles } from './files';
import { type Computer, type Measured, reportOn } from './report';

export interface ScanOrder extends Omit<Computer, 'isSound'> {
  dataDir: string;
  /** Whether these backups can be restored, by their stamps: to read them all each time would take minutes. */
  checked: ReadonlyMap<string, boolean>;
}

export interface ScanResult extends Measured {
  checked: ReadonlyMap<string, boolean>;
}

const { dataDir, checked: checkedBefore, ...computer }: ScanOrder = workerData.data;
/**
 * Filled anew with the stamps asked for this time, so those of deleted or changed backups drop
 * out.
 */
const checked = new Map<string, boolean>();

function isSound({ path, stamp }: KeptFile): boolean {
  // A known false counts as an answer too, so a damaged backup isn't opened again.
  const result = checkedBefore.get(stamp) ?? canBeRestored(join(dataDir, path));
  checked.set(stamp, result);
  return result;
}

function canBeRestored(path: string): boolean {
  try {
    openStoreFile(path).close();
    return true;
  } catch (error) {
    if (error instanceof DamagedStore) return false;
    // Anything but damage ends the thread with an error and fails the scan, rather than marking
    // the backup as damaged.
    throw error;
  }
}

const measured = reportOn(listFiles(dataDir), { ...computer, isSound });
parentPort?.postMessage({ ...measured, checked } satisfies ScanResult);
