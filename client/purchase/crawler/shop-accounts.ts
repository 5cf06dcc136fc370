import type { ShopAccounts } from '../../../contract/crawlers';
import { state } from '../../core/state';

let read: Partial<ShopAccounts> | undefined;

/** What is known of the chosen shop's accounts. The dashboard tells those of the owner's first shop: it helps until the panel has read its own. */
export const shopAccounts = (): Partial<ShopAccounts> => read ?? state.dashboard ?? {};

export function keepShopAccounts(accounts: Partial<ShopAccounts>): void {
  read = accounts;
}
