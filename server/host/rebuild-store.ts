import { rmSync } from 'node:fs';
import BetterSqlite3 from 'better-sqlite3';
import { prepareChanges } from '../database/changes';
import { openDatabase } from '../database/files/schema';
import { prepareStore } from '../store/content';
import { type CopyOrder, type CopyProgress, replaceStore } from './copy-store';

/**
 * For a target that is damaged, so that its rows can be neither kept nor exchanged. The file's shop goes into a new database,
 * whose pages then take the place of the damaged ones: whoever has it open reads on.
 */
export async function rebuildStore({ source, target }: CopyOrder, tell: (at: CopyProgress) => void): Promise<void> {
  const path = `${target}.new`;
  removeDatabase(path);
  try {
    const fresh = openDatabase(path);
    prepareChanges(fresh);
    prepareStore(fresh, 0, Date.now());
    fresh.close();
    replaceStore({ source, target: path }, tell);
    const whole = new BetterSqlite3(path);
    await whole.backup(target);
    whole.close();
  } finally {
    removeDatabase(path);
  }
}

function removeDatabase(path: string): void {
  for (const suffix of ['', '-wal', '-shm']) rmSync(path + suffix, { force: true });
}
