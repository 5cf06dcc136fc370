import { createHash } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { UnitCreateReply, UnitCreateRequest, UnitList, UnitRecord } from '../../contract/catalog';

export function listUnits(db: Database): UnitList {
  const units = db
    .prepare<[], UnitRecord>('SELECT code, name, chinese_name, spanish_name FROM units ORDER BY position')
    .all();
  const version = createHash('sha256').update(JSON.stringify(units)).digest('hex');
  return { units, version, pending_operations: [] };
}

/** A name that is there already, in whatever capitals, is that unit. */
export function addUnit(db: Database, { name, chinese_name, spanish_name }: UnitCreateRequest): UnitCreateReply {
  const known = db
    .prepare<[string], { name: string }>('SELECT name FROM units WHERE name = ? COLLATE NOCASE')
    .get(name);
  if (known) return { name: known.name, created: false };
  const next = db.prepare<[], number>('SELECT coalesce(max(id), 0) + 1 FROM units').pluck().get() ?? 1;
  db.prepare('INSERT INTO units (code, id, name, chinese_name, spanish_name, position) VALUES (?, ?, ?, ?, ?, ?)').run(
    name,
    next,
    name,
    chinese_name,
    spanish_name,
    next,
  );
  return { name, created: true };
}
