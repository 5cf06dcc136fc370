import type { Database } from 'better-sqlite3';
import type { ProductSaveRecord } from '../../contract/saving';
import type { Id } from '../../contract/values';

/**
 * Saves that have changed a product and not yet what stands beside it. Other store computers leave them when the power
 * goes. This one saves both or neither: only the test controls leave one here.
 */

export interface BegunSave {
  requestId: Id;
  gid: number;
  /** Whose save it is, whoever completes it. */
  accountId: Id;
  /** As it was sent. */
  payload: object;
}

interface Row {
  request_id: Id;
  gid: number;
  account_id: Id;
  payload: string;
}

export function keepBegunSave(db: Database, { requestId, gid, accountId, payload }: BegunSave): void {
  db.prepare('INSERT INTO begun_saves (request_id, gid, account_id, payload) VALUES (?, ?, ?, ?)').run(
    requestId,
    gid,
    accountId,
    JSON.stringify(payload),
  );
}

export function findBegunSave(db: Database, id: Id): BegunSave | undefined {
  const row = db.prepare<[Id], Row>('SELECT * FROM begun_saves WHERE request_id = ?').get(id);
  return row && { requestId: id, gid: row.gid, accountId: row.account_id, payload: JSON.parse(row.payload) };
}

export function forgetBegunSave(db: Database, id: Id): void {
  db.prepare('DELETE FROM begun_saves WHERE request_id = ?').run(id);
}

export const unfinishedSaves = (db: Database, gid: number): ProductSaveRecord[] =>
  db
    .prepare<[number], Row>('SELECT * FROM begun_saves WHERE gid = ?')
    .all(gid)
    .map(({ request_id, payload }) => ({
      request_id,
      state: 'unfinished',
      can_complete: true,
      replayable: true,
      payload: JSON.parse(payload),
    }));
