/*
 * Reads a store's database for two purposes: to test its condition, and to write its products as
 * JSON rows into a separate SQLite file, with one more row that tells the copy's id, time and item
 * count.
 */
import { randomUUID } from 'node:crypto';
import BetterSqlite3, { type Database } from 'better-sqlite3';
import type { Instant } from '../../contract/values';
import { fromProducts, inquiryRowJson } from '../store/product-records';

/** Answered in a reader thread. */
export const hostQuestions = {
  /** Whether the whole database can be read. */
  isSound(db: Database): boolean {
    try {
      return db.pragma('quick_check(1)', { simple: true }) === 'ok';
    } catch {
      return false;
    }
  },

  /** Writes all products, as the inquiry lists them, into a new file. */
  copyProducts(db: Database, { path, takenAt }: { path: string; takenAt: Instant }): void {
    const copy = new BetterSqlite3(path);
    try {
      copy.exec(`CREATE TABLE copy (id TEXT NOT NULL, taken_at TEXT NOT NULL, item_count INTEGER NOT NULL);
        CREATE TABLE products (place INTEGER PRIMARY KEY, row TEXT NOT NULL)`);
      // No place is given, so SQLite numbers the rows as they come, which keeps the gid order for
      // paging.
      const insert = copy.prepare('INSERT INTO products (row) VALUES (?)');
      const rows = db.prepare<[], string>(`SELECT ${inquiryRowJson} ${fromProducts} ORDER BY p.gid`).pluck();
      // Rows and count land together: a failure midway leaves no partial copy that looks complete.
      copy.transaction(() => {
        let count = 0;
        for (const row of rows.iterate()) {
          insert.run(row);
          count += 1;
        }
        copy.prepare('INSERT INTO copy VALUES (?, ?, ?)').run(randomUUID(), takenAt, count);
      })();
    } finally {
      copy.close();
    }
  },
};
