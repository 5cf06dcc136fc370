/*
 * Builds a store database at the order's target: an empty one is opened, prepared and closed, and
 * then filled by replaceStore.
 */
import { rmSync } from 'node:fs';
import { prepareChanges } from '../database/changes';
import { openDatabase } from '../database/files/schema';
import { filesOf } from '../database/files/set-aside';
import { prepareStore } from '../store/content';
import { type CopyOrder, type CopyProgress, replaceStore } from './copy-store';

/** Makes a new database for the shop in the file, whole or not at all. */
export function rebuildStore(order: CopyOrder, tell: (at: CopyProgress) => void): void {
  // Leftovers of an earlier attempt would otherwise be opened as the new database.
  removeDatabase(order.target);
  try {
    const fresh = openDatabase(order.target);
    prepareChanges(fresh);
    prepareStore(fresh, 0, Date.now());
    fresh.close();
    replaceStore(order, tell);
  } catch (error) {
    // Also when filling fails halfway, the caller finds no partial database.
    removeDatabase(order.target);
    throw error;
  }
}

function removeDatabase(path: string): void {
  for (const file of filesOf(path)) rmSync(file, { force: true });
}
