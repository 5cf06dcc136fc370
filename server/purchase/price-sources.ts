/*
 * Turns the key of a supplier into a source that Crawls can read, and starts the run. A key that
 * findWholesaler knows gets a demonstration source; another is looked up among the pages that the
 * shop added. One found in neither place is refused before a run is begun.
 */
import type { Id } from '../../contract/values';
import { notFound } from '../requests/errors';
import type { Shop } from '../shop';
import { addedPageSource } from './added-pages/source';
import { WholesalerAccounts } from './crawler/accounts';
import { testLogin } from './crawler/login-test';
import { demoSource } from './demonstration/source';
import type { PriceSource } from './runs/crawls';
import { findWholesaler } from './runs/wholesalers';

/** Begins to read a wholesaler's prices for a shop; answers the run's id. */
export function startCrawl(shop: Shop, resourceId: Id, supplier: string, branch: string | null): Id {
  return shop.crawls.start(shop.stores.of(resourceId), priceSource(shop, resourceId, supplier, branch));
}

/** Refuses what can't be read. */
export function priceSource(shop: Shop, resourceId: Id, supplier: string, branch: string | null): PriceSource {
  const db = shop.stores.of(resourceId);
  const wholesaler = findWholesaler(supplier);
  if (wholesaler) {
    // A failed login doesn't keep the run from starting: its message goes along as the source's
    // refusal. Wholesalers that don't ask who one is skip the test.
    const login = wholesaler.asksWho ? testLogin(new WholesalerAccounts(shop, resourceId), supplier) : undefined;
    const refusal = login?.success === false ? login.message : undefined;
    return demoSource(db, wholesaler, branch, { ...shop.crawls.demonstration, refusal });
  }
  const page = addedPageSource(db, supplier, shop.settings);
  if (page) return page;
  throw notFound('没有找到这个价格来源，请刷新页面后重试。');
}
