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
const mostTold = 2000;
const gatheredMs = 200;

export function prepareChanges(db: Database): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS database_changes (
      id INTEGER PRIMARY KEY AUTOINCREMENT,
      kind TEXT NOT NULL,
      barcode TEXT,
      request_id TEXT NOT NULL
    );
    DELETE FROM database_changes
      WHERE id <= (SELECT id FROM database_changes ORDER BY id DESC LIMIT 1 OFFSET ${keptChanges});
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

/** The oldest first. Who has missed very many hears for each kind that something has changed. */
export function changesAfter(db: Database, id: number): StoredChange[] {
  const rows = db
    .prepare<[number], ChangeRow>(`SELECT * FROM database_changes WHERE id > ? ORDER BY id LIMIT ${mostTold + 1}`)
    .all(id);
  return (rows.length > mostTold ? newestOfEachKind(db, id) : rows).map(changeOf);
}

const newestOfEachKind = (db: Database, id: number): ChangeRow[] =>
  db
    .prepare<[number], ChangeRow>(
      `SELECT max(id) AS id, kind, NULL AS barcode, '' AS request_id
       FROM database_changes WHERE id > ? GROUP BY kind ORDER BY max(id)`,
    )
    .all(id);

const changeOf = ({ id, kind, barcode, request_id }: ChangeRow): StoredChange => ({
  id,
  change: { kind, ...(barcode === null ? {} : { barcode }), mutation: { request_id } },
});

/** An open event stream. */
interface Listener {
  readonly signInId: Id;
  /** Changes in the store's database, the oldest first. */
  tell(changes: readonly StoredChange[]): void;
  /** Somebody's rights, or the way to the store's computer, may have changed. */
  checkAccess(): void;
  end(): void;
}

interface Audience {
  listeners: Set<Listener>;
  /** The newest change that they have heard of. */
  told: number;
}

/**
 * The open event streams of each store. Changes are read from the store's database, so one whose transaction was undone is
 * never told; and they are read once for all streams: a busy shop has hundreds, and several changes a second.
 */
export class ChangeStreams {
  private readonly audiences = new Map<Id, Audience>();
  private readonly announced = new Set<Id>();

  constructor(private readonly accounts: Database) {}

  listen(resourceId: Id, store: Database, listener: Listener): () => void {
    const audience = this.audiences.get(resourceId) ?? { listeners: new Set(), told: newestChange(store) };
    this.audiences.set(resourceId, audience);
    audience.listeners.add(listener);
    return () => {
      // The second time, others may have come in the place of this audience.
      if (audience.listeners.delete(listener) && audience.listeners.size === 0) this.audiences.delete(resourceId);
    };
  }

  /** Something has changed in the store's database. Told a moment later: after its transaction, and what follows with it. */
  announce(resourceId: Id, store: Database): void {
    if (this.announced.has(resourceId)) return;
    this.announced.add(resourceId);
    setTimeout(() => {
      this.announced.delete(resourceId);
      const audience = this.audiences.get(resourceId);
      if (!audience || !store.open) return;
      try {
        this.tellNew(audience, store);
      } catch (error) {
        // No request waits for this, so it would end the server. The next change tells of these too.
        console.error('Telling of changes:', error);
      }
    }, gatheredMs).unref();
  }

  /** The store has another file: whoever listens comes back, and hears what has changed for him. */
  endStreams(resourceId: Id): void {
    for (const listener of [...(this.audiences.get(resourceId)?.listeners ?? [])]) listener.end();
  }

  /** Each stream looks after its own access, after the current work. */
  wake(resourceId: Id): void {
    setImmediate(() => {
      for (const listener of [...(this.audiences.get(resourceId)?.listeners ?? [])]) listener.checkAccess();
    });
  }

  private tellNew(audience: Audience, store: Database): void {
    const changes = changesAfter(store, audience.told);
    audience.told = changes.at(-1)?.id ?? audience.told;
    const listeners = [...audience.listeners];
    const signedIn = this.signedIn(listeners.map(({ signInId }) => signInId));
    for (const listener of listeners) {
      if (signedIn.has(listener.signInId)) listener.tell(changes);
      else listener.end();
    }
  }

  private signedIn(ids: readonly Id[]): Set<Id> {
    const known = this.accounts.prepare<[string], Id>(
      'SELECT id FROM sign_ins WHERE id IN (SELECT value FROM json_each(?))',
    );
    return new Set(known.pluck().all(JSON.stringify(ids)));
  }
}
