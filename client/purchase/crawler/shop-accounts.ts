import type { ShopAccounts } from '../../../contract/crawlers';
import { presentShop } from '../present-shop';

let read = { shop: '', accounts: {} as Partial<ShopAccounts> };

/** What is known of the chosen shop's accounts: nothing until they have been read. Another shop's are not to be shown. */
export const shopAccounts = (): Partial<ShopAccounts> => (read.shop === presentShop() ? read.accounts : {});

export function keepShopAccounts(accounts: Partial<ShopAccounts>): void {
  read = { shop: presentShop(), accounts };
}
