/*
 * Opens and finds the sessions with which a device uses one database. A token is handed out once
 * and looked up by its fingerprint, until eight hours have passed or the sign-in it was opened
 * from is gone.
 */
import type { Id } from '../../contract/values';
import { fingerprint, newToken } from '../core/passwords';
import type { Shop } from '../shop';

interface AccessSession {
  account_id: Id;
  device_id: string;
  /** As its user calls it. */
  device_name: string;
  resource_id: Id;
  remote: boolean;
  permission_version: string;
  expires_at: number;
}

/**
 * Counted from the opening; nothing here extends it with use.
 */
const lastsMs = 8 * 3_600_000;

/** The token is known only to the client; the server keeps what it needs to recognise it. */
export function openAccessSession(
  { db, now }: Shop,
  signInId: Id,
  session: Omit<AccessSession, 'device_name' | 'expires_at'>,
): { token: string; expiresAt: number } {
  const token = newToken();
  const expiresAt = now() + lastsMs;
  // Clears out expired rows at each opening. The bound matches the search below: a session that
  // ends exactly now is deleted here and not found there.
  db.prepare('DELETE FROM access_sessions WHERE expires_at <= ?').run(now());
  db.prepare(
    `INSERT INTO access_sessions (token_hash, sign_in_id, account_id, device_id, resource_id, remote, permission_version, expires_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    fingerprint(token),
    signInId,
    session.account_id,
    session.device_id,
    session.resource_id,
    session.remote ? 1 : 0,
    session.permission_version,
    expiresAt,
  );
  return { token, expiresAt };
}

/**
 * The join supplies the device's name and also drops sessions whose sign-in was deleted, though
 * their own rows may remain.
 */
export function findAccessSession({ db, now }: Shop, token: string): AccessSession | undefined {
  const row = db
    .prepare<[string, number], Omit<AccessSession, 'remote'> & { remote: 0 | 1 }>(
      `SELECT a.account_id, a.device_id, s.device_name, a.resource_id, a.remote, a.permission_version, a.expires_at
       FROM access_sessions a JOIN sign_ins s ON s.id = a.sign_in_id WHERE a.token_hash = ? AND a.expires_at > ?`,
    )
    .get(fingerprint(token), now());
  // SQLite holds remote as 0 or 1; callers get a boolean, or undefined if there is no row.
  return row && { ...row, remote: row.remote === 1 };
}
