import type { Database } from 'better-sqlite3';
import type { DatabaseChange } from '../../contract/core';
import type { Id } from '../../contract/values';

export interface StoredChange {
  id: number;
  change: DatabaseChange;
}

interface ChangeRow {
  id: number;
  kind: DatabaseChange['kind'];
  barcode: string | null;
  request_id: string;
}

const keptChanges = 20_000;

export function prepareChanges(db: Database): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS database_changes (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      kind TEXT NOT NULL,
      barcode TEXT,
      request_id TEXT NOT NULL
    );
    DELETE FROM database_changes WHERE id <= (SELECT max(id) FROM database_changes) - ${keptChanges};
  `);
}

export function writeChange(db: Database, { kind, barcode, mutation }: DatabaseChange): void {
  db.prepare('INSERT INTO database_changes (kind, barcode, request_id) VALUES (?, ?, ?)').run(
    kind,
    barcode ?? null,
    mutation.request_id,
  );
}

export function newestChange(db: Database): number {
  return db.prepare<[], { id: number }>('SELECT coalesce(max(id), 0) AS id FROM database_changes').get()?.id ?? 0;
}

export function changesAfter(db: Database, id: number): StoredChange[] {
  return db
    .prepare<[number], ChangeRow>('SELECT * FROM database_changes WHERE id > ? ORDER BY id')
    .all(id)
    .map((row) => ({
      id: row.id,
      change: {
        kind: row.kind,
        ...(row.barcode === null ? {} : { barcode: row.barcode }),
        mutation: { request_id: row.request_id },
      },
    }));
}

/**
 * Tells the open event streams of a store that something is new. They read it from the store's database, so a change
 * whose transaction was undone is never told.
 */
export class ChangeStreams {
  private readonly listeners = new Map<Id, Set<() => void>>();

  listen(resourceId: Id, wake: () => void): () => void {
    const listeners = this.listeners.get(resourceId) ?? new Set();
    this.listeners.set(resourceId, listeners.add(wake));
    return () => {
      listeners.delete(wake);
    };
  }

  /** After the current work, and so after its transaction. */
  wake(resourceId: Id): void {
    setImmediate(() => {
      for (const listener of [...(this.listeners.get(resourceId) ?? [])]) listener();
    });
  }
}
