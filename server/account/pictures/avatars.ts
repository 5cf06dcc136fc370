/*
 * Keeps an account's chosen picture as a row in the `avatars` table. A save overwrites both
 * picture columns, and the one the caller leaves out becomes null, so a new drawing clears an
 * older photo. `changed_at` links saving with showing: each save over an existing row moves it
 * forward, and the address carries it as `?v=`.
 */
import type { Database } from 'better-sqlite3';
import { teamPaths } from '../../../contract/team';
import type { Id } from '../../../contract/values';

/** Either a photo of their own, as JPEG, or one of our drawings. */
export interface Avatar {
  default_id: string | null;
  picture: Buffer | null;
  changed_at: number;
}

export function findAvatar(db: Database, accountId: Id): Avatar | undefined {
  return db
    .prepare<[Id], Avatar>('SELECT default_id, picture, changed_at FROM avatars WHERE account_id = ?')
    .get(accountId);
}

export function hasAvatar(db: Database, accountId: Id): boolean {
  return db.prepare('SELECT 1 FROM avatars WHERE account_id = ?').get(accountId) !== undefined;
}

/** Another picture has another address. */
export function avatarAddress(db: Database, accountId: Id): string | null {
  const changed = db
    .prepare<[Id], number>('SELECT changed_at FROM avatars WHERE account_id = ?')
    .pluck()
    .get(accountId);
  // Compared with undefined rather than by truth, so a time of 0 still gives an address.
  return changed === undefined ? null : `${teamPaths.avatars}${accountId}?v=${changed}`;
}

export function saveAvatar(
  db: Database,
  accountId: Id,
  { default_id = null, picture = null, changed_at }: Partial<Avatar> & Pick<Avatar, 'changed_at'>,
): void {
  // With 1000 stored, a save at 1000 or at 900 writes 1001, so a clock set back can't bring an old
  // address into use again.
  db.prepare(
    `INSERT INTO avatars (account_id, default_id, picture, changed_at) VALUES (@accountId, @default_id, @picture, @changed_at)
     ON CONFLICT DO UPDATE SET default_id = excluded.default_id, picture = excluded.picture,
       -- Two changes within a millisecond are two all the same.
       changed_at = max(excluded.changed_at, avatars.changed_at + 1)`,
  ).run({ accountId, default_id, picture, changed_at });
}

export function removeAvatar(db: Database, accountId: Id): void {
  db.prepare('DELETE FROM avatars WHERE account_id = ?').run(accountId);
}
