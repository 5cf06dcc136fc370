/*
 * Enters a store database under an account, with a limit for each owner and a shop name that
 * differs from those he already has. The owner is settled first, since both the limit and the free
 * name depend on the rows he owns; the insert comes last, so a refusal leaves no new resource row.
 */
import { createHash } from 'node:crypto';
import type { Id } from '../../contract/values';
import { comeBack } from '../account/former-ids';
import type { Account } from '../core/accounts';
import { conflict } from '../requests/errors';
import type { Shop } from '../shop';

/**
 * Pairing uses the same number to limit how many databases one caller may be connected to.
 */
export const resourceLimit = 5;

interface NewResource {
  id: Id;
  database_name: string;
  shop_name?: string;
  computer_name?: string;
  legacy?: boolean;
}

/** "陈永兴的商店", then "陈永兴的商店 2": wherever an owner chooses among his databases, the name is all that he sees. */
function freeName(name: string, taken: readonly string[]): string {
  // With "A" and "A 2" taken, the loop tries both and returns "A 3".
  let [free, number] = [name, 1];
  while (taken.includes(free)) {
    number += 1;
    free = `${name} ${number}`;
  }
  return free;
}

/** Makes a store database known; its owner finds it in his list at once. */
export function addResource(shop: Shop, account: Account, resource: NewResource): void {
  const { db, now } = shop;
  // Everything below uses the owner returned here, not the account that was passed in.
  const owner = comeBack(shop, account, resource.id);
  const owned = db.prepare<[Id], string>('SELECT shop_name FROM resources WHERE owner_id = ?').pluck().all(owner.id);
  if (owned.length >= resourceLimit) throw conflict(`每个账号最多 ${resourceLimit} 个商品数据库。`, 'RESOURCE_LIMIT');
  const shop_name = freeName(resource.shop_name ?? `${owner.display_name}的商店`, owned);
  // store_id and the fingerprint come from the id alone, so a change of name leaves them as they
  // are. legacy becomes 1 or 0 because better-sqlite3 doesn't bind booleans.
  db.prepare(
    `INSERT INTO resources (id, store_id, name, shop_name, database_name, database_fingerprint, owner_id, computer_name,
       legacy, created_at, updated_at)
     VALUES (@id, @store_id, @name, @shop_name, @database_name, @database_fingerprint, @owner_id, @computer_name,
       @legacy, @now, @now)`,
  ).run({
    id: resource.id,
    store_id: `store-${resource.id}`,
    name: `${shop_name} · 商品数据库`,
    shop_name,
    database_name: resource.database_name,
    database_fingerprint: createHash('sha256').update(resource.id).digest('hex'),
    owner_id: owner.id,
    computer_name: resource.computer_name ?? 'CAJA-CENTRAL',
    legacy: resource.legacy ? 1 : 0,
    now: now(),
  });
}
