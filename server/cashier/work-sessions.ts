import type { WorkSessionState } from '../../contract/cashier';
import type { Id } from '../../contract/values';
import type { Till } from '../checkout/till';

/** Whether the cashier who signed in with this entry still works at the till. */
export function workSessionState({ db, accountId, deviceId }: Till, entryId: Id): WorkSessionState {
  const entry = db
    .prepare<[Id, Id], { ended_at: number | null; started_at: number }>(
      'SELECT ended_at, started_at FROM till_entries WHERE id = ? AND account_id = ?',
    )
    .get(entryId, accountId);
  if (entry?.ended_at === null) return 'active';
  const later = db.prepare('SELECT 1 FROM till_entries WHERE device_id = ? AND started_at > ? AND ended_at IS NULL');
  return entry && later.get(deviceId, entry.started_at) ? 'replaced' : 'ended';
}

/** The shift goes on: it ends when its cash has been counted. */
export function endWorkSession({ db, accountId }: Till, entryId: Id, now: number): void {
  db.prepare('UPDATE till_entries SET ended_at = ? WHERE id = ? AND account_id = ? AND ended_at IS NULL').run(
    now,
    entryId,
    accountId,
  );
}
