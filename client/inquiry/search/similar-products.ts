import { type InquiryRow, inquiryPaths, type SimilarProducts } from '../../../contract/inquiry';
import { isAndroidOfflineProductLookup } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { count } from '../../ui/numbers/amounts';
import { isInChosenCategories } from '../categories/filter';
import { hide, typedQuery } from '../search-box/box';
import { inquirySearchMode } from '../search-box/modes';
import { showSearchStatus } from '../search-box/progress';

/** Products that share a similar code have their prices changed together. They are shown all or not at all. */

/** Reads the products behind the code and shows them; the answer to an older question is dropped. */
export async function loadInquirySimilarProducts(code: string, storeId: string, requestId: number): Promise<void> {
  const scope = services.posProductMetadataCacheKey();
  const isCurrent = (): boolean =>
    !services.usingChosenDatabaseBackup() &&
    !isAndroidOfflineProductLookup() &&
    state.globalSearchRequestId === requestId &&
    services.posProductMetadataCacheKey() === scope &&
    inquirySearchMode() === 'similar' &&
    chosenStoreId() === storeId &&
    typedQuery() === code;
  const reply = await services.api<Partial<SimilarProducts> | null>(
    `${inquiryPaths.similarProducts}?${new URLSearchParams({ code })}`,
  );
  if (!isCurrent()) return;
  const items = reply?.items;
  if (!Array.isArray(items) || Number(reply?.total) !== items.length) {
    throw new Error('价格联动商品资料未完整返回，请重新查询');
  }
  const rows = items.map(
    (item): InquiryRow => ({
      ...item,
      source_row: item.source_row ?? Number(item.id),
      source_updated_at: item.source_updated_at || item.updated_at,
    }),
  );
  Object.assign(state, { marketSearchQuery: code, marketSearchMode: 'similar', marketSearchStoreId: storeId });
  state.inquirySimilarProducts = { scope, query: code, rows };
  state.marketSearchHasMore = false;
  applyInquirySimilarQuery();
  showSearchStatus(`价格联动码 ${code}：${count(rows.length)} 件商品`);
  hide('#marketRecentStatus');
}

/** The products behind the code that is shown, unless they belong to another database. */
function shownSet(): readonly InquiryRow[] {
  const set = state.inquirySimilarProducts;
  const isValid = set?.scope === services.posProductMetadataCacheKey() && set.query === state.marketSearchQuery;
  return set && isValid ? set.rows : [];
}

/** In the similar-products view draws that view and answers true. */
export function applyInquirySimilarQuery(): boolean {
  if (state.marketSearchMode !== 'similar') return false;
  state.marketSearchRows = shownSet().filter(isInChosenCategories);
  state.marketRecentMode = false;
  services.renderMarketSearchRows();
  return true;
}
