/*
 * Reads and adds rows of the accounts table. The finders return undefined when nothing matches,
 * and the rows come as SQLite holds them: flags as 0 or 1, and `merchant` as JSON text.
 * `addAccount` takes the friendlier `NewAccount`, converts it, and reads the stored row back.
 */
import { randomUUID } from 'node:crypto';
import type { Database } from 'better-sqlite3';
import type { Id } from '../../contract/values';
import { digits } from './passwords';

export interface Account {
  id: Id;
  username: string;
  user_number: string;
  display_name: string;
  role: 'owner' | 'member';
  developer_access: 0 | 1;
  password_hash: string;
  merchant: string;
  username_changed_at: number | null;
  created_at: number;
}

export interface NewAccount {
  username: string;
  display_name?: string;
  role: Account['role'];
  password_hash: string;
  merchant?: Record<string, string>;
  /**
   * A boolean here, but 0 or 1 in the row: better-sqlite3 refuses to bind booleans.
   */
  developer_access?: boolean;
  /** Who this was before the accounts were lost. */
  former?: Pick<Account, 'id' | 'user_number'>;
}

export function findAccount(db: Database, id: Id): Account | undefined {
  return db.prepare<[Id], Account>('SELECT * FROM accounts WHERE id = ?').get(id);
}

/** By name or by the six digits of the user number. */
export function findAccountByName(db: Database, identifier: string): Account | undefined {
  return db
    .prepare<[string, string], Account>('SELECT * FROM accounts WHERE username = ? OR user_number = ?')
    .get(identifier, identifier);
}

export function findAccountByUsername(db: Database, username: string): Account | undefined {
  return db.prepare<[string], Account>('SELECT * FROM accounts WHERE username = ?').get(username);
}

export function hasAccounts(db: Database): boolean {
  return db.prepare('SELECT 1 FROM accounts LIMIT 1').get() !== undefined;
}

/**
 * A former account keeps its id and user number, so whatever refers to them still fits; otherwise
 * both are new. Without a display name the username serves, and without a merchant "{}" is stored.
 * `password_hash` is stored as given, so the caller must hash first.
 */
export function addAccount(db: Database, account: NewAccount, now: number): Account {
  const id = account.former?.id ?? randomUUID();
  db.prepare(
    `INSERT INTO accounts (id, username, user_number, display_name, role, developer_access, password_hash, merchant, created_at)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    id,
    account.username,
    account.former?.user_number ?? freeUserNumber(db),
    account.display_name ?? account.username,
    account.role,
    account.developer_access ? 1 : 0,
    account.password_hash,
    JSON.stringify(account.merchant ?? {}),
    now,
  );
  const added = findAccount(db, id);
  if (!added) throw new Error('The new account is missing.');
  return added;
}

/**
 * Draws until a number is free. One with a leading zero is drawn again, so 012345 is never given
 * out and the number keeps six digits even if read as a number. Nothing else in this process can
 * take it before the insert, as both run synchronously.
 */
function freeUserNumber(db: Database): string {
  const taken = db.prepare<[string]>('SELECT 1 FROM accounts WHERE user_number = ?');
  for (;;) {
    const number = digits(6);
    if (!number.startsWith('0') && !taken.get(number)) return number;
  }
}
