import type { Database } from 'better-sqlite3';
import type { ScaleLabelEventType } from '../../../contract/scale-labels';

interface NewEvent {
  type: ScaleLabelEventType;
  at: number;
  detail?: { receipt_no?: string; reason?: string; note?: string };
}

/** Adds to the history of a label. Within a transaction with what has happened to it. */
export function addEvent(db: Database, label: number, { type, at, detail = {} }: NewEvent): void {
  db.prepare('INSERT INTO scale_label_events (label, type, created_at, detail) VALUES (?, ?, ?, ?)').run(
    label,
    type,
    at,
    JSON.stringify(detail),
  );
}

/** No job watches the time: that a label lay too long is written down when somebody looks, or something happens to it. */
export function noteOverdue(db: Database, label: number, now: number): void {
  db.prepare(
    `INSERT INTO scale_label_events (label, type, created_at, detail)
     SELECT number, 'overdue', due_at, '{}' FROM scale_labels WHERE number = ? AND state = 'open' AND due_at <= ?
       AND coalesce((SELECT type FROM scale_label_events WHERE label = number AND type IN ('overdue', 'sale_reversed')
         ORDER BY id DESC LIMIT 1), '') <> 'overdue'`,
  ).run(label, now);
}
