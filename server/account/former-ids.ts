import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from 'better-sqlite3';
import type { Id } from '../../contract/values';
import { type Account, findAccount } from '../core/accounts';
import type { Shop } from '../shop';
import { accountKnownIn, type KnownAccount } from '../store/known-accounts';

/** After the accounts were lost: people come back under their names, and their devices know them by their ids. */

/** What a new account was called here before. An id or number that somebody has by now stays his. */
export function formerAccount(
  { db, dataDir }: Pick<Shop, 'db' | 'dataDir'>,
  username: string,
): KnownAccount | undefined {
  const folder = join(dataDir, 'stores');
  const files = existsSync(folder) ? readdirSync(folder).filter((name) => name.endsWith('.db')) : [];
  const isFree = db.prepare('SELECT 1 WHERE NOT EXISTS (SELECT 1 FROM accounts WHERE id = ? OR user_number = ?)');
  return files
    .map((name) => accountKnownIn(join(folder, name), username))
    .find((known) => known !== undefined && isFree.get(known.id, known.user_number) !== undefined);
}

/**
 * The same for an account that was made before its shop arrived. One that has worked in another shop since keeps its
 * present id, by which the devices there know it.
 */
export function comeBack({ db, dataDir }: Pick<Shop, 'db' | 'dataDir'>, account: Account, shopId: Id): Account {
  const known = accountKnownIn(join(dataDir, 'stores', `${shopId}.db`), account.username);
  if (!known || findAccount(db, known.id) || hasShop(db, account.id)) return account;
  db.transaction(() => changeId(db, account.id, known.id))();
  return { ...account, id: known.id };
}

const hasShop = (db: Database, id: Id): boolean =>
  db
    .prepare('SELECT 1 FROM resources WHERE owner_id = @id UNION ALL SELECT 1 FROM grants WHERE account_id = @id')
    .get({ id }) !== undefined;

function changeId(db: Database, from: Id, to: Id): void {
  db.pragma('defer_foreign_keys = ON');
  const references = db
    .prepare<[], { name: string; column: string }>(
      `SELECT m.name, f."from" AS "column" FROM sqlite_master m JOIN pragma_foreign_key_list(m.name) f
       WHERE m.type = 'table' AND f."table" = 'accounts'`,
    )
    .all();
  const places = [...references, { name: 'access_sessions', column: 'account_id' }];
  for (const { name, column } of places)
    db.prepare(`UPDATE "${name}" SET "${column}" = @to WHERE "${column}" = @from`).run({ from, to });
  db.prepare('UPDATE accounts SET id = @to WHERE id = @from').run({ from, to });
}
