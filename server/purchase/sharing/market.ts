import type { MarketSharing } from '../../../contract/price-sharing';
import type { Id } from '../../../contract/values';
import { instant } from '../../database/resources';
import type { Shop } from '../../shop';
import { addDays, storeDay } from '../../store/store-time';
import { type OtherShop, pricesIn, type ShelfPrice } from './shelf-prices';

/** Were they gone at once, the market's price before and after would tell what the shop asks. */
const countedAfterLeavingMs = 86_400_000;
const oldestPriceDays = 90;
/** A mean needs no more, and each is looked up in its shop's own database. */
const mostShops = 50;

export function marketSharing(shop: Shop, account: Id): MarketSharing {
  const member = shop.db
    .prepare<[Id], { counted_until: number | null }>('SELECT counted_until FROM market_members WHERE account_id = ?')
    .get(account);
  const until = member?.counted_until ?? null;
  const isLeaving = until !== null && until > shop.now();
  const enabled = member !== undefined && until === null;
  return {
    enabled,
    status: enabled ? 'active' : isLeaving ? 'grace' : 'off',
    in_grace: isLeaving,
    grace_ends_at: isLeaving ? instant(until) : null,
  };
}

export function joinMarket({ db }: Shop, account: Id): void {
  db.prepare('INSERT OR REPLACE INTO market_members (account_id, counted_until) VALUES (?, NULL)').run(account);
}

export function leaveMarket(shop: Shop, account: Id): void {
  // Who has left already gains no further day.
  shop.db
    .prepare('UPDATE market_members SET counted_until = ? WHERE account_id = ? AND counted_until IS NULL')
    .run(shop.now() + countedAfterLeavingMs, account);
}

/** What the market asks for a product, the owner of this shop aside: one price an owner, his newest, none that is old. */
export function marketPrices(shop: Shop, resourceId: Id, barcode: string): ShelfPrice[] {
  const others = shop.db
    .prepare<[number, Id, number], OtherShop>(
      `SELECT r.id, r.shop_name, r.owner_id, r.elsewhere
       FROM market_members m JOIN resources r ON r.owner_id = m.account_id
       WHERE (m.counted_until IS NULL OR m.counted_until > ?)
         AND r.owner_id IS NOT (SELECT owner_id FROM resources WHERE id = ?) LIMIT ?`,
    )
    .all(shop.now(), resourceId, mostShops)
    .filter((other) => shop.host.reaches(other));
  const oldest = addDays(storeDay(shop.now()), -oldestPriceDays);
  const prices = pricesIn(shop, others, barcode)
    .filter(({ date }) => date >= oldest)
    .sort((a, b) => a.date.localeCompare(b.date));
  return [...new Map(prices.map((price) => [price.owner_id, price])).values()];
}
