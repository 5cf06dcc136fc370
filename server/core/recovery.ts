import { randomInt } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { Id } from '../../contract/values';
import { fingerprint } from './passwords';

const letters = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';
const lastsMs = 24 * 3_600_000;

/** A one-time code of three groups that the operator hands to someone who lost the password; an older one ends. */
export function issueRecoveryCode(db: Database, accountId: Id, now: number): string {
  const group = (): string => Array.from({ length: 4 }, () => letters.charAt(randomInt(letters.length))).join('');
  const code = `${group()}-${group()}-${group()}`;
  db.transaction(() => {
    db.prepare('DELETE FROM recovery_codes WHERE account_id = ?').run(accountId);
    db.prepare('INSERT INTO recovery_codes (code_hash, account_id, expires_at) VALUES (?, ?, ?)').run(
      fingerprint(code),
      accountId,
      now + lastsMs,
    );
  })();
  return code;
}

/** As it was issued, however it was typed: without hyphens, in small letters, or in the wide ones of a Chinese keyboard. */
const writtenCode = (typed: string): string =>
  typed
    .normalize('NFKC')
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, '')
    .replace(/.{4}(?=.)/g, '$&-');

/** True once for the right code within its day. */
export function useRecoveryCode(db: Database, accountId: Id, code: string, now: number): boolean {
  const used = db
    .prepare('DELETE FROM recovery_codes WHERE code_hash = ? AND account_id = ? AND expires_at > ?')
    .run(fingerprint(writtenCode(code)), accountId, now);
  return used.changes === 1;
}
