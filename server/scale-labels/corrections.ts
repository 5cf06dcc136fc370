/*
 * Holds two corrections made by hand: voiding a label and closing an exception. Each reads the
 * record, decides and writes inside one immediate transaction, so no other writer can change the
 * state between check and update. Where a label is concerned, its event is added in the same
 * transaction.
 */
import type { Database } from 'better-sqlite3';
import type { ScaleVoidReason } from '../../contract/scale-labels';
import type { Id } from '../../contract/values';
import { conflict, notFound } from '../requests/errors';
import { addEvent, noteOverdue } from '../store/scale-labels/events';

interface Voiding {
  reason: ScaleVoidReason;
  note: string;
}

interface VoidableLabel {
  state: 'open' | 'found' | 'sold' | 'voided';
  void_reason: string;
  void_note: string;
}

/** For a tray that will not be sold. The same again changes nothing: its answer may have been lost. */
export function voidLabel(db: Database, number: number, { reason, note }: Voiding, now: number): void {
  const voiding = db.transaction(() => {
    const label = db
      .prepare<[number], VoidableLabel>('SELECT state, void_reason, void_note FROM scale_labels WHERE number = ?')
      .get(number);
    if (!label) throw notFound('没有找到这张标签。');
    if (label.state === 'sold') throw conflict('这张标签已经售出，不能作废。', 'ALREADY_SOLD');
    if (label.state === 'voided') {
      // Only the same reason and note count as a repeat. Anything else is refused, so the first
      // reason stands.
      if (label.void_reason === reason && label.void_note === note) return;
      throw conflict('这张标签已经作废，原因没有改动。', 'ALREADY_VOIDED');
    }
    // Comes before the update, so it still meets the label as it stood, and whatever it adds to
    // the history precedes the voiding.
    noteOverdue(db, number, now);
    // Open and found labels both get here. A found one may carry a noted sale, so the sale columns
    // are cleared along with the change of state.
    db.prepare(
      `UPDATE scale_labels SET state = 'voided', voided_at = ?, void_reason = ?, void_note = ?,
         sale_id = NULL, sold_at = NULL, match_method = NULL
       WHERE number = ?`,
    ).run(now, reason, note, number);
    addEvent(db, number, { type: 'voided', at: now, detail: { reason, note } });
  });
  voiding.immediate();
}

/** Somebody has looked into it, and says what it was. */
export function resolveException(
  db: Database,
  id: number,
  { accountId, note }: { accountId: Id; note: string },
  now: number,
): void {
  const resolving = db.transaction(() => {
    const exception = db
      .prepare<[number], { label: number | null; resolved_at: number | null }>(
        'SELECT label, resolved_at FROM scale_exceptions WHERE id = ?',
      )
      .get(id);
    if (!exception) throw notFound('没有找到这条异常，请刷新后查看。');
    // A second call ends quietly, even with another note: the first account and note are kept.
    if (exception.resolved_at !== null) return;
    db.prepare('UPDATE scale_exceptions SET resolved_at = ?, resolved_by = ?, note = ? WHERE id = ?').run(
      now,
      accountId,
      note,
      id,
    );
    // An exception may belong to no label, and then there is no history to add to.
    if (exception.label !== null)
      addEvent(db, exception.label, { type: 'exception_resolved', at: now, detail: { note } });
  });
  resolving.immediate();
}
