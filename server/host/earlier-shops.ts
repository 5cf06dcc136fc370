import { copyFileSync, existsSync, mkdirSync, readdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import BetterSqlite3, { type Database } from 'better-sqlite3';
import type { EarlierShop, SetupFinish } from '../../contract/store-host';
import type { Id, Instant } from '../../contract/values';
import { type Account, hasAccounts } from '../core/accounts';
import { setAside } from '../database/files/set-aside';
import { findResource } from '../database/grants';
import { addResource } from '../database/new-resource';
import { notFound } from '../requests/errors';
import type { Shop } from '../shop';
import { legacyResource } from '../store/suppliers/source';
import { serveShop } from './binding';
import { KeptCopies, readCopyName } from './kept-copies';

/**
 * Shops whose data lie on this computer while nobody knows whose they are: the accounts were lost, and no copy of them was
 * there. Under its old id a shop is still the one that its tills and phones know.
 */

export function earlierShops(shop: Pick<Shop, 'db' | 'dataDir'>): EarlierShop[] {
  const ids = new Set([
    ...filesIn(join(shop.dataDir, 'stores')).flatMap((name) => /^([\w-]{1,80})\.db$/.exec(name)?.[1] ?? []),
    ...filesIn(join(shop.dataDir, 'backups')).flatMap((name) => readCopyName(name)?.resourceId ?? []),
  ]);
  return [...ids]
    .filter((id) => id !== legacyResource && !findResource(shop.db, id) && !isBeingSetUp(shop.db, id))
    .flatMap((id) => describe(shop.dataDir, id) ?? [])
    .sort((one, other) => (one.changed_at < other.changed_at ? 1 : -1));
}

/** For whoever starts a server that has lost its accounts. */
export const noteOfEarlierShops = (shop: Shop): string =>
  hasAccounts(shop.db) || earlierShops(shop).length === 0
    ? ''
    : `\nA shop whose owner isn't known any more lies here. Make an account, then open ${shop.host.url}/database-setup.`;

/** Whoever sits at the computer has his shop back. */
export function takeOver(shop: Shop, account: Account, id: Id): SetupFinish {
  if (!earlierShops(shop).some(({ resource_id }) => resource_id === id))
    throw notFound('没有找到这家商店的资料，请刷新页面后重试。');
  // Nobody has opened it since the start: nobody knew of it.
  const [file = '', ...copies] = filesOf(shop.dataDir, id);
  const copy = copies.find(read);
  if (!read(file) && copy) {
    setAside(file);
    mkdirSync(dirname(file), { recursive: true });
    copyFileSync(copy, file);
  }
  shop.db.transaction(() => {
    addResource(shop, account, { id, database_name: 'BAIYAN' });
    serveShop(shop, id);
  })();
  return { adopt: true, resource_id: id, next_url: '/app' };
}

const filesIn = (folder: string): string[] => (existsSync(folder) ? readdirSync(folder) : []);

const isBeingSetUp = (db: Database, id: Id): boolean =>
  db.prepare("SELECT 1 FROM setup_jobs WHERE resource_id = ? AND state IN ('running', 'ready')").get(id) !== undefined;

/** Its own file, then its copies, the newest first. */
function filesOf(dataDir: string, id: Id): string[] {
  const copies = new KeptCopies(join(dataDir, 'backups')).of(id).reverse();
  return [join(dataDir, 'stores', `${id}.db`), ...copies.map(({ path }) => path)];
}

/** Nothing for one that never had a product or a sale. */
function describe(dataDir: string, id: Id): EarlierShop | undefined {
  for (const path of filesOf(dataDir, id)) {
    const content = read(path);
    if (!content) continue;
    const { product_count, changed_at } = content;
    return changed_at === null ? undefined : { resource_id: id, product_count, changed_at };
  }
  return undefined;
}

interface Content {
  product_count: number;
  changed_at: Instant | null;
}

/** Nothing where the file can't be read. */
function read(path: string): Content | undefined {
  let store: Database | undefined;
  try {
    store = new BetterSqlite3(path, { readonly: true, fileMustExist: true });
    return store
      .prepare<[], Content>(
        `SELECT count(*) AS product_count, coalesce(max(updated_at), (SELECT max(created_at) FROM till_receipts)) AS changed_at
         FROM products`,
      )
      .get();
  } catch {
    return undefined;
  } finally {
    store?.close();
  }
}
