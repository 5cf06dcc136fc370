import type { Id, Instant } from './values';

/** Whether the account's prices are counted, without its name, in what others see as the market's price. */
export interface MarketSharing {
  enabled: boolean;
  status: 'active' | 'grace' | 'off';
  /** It has left, and its prices are counted until `grace_ends_at`. */
  in_grace: boolean;
  grace_ends_at: Instant | null;
}

/** Another shop's owner, with what each of the two allows and wants. */
export interface ReferenceUser {
  id: Id;
  /** The person, and behind it the shop once he has chosen this account too. */
  display_name: string;
  name: string;
  /** The user number, by which he is found and allowed to see prices. */
  identifier: string;
  has_avatar: boolean;
  /** What this account has stored about him. */
  is_contact?: boolean;
  is_reference?: boolean;
  is_shared?: boolean;
  selected: boolean;
  allow_user_view_my_price: boolean;
  /** He has a shop: without one there are no prices to agree on. */
  paired: boolean;
  /** What he has stored about this account. */
  shares_with_me: boolean;
  views_my_prices: boolean;
  /** Of the prices that he lets this account see; else there are none. */
  prices_updated_at: Instant | null;
  price_count: number;
  freshness: 'normal' | 'warning' | 'old';
}

export interface ReferenceSharing {
  market: MarketSharing;
  users: ReferenceUser[];
}

/** Sent to `sharing`: all of the account's choices. */
export interface ReferenceSettings {
  contact_user_ids: Id[];
  /** Whose prices it wants to see. */
  source_user_ids: Id[];
  /** Who may see its own. */
  identifiers: string[];
}

export const mostContacts = 20;
export const mostSources = 3;

/** The server's word for a number that belongs to no owner. */
export const noSuchUser = '没有找到该用户';

export const priceSharingPaths = {
  sharing: '/api/reference-sharing',
  market: '/api/reference-sharing/market',
  /** Followed by the user number. */
  users: '/api/reference-sharing/users/',
} as const;
