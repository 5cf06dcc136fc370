/*
 * Here the terminal's question is identified, checked, cancelled and cleared. A question belongs
 * to the scope noted when it began, so a list is valid just as long as that scope is the present
 * one. Cancelling ends the terminal's own question, clearing also empties the lists and stops the
 * catalogue's reads, and the idle message takes their place.
 */
import { isSunmiHandheldMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { resetMarketTextSearchPaging } from '../lists/product-lists';
import { takeOverInquiry } from '../search-box/progress';

/** What the terminal shows: the answer to its user's last question, and nothing before the first. */

const identityOf = (category: typeof state.marketPrimaryCategory): string => category?.code || category?.name || '';

export function sunmiHandheldCategoryKey(): string {
  // The code identifies a category, or its name if it has no code. Main category B alone gives
  // ["B",""].
  return JSON.stringify([identityOf(state.marketPrimaryCategory), identityOf(state.marketSecondaryCategory)]);
}

/** Another account, store or right has asked nothing yet. */
export function sunmiHandheldQueryIsCurrent(): boolean {
  if (state.sunmiHandheldScope !== services.androidCatalogScope()) return false;
  // Words are a question by themselves; without them the chosen category must be the one that was
  // asked for.
  if (state.marketSearchQuery.trim()) return true;
  return state.marketPrimaryCategory !== null && state.sunmiHandheldCategoryQuery?.key === sunmiHandheldCategoryKey();
}

export function renderSunmiHandheldIdle(): void {
  Object.assign(state, { marketSearchRows: [], marketDisplayRows: [], marketSearchHasMore: false });
  state.marketRecentMode = false;
  services.showInquiryMessage('blank', '扫条码，或输入名称查询', '查到的商品和价格显示在这里。');
}

export function cancelSunmiHandheldQuery(): void {
  state.sunmiHandheldAbort?.abort();
  state.sunmiHandheldCategoryQuery = null;
  state.sunmiHandheldScope = services.androidCatalogScope();
}

export function clearSunmiHandheldInquiry(): void {
  cancelSunmiHandheldQuery();
  state.androidCatalogAbort?.abort();
  state.androidFreshAbort?.abort();
  state.androidCatalogGeneration = (state.androidCatalogGeneration ?? 0) + 1;
  takeOverInquiry();
  resetMarketTextSearchPaging();
  Object.assign(state, { androidCatalogRows: [], androidCatalogLoaded: false, androidFreshResult: null });
  // The scope is reset after cancelSunmiHandheldQuery, which notes the present one and would
  // otherwise put it back.
  Object.assign(state, { marketSearchRows: [], marketDisplayRows: [], sunmiHandheldScope: '' });
  if (isSunmiHandheldMode()) renderSunmiHandheldIdle();
}
