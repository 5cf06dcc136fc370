import type { Database } from 'better-sqlite3';
import type { FastifyInstance } from 'fastify';
import { databasePaths } from '../../contract/database';
import type { Id } from '../../contract/values';
import type { Account } from '../core/accounts';
import { accountOf } from '../core/sign-ins';
import { mendAccounts, takeTimeOfCopy } from '../database/files/accounts-copies';
import { openAccountDatabase } from '../database/files/schema';
import type { Shop } from '../shop';
import { storeTime } from '../store/store-time';

/** The day after accounts.db was lost and an older copy took its place, by whatever hand. */

interface PutBack {
  copied_at: number;
  put_back_at?: number;
  /** The owners who have read of it. */
  told: Id[];
}

const putBack = 'accounts_put_back';
/** Devices hold rights under a version that the shop may have counted to since the copy, with other rights. */
const unusedVersion = 'max(version, unixepoch()) + 1 + abs(random() % 1000000)';

/** The accounts as they are, or as their last copy has them. `note` is for whoever starts the server. */
export function openAccounts(path: string, copies: string): { db: Database; note: string } {
  const isLost = mendAccounts(path, copies) === 'lost';
  const db = openAccountDatabase(path);
  const copiedAt = beginAfterCopy(db);
  if (copiedAt !== undefined) return { db, note: putBackNote(path, copiedAt) };
  return { db, note: isLost ? `${path} was damaged and has no copy. What is left of it was set aside.` : '' };
}

const putBackNote = (path: string, copiedAt: number): string =>
  `${path} was missing, empty or damaged. Its copy of ${storeTime(copiedAt)} is in use now.
Everybody signs in anew. Look at the rights and passwords that were changed since then.`;

/**
 * People and rights stand as they did on the copy's day. Whoever has signed out since, or was shut out, must not be signed
 * in again by it, and no code may serve twice. Answers the copy's time, once.
 */
function beginAfterCopy(db: Database): number | undefined {
  return db.transaction(() => {
    const time = takeTimeOfCopy(db);
    if (time === undefined) return undefined;
    db.exec(`
      DELETE FROM access_sessions;
      DELETE FROM sign_ins;
      UPDATE staff_sessions SET expires_at = 0;
      UPDATE staff_devices SET token_hash = person_id;
      DELETE FROM recovery_codes;
      DELETE FROM pairing_codes;
      UPDATE staff_codes SET state = 'revoked' WHERE state = 'issued';
      -- Begun anew, it would empty a database that may be the shop's by now.
      UPDATE setup_jobs SET state = 'cancelled' WHERE state IN ('running', 'ready');
      UPDATE resources SET version = ${unusedVersion};
      UPDATE grants SET version = ${unusedVersion};
    `);
    write(db, { copied_at: time, put_back_at: Date.now(), told: [] });
    return time;
  })();
}

const putBackText = (copiedAt: number): string =>
  `账号资料丢失或损坏，已换回 ${storeTime(copiedAt).slice(0, 16)} 的备份。所有人都要重新登录一次。请检查这个时间以后开通或取消的权限、新加的人员和改过的密码：这些改动要重新做一次。`;

/** For an owner who hasn't read of it yet. */
export function untoldPutBack(db: Database, { id, role }: Account): string | undefined {
  const known = read(db);
  return role === 'owner' && known && !known.told.includes(id) ? putBackText(known.copied_at) : undefined;
}

/** Everybody has signed in again by then, or asks somebody. */
const oldPasswordsMs = 30 * 86_400_000;

/** For whoever types the password that he has chosen since the copy was made: nothing else tells him that it is gone. */
export function oldPasswordHint(db: Database, now: number): string {
  const { copied_at, put_back_at } = read(db) ?? {};
  if (copied_at === undefined || put_back_at === undefined || now - put_back_at > oldPasswordsMs) return '';
  return `账号资料已换回 ${storeTime(copied_at).slice(0, 16)} 的备份，请用那时的用户名和密码。`;
}

export function putBackRoutes(app: FastifyInstance, { db }: Shop): void {
  app.post(databasePaths.accountsPutBack, (request) => {
    const { id } = accountOf(request);
    const known = read(db);
    if (known && !known.told.includes(id)) write(db, { ...known, told: [...known.told, id] });
    return {};
  });
}

function read(db: Database): PutBack | undefined {
  const value = db.prepare<[string], string>('SELECT value FROM settings WHERE name = ?').pluck().get(putBack);
  return value === undefined ? undefined : JSON.parse(value);
}

const write = (db: Database, record: PutBack): void => {
  db.prepare('INSERT OR REPLACE INTO settings (name, value) VALUES (?, ?)').run(putBack, JSON.stringify(record));
};
