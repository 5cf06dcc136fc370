/*
 * Reads a partly loaded list again from its first row in a chosen order and shows that page in
 * place of the rows on screen. `readInOrder` keeps the order in the shared state, where the reads
 * of further pages find it too, and serves both the newest changes and a text search. If the read
 * fails while it is still wanted, the former order returns and the rows at hand stay.
 */
import { connectionErrorText, isAbortError } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { isSunmiHandheldMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { showListStatus, tableMessage } from '../search-box/progress';
import type { InquirySort } from '../services';
import { beginPageRead, cutPage, showRecentEnd, showRecentFailure, showTextSearchCount } from './product-lists';
import { readRecentProducts, searchProducts } from './requests';

/** A list that is read page by page is put in order where all of it is, on the server; else only its first pages were. */

export const hasFurtherPages = (): boolean =>
  state.marketRecentMode ? state.marketRecentHasMore : state.marketTextSearchMode && state.marketSearchHasMore;

/** Reads the list on screen from its first row on. */
function readFirstPage(size: number, signal: AbortSignal) {
  const page = { limit: size + 1, offset: 0, ...state.marketPageOrder };
  if (state.marketRecentMode) return readRecentProducts({ store_id: chosenStoreId(), ...page }, { signal });
  const ownPage = isSunmiHandheldMode() ? services.readSunmiHandheldPage(0, size + 1) : null;
  if (ownPage) return ownPage;
  const { marketSearchQuery: q, marketSearchMode: mode = 'keyword', marketSearchStoreId: store_id } = state;
  return searchProducts({ q, mode, store_id, ...page }, { signal });
}

function showFirstPage({ page, hasMore }: ReturnType<typeof cutPage>): void {
  // Rows of the former order can't be continued in the new one, so they are replaced, not added
  // to. The offset counts the rows shown: of 51 read, 50 count, and the next page begins with the
  // one cut off.
  state.marketSearchRows = page;
  if (state.marketRecentMode) Object.assign(state, { marketRecentOffset: page.length, marketRecentHasMore: hasMore });
  else Object.assign(state, { marketSearchOffset: page.length, marketSearchHasMore: hasMore });
  services.renderMarketSearchRows();
  if (state.marketRecentMode) showRecentEnd();
  else showTextSearchCount();
}

export async function readInOrder({ key, direction }: InquirySort): Promise<void> {
  const before = state.marketPageOrder;
  // Only the language goes along, without its region: `es-PY` gives `es`.
  const { language } = new Intl.Locale(navigator.language);
  // This must be set before the read, since `readFirstPage` takes the order from the state.
  state.marketPageOrder = { sort: key, direction, language };
  const size = state.marketRecentMode ? state.marketRecentPageSize : state.marketSearchPageSize;
  const read = beginPageRead();
  const isCurrent = holdCurrent(
    () => state.marketPageRead,
    () => state.globalSearchRequestId,
    () => state.marketPageOrder,
  );
  // Until then no page follows.
  Object.assign(state, { marketRecentLoading: true, marketSearchLoading: true });
  showListStatus('正在排列全部商品…');
  try {
    const reply = await readFirstPage(size, read.signal);
    if (isCurrent()) showFirstPage(cutPage(reply, size));
  } catch (error) {
    // A read that was overtaken mustn't put its old order back over the one that now applies.
    if (!isCurrent() || isAbortError(error)) return;
    state.marketPageOrder = before;
    // This read had taken the place of the list's first one.
    if (tableMessage()) return showRecentFailure(error, true);
    services.renderMarketSearchRows();
    showListStatus(`只排列了已显示的商品：${connectionErrorText(error)}`);
  } finally {
    // Only the read still in charge clears the flags. An overtaken one would clear them while its
    // successor is reading, and scrolling could then ask for a further page too early.
    if (state.marketPageRead === read) Object.assign(state, { marketRecentLoading: false, marketSearchLoading: false });
  }
}
