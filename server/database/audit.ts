/*
 * Keeps a capped log of access to databases in one table. Each write adds a row and then trims the
 * oldest by id; reading picks an owner's rows through the present owner in resources, so events
 * follow a database to a new owner.
 */
import type { Database } from 'better-sqlite3';
import type { AuditEvent, AuditEventType } from '../../contract/database';
import type { Id } from '../../contract/values';

interface NewAuditEvent {
  resource_id: Id;
  type: AuditEventType;
  message?: string;
  actor_name: string;
  device_name?: string;
  /**
   * Left out counts as allowed: only an explicit false is stored as 0.
   */
  allowed?: boolean;
}

const shownEvents = 50;
const keptEvents = 5000;

export function noteAccess(db: Database, event: NewAuditEvent, now: number): void {
  const { lastInsertRowid } = db
    .prepare(
      `INSERT INTO audit_events (resource_id, type, message, actor_name, device_name, allowed, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      event.resource_id,
      event.type,
      event.message ?? '',
      event.actor_name,
      event.device_name ?? '',
      event.allowed === false ? 0 : 1,
      now,
    );
  // The cap is shared by all resources. After id 5003, rows up to 3 go and 4 to 5003 stay; up to
  // id 5000 the bound is zero or less, so nothing is deleted.
  db.prepare('DELETE FROM audit_events WHERE id <= ?').run(Number(lastInsertRowid) - keptEvents);
}

/** The latest events of the databases that an account owns, newest first. */
export function accessEvents(db: Database, ownerId: Id): AuditEvent[] {
  return db
    .prepare<[Id, number], Omit<AuditEvent, 'allowed' | 'created_at'> & { allowed: 0 | 1; created_at: number }>(
      `SELECT type, message, actor_name, device_name, allowed, created_at FROM audit_events
       WHERE resource_id IN (SELECT id FROM resources WHERE owner_id = ?) ORDER BY id DESC LIMIT ?`,
    )
    .all(ownerId, shownEvents)
    .map((event) => ({
      ...event,
      allowed: event.allowed === 1,
      created_at: new Date(event.created_at).toISOString(),
    }));
}
