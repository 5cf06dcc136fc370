/*
 * Runs a text search from the request to the final status. The products and, for keyword searches
 * of those who may see them, the supplier prices are requested side by side, but the products are
 * shown without waiting for the prices. Both results go into the shared state, from which the
 * tables are drawn. After a wait the search is asked whether it is still current, since a newer
 * one may own the screen by then.
 */
import { inquiryPaths } from '../../../contract/inquiry';
import type { PurchaseResultRow } from '../../../contract/purchase';
import { connectionErrorText } from '../../core/connection-errors';
import { isSunmiHandheldMode } from '../../core/host/mode';
import { hasDeveloperAccess } from '../../core/rights/capabilities';
import { currentUser } from '../../core/rights/scoped-identity';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { showTextSearchCount } from '../lists/product-lists';
import { searchProducts } from '../lists/requests';
import { withPendingSave } from '../lists/saved-products';
import { type InquirySearch, rememberShownSearch } from '../search-box/current-search';
import { enableSearchButton, noteSearchStep, showSearchDone } from '../search-box/progress';
import { openUniqueInquiryResult } from './single-result';
import { renderSupplierSearchRows, showSupplierMessage } from './supplier-prices';

/** The server looks through the store's texts; developers also see what suppliers ask for the same products. */

const done = '查询完成';

type SupplierAnswer = { rows: PurchaseResultRow[] } | { failure: unknown };

const seesSuppliers = (): boolean => hasDeveloperAccess(currentUser()) && !isSunmiHandheldMode();

/** Asks beside the search, whose success doesn't depend on it; null for whom it doesn't concern. */
export function askSuppliers({ mode, query, storeId }: InquirySearch): Promise<SupplierAnswer> | null {
  if (mode !== 'keyword' || !seesSuppliers()) return null;
  const address = `${inquiryPaths.priceSearch}?${new URLSearchParams({ q: query, store_id: storeId })}`;
  // A failure becomes an ordinary value. If the product request throws or the search is outdated,
  // nobody awaits this promise, and a rejection would go unhandled.
  return services.api<PurchaseResultRow[]>(address).then(
    (rows) => ({ rows }),
    (failure: unknown) => ({ failure }),
  );
}

async function showSuppliers(search: InquirySearch, answer: Promise<SupplierAnswer>): Promise<void> {
  noteSearchStep('商品已显示，正在查供应商价格…');
  const result = await answer;
  // Without this, prices for an earlier query could replace those of a newer one.
  if (!search.isCurrent()) return;
  if ('failure' in result) showSupplierMessage(`供应商价格读取失败：${connectionErrorText(result.failure)}`);
  else {
    state.supplierSearchRows = result.rows;
    renderSupplierSearchRows();
  }
  showSearchDone('查询完成，供应商价格已更新', search.isCurrent);
}

/** The last step of a search whose products are on screen. */
export async function finishTextSearch(
  search: InquirySearch,
  suppliers: Promise<SupplierAnswer> | null,
): Promise<void> {
  if (suppliers) return showSuppliers(search, suppliers);
  // No request was made although this user sees suppliers, so the mode was something other than
  // keyword.
  if (seesSuppliers()) showSupplierMessage('供应商价格只在关键词查询时显示');
  showSearchDone(done, search.isCurrent);
}

export async function searchOnServer(search: InquirySearch, context: string): Promise<void> {
  const { id, mode, query, storeId, isScan, pageSize } = search;
  const suppliers = askSuppliers(search);
  // One row more than a page tells whether others follow: with a page of 50, a reply of 51 means
  // more and 50 are kept, while a reply of 50 is the end.
  const reply = await searchProducts({ q: query, mode, store_id: storeId, limit: pageSize + 1, offset: 0 });
  if (!search.isCurrent()) return;
  const hasMore = reply.length > pageSize;
  state.marketSearchRows = withPendingSave(reply.slice(0, pageSize), storeId);
  rememberShownSearch(search);
  state.marketSearchOffset = state.marketSearchRows.length;
  // A scan offers no further pages, even where the count below still says that there are more
  // matches.
  state.marketSearchHasMore = hasMore && !isScan;
  state.marketTextSearchMode = !isScan;
  services.renderMarketSearchRows();
  showTextSearchCount(hasMore);
  enableSearchButton(true);
  noteSearchStep(done);
  if (search.opensSingle) await openUniqueInquiryResult(id, context, { complete: !hasMore });
  // Opening the product may take a while, so currency is checked once more before the status is
  // touched.
  if (search.isCurrent()) await finishTextSearch(search, suppliers);
}
