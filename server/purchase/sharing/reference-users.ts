/*
 * Describes other owners to one account: who they are, what both sides have chosen, and how many
 * prices they share and how fresh these are. The relations come from the caller; the shops that
 * are shared with the account are looked up once and divided among the owners. The price figures
 * are then asked from each shop's reader, for all owners at the same time, and the results keep
 * the order of the relations.
 */
import type { ReferenceUser } from '../../../contract/price-sharing';
import type { Id } from '../../../contract/values';
import { hasAvatar } from '../../account/pictures/avatars';
import type { Shop } from '../../shop';
import { dayMs } from '../../store/store-time';
import type { Relation } from './contacts';
import { type OtherShop, type ShelfPrices, sharedShops } from './shelf-prices';

type Prices = Pick<ReferenceUser, 'prices_updated_at' | 'price_count' | 'freshness'>;

/** The other owners as this account sees them. */
export function referenceUsers(shop: Shop, account: Id, relations: readonly Relation[]): Promise<ReferenceUser[]> {
  const shared = sharedShops(shop, account);
  return Promise.all(
    relations.map(async (relation) => {
      // An owner who shares nothing has an empty list here: no reader is asked, and he gets a
      // count of 0 and no date.
      const shops = shared.filter(({ owner_id }) => owner_id === relation.id);
      return { ...described(shop, relation), ...(await pricesOf(shop, account, shops)) };
    }),
  );
}

function described({ db }: Shop, relation: Relation): Omit<ReferenceUser, keyof Prices> {
  // Either choice by the other owner is enough, to view this account's prices or to share his own.
  const hasChosenAccount = relation.views_mine === 1 || relation.shares_his === 1;
  return {
    id: relation.id,
    // A number that somebody has guessed tells who it belongs to, but not where his shop is.
    display_name: hasChosenAccount && relation.shop_name ? `${relation.name} · ${relation.shop_name}` : relation.name,
    name: relation.name,
    identifier: relation.user_number,
    has_avatar: hasAvatar(db, relation.id),
    is_contact: relation.is_contact === 1,
    is_reference: relation.views === 1,
    is_shared: relation.shares === 1,
    selected: relation.views === 1,
    allow_user_view_my_price: relation.shares === 1,
    paired: relation.shop_name !== '',
    shares_with_me: relation.shares_his === 1,
    views_my_prices: relation.views_mine === 1,
  };
}

async function pricesOf(shop: Shop, asker: Id, shops: readonly OtherShop[]): Promise<Prices> {
  const all: ShelfPrices[] = await Promise.all(
    shops.map(({ id }) => shop.readers.ask({ path: shop.stores.of(id).name, asker }, 'shelfPrices')),
  );
  // Shops without a date drop out, and the latest of the others stands for all the owner's shops.
  // The dates are sorted as text.
  const newest =
    all
      .flatMap(({ updated_at }) => updated_at ?? [])
      .sort()
      .at(-1) ?? null;
  // Without any date the age is taken as 0, so freshness says 'normal'; prices_updated_at is null
  // then and tells the two cases apart.
  return {
    prices_updated_at: newest,
    price_count: all.reduce((sum, { count }) => sum + count, 0),
    freshness: freshness(newest === null ? 0 : shop.now() - Date.parse(newest)),
  };
}

function freshness(ageMs: number): ReferenceUser['freshness'] {
  // Both limits are inclusive: exactly 7 days is still 'normal', 8 days is 'warning', and anything
  // over 30 days is 'old'.
  if (ageMs <= 7 * dayMs) return 'normal';
  return ageMs <= 30 * dayMs ? 'warning' : 'old';
}
