import type { Database } from 'better-sqlite3';

/**
 * The products that wait for a new label. Every change of what labels show puts a product among them by itself (the trigger
 * `label_outdated`).
 */
export function waitForLabel(db: Database, gid: number): void {
  db.prepare('INSERT OR REPLACE INTO waiting_labels (gid) VALUES (?)').run(gid);
}
