import type { Database } from 'better-sqlite3';
import type { Day, Id, Instant } from '../../../contract/values';
import type { Shop } from '../../shop';
import { storeDay } from '../../store/store-time';

/** What other shops ask: of their products nothing but the price on the shelf and its day. */

export interface ShelfPrice {
  owner_id: Id;
  shop_name: string;
  price: number;
  date: Day;
}

/** Of all the products that a shop sells. */
export interface ShelfPrices {
  count: number;
  updated_at: Instant | null;
}

export interface OtherShop {
  id: Id;
  shop_name: string;
  owner_id: Id;
  elsewhere: 0 | 1;
}

const onShelf = 'NOT is_disabled AND retail_price > 0';

/** The shops whose owner lets the account see their prices. */
export function sharedShops({ db, host }: Shop, account: Id): (OtherShop & { is_wanted: 0 | 1 })[] {
  return db
    .prepare<[Id], OtherShop & { is_wanted: 0 | 1 }>(
      `SELECT r.id, r.shop_name, r.owner_id, r.elsewhere, coalesce(mine.views, 0) AS is_wanted
       FROM price_contacts his
       JOIN resources r ON r.owner_id = his.account_id
       LEFT JOIN price_contacts mine ON mine.account_id = his.contact_id AND mine.contact_id = his.account_id
       WHERE his.contact_id = ? AND his.shares ORDER BY r.shop_name`,
    )
    .all(account)
    .filter((other) => host.reaches(other));
}

/** Those that the account wants to see as well: only then are their prices shown. */
export const agreedShops = (shop: Shop, account: Id): OtherShop[] =>
  sharedShops(shop, account).filter(({ is_wanted }) => is_wanted);

export function pricesIn({ stores }: Shop, shops: readonly OtherShop[], barcode: string): ShelfPrice[] {
  return shops.flatMap(({ id, shop_name, owner_id }) => {
    const found = stores
      .of(id)
      .prepare<[string], { price: number; updated_at: Instant }>(
        `SELECT retail_price AS price, updated_at FROM products WHERE barcode = ? AND ${onShelf}`,
      )
      .get(barcode);
    return found ? [{ owner_id, shop_name, price: found.price, date: storeDay(Date.parse(found.updated_at)) }] : [];
  });
}

/** Answered in a reader thread. */
export const sharingQuestions = {
  shelfPrices: (db: Database): ShelfPrices =>
    db
      .prepare<[], ShelfPrices>(
        `SELECT count(*) AS count, max(updated_at) AS updated_at FROM products WHERE ${onShelf}`,
      )
      .get() ?? { count: 0, updated_at: null },
};
