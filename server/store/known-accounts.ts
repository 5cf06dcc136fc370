import BetterSqlite3, { type Database } from 'better-sqlite3';
import type { Id } from '../../contract/values';

/**
 * Tills and phones keep their orders, shifts and unsent work under the id of an account. Should the accounts be lost, the
 * shop's own data still say which id a name had: whoever comes back under that name gets it again, and his devices go on.
 */
export const knownAccounts = `
  CREATE TABLE known_accounts (
    account_id TEXT PRIMARY KEY,
    username TEXT NOT NULL COLLATE NOCASE UNIQUE,
    user_number TEXT NOT NULL
  ) WITHOUT ROWID;
`;

export interface KnownAccount {
  id: Id;
  username: string;
  user_number: string;
}

export function noteAccount(store: Database, { id, username, user_number }: KnownAccount): void {
  const same = store.prepare('SELECT 1 FROM known_accounts WHERE account_id = ? AND username = ? AND user_number = ?');
  if (same.get(id, username, user_number)) return;
  store
    .prepare('INSERT OR REPLACE INTO known_accounts (account_id, username, user_number) VALUES (?, ?, ?)')
    .run(id, username, user_number);
}

/** Of a store's file, which needn't be whole or of today. */
export function accountKnownIn(path: string, username: string): KnownAccount | undefined {
  let store: Database | undefined;
  try {
    store = new BetterSqlite3(path, { readonly: true, fileMustExist: true });
    return store
      .prepare<[string], KnownAccount>(
        'SELECT account_id AS id, username, user_number FROM known_accounts WHERE username = ?',
      )
      .get(username);
  } catch {
    return undefined;
  } finally {
    store?.close();
  }
}
