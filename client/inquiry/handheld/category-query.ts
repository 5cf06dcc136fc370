/*
 * The products of a category, narrowed by words if there are any, are read a page at a time from
 * the database or from the phone's copy. A run takes over the inquiry, notes its question in
 * state, makes sure of the access, and shows the first page; later pages come through
 * readSunmiHandheldPage and rely on that noted question. After each wait the question is compared
 * with what the user wants now, and an outdated answer is dropped. When the database is back, the
 * list taken from the copy is replaced by a fresh one.
 */
import { type InquiryRow, longestProductPage } from '../../../contract/inquiry';
import { connectionErrorText, isAbortError } from '../../core/connection-errors';
import { type CurrencyTest, holdCurrent } from '../../core/current';
import { isAndroidOfflineProductLookup, isSunmiHandheldMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { cutPage, resetMarketTextSearchPaging, showTextSearchCount } from '../lists/product-lists';
import { readRecentProducts, searchProducts } from '../lists/requests';
import { defaultInquirySort, orderAsRead, typedQuery } from '../search-box/box';
import { rememberShownSearch } from '../search-box/current-search';
import { inquirySearchMode } from '../search-box/modes';
import { showListStatus, tableMessage, takeOverInquiry } from '../search-box/progress';
import { findCategoryInCopy, readCopyPage } from './copy';
import {
  cancelSunmiHandheldQuery,
  clearSunmiHandheldInquiry,
  renderSunmiHandheldIdle,
  sunmiHandheldCategoryKey,
  sunmiHandheldQueryIsCurrent,
} from './list';

/** The terminal holds no list of the shop: it asks for the products of a category, page by page. */

/** The user still wants these words in these categories. */
function holdQuestion(words: string): CurrencyTest {
  // The test fails as soon as the request number, the scope or the chosen categories change, and
  // below also when the mode or the words in the box do.
  const isSame = holdCurrent(
    () => state.globalSearchRequestId,
    () => services.androidCatalogScope(),
    sunmiHandheldCategoryKey,
  );
  return () => isSame() && isSunmiHandheldMode() && typedQuery() === words && inquirySearchMode() === 'keyword';
}

export async function runSunmiHandheldCategoryQuery({ query = '' } = {}): Promise<boolean> {
  // Without a main category there is nothing to ask for, so the terminal is cleared.
  if (!state.marketPrimaryCategory) {
    clearSunmiHandheldInquiry();
    return false;
  }
  const words = query.trim();
  const id = takeOverInquiry();
  const isCurrent = holdQuestion(words);
  // Held apart from the full test, so that a change of scope can be told from a change of mind.
  const isSameScope = holdCurrent(() => services.androidCatalogScope());
  beginList(words);
  try {
    await services.ensureInquiryDatabaseAccess();
    const isAnswered = isCurrent() && (await readFirstPage(isCurrent));
    // The user is still waiting if no other inquiry took over and the box has the same words. If
    // the scope alone changed, the question is put again under the new one.
    const isWaiting = state.globalSearchRequestId === id && typedQuery() === words;
    if (isAnswered || !isWaiting || isSameScope()) return isAnswered;
    // What the terminal learns of its rights as it connects put an end to the question, not to the user's wish.
    return await runSunmiHandheldCategoryQuery({ query });
  } finally {
    // Whoever typed on has given up his question.
    if (state.globalSearchRequestId === id && tableMessage()?.kind === 'reading') renderSunmiHandheldIdle();
  }
}

function beginList(words: string): void {
  // This must come before the new question is noted, because it aborts the old read and sets the
  // noted question to null.
  cancelSunmiHandheldQuery();
  resetMarketTextSearchPaging();
  rememberShownSearch({ query: words, mode: 'keyword', storeId: chosenStoreId() });
  state.sunmiHandheldCategoryQuery = { key: sunmiHandheldCategoryKey(), query: words };
  state.marketRecentMode = false;
  // Rows from the copy stay in the order they were read; those from the database take the default
  // sort.
  state.marketSort = isAndroidOfflineProductLookup() ? orderAsRead : defaultInquirySort;
  state.marketSearchRows = [];
  services.showInquiryMessage('reading', '正在读取这个分类…');
}

function showFirstPage({ page, hasMore }: ReturnType<typeof cutPage>): void {
  Object.assign(state, { marketSearchRows: page, marketSearchOffset: page.length, marketSearchHasMore: hasMore });
  state.marketTextSearchMode = true;
  services.renderMarketSearchRows();
  showTextSearchCount();
}

async function readFirstPage(isCurrent: CurrencyTest): Promise<boolean> {
  const { marketSearchPageSize: size } = state;
  try {
    // One row more than a page is asked for: with pages of 50, a 51st row shows that there are
    // more and is not itself shown.
    const rows = await fetchSunmiHandheldCategoryPage(0, size + 1);
    if (isCurrent()) showFirstPage(cutPage(rows, size));
    return isCurrent();
  } catch (error) {
    // A question that was given up or aborted ends silently; the notice is for failures the user
    // is still waiting on.
    if (!isCurrent() || isAbortError(error)) return false;
    state.sunmiHandheldScope = '';
    renderSunmiHandheldIdle();
    services.notice(`分类商品没有读取成功：${connectionErrorText(error)}`, true);
    return false;
  }
}

async function fetchSunmiHandheldCategoryPage(offset: number, limit: number): Promise<InquiryRow[]> {
  const question = state.sunmiHandheldCategoryQuery;
  // A later page of a category that is no longer chosen must not be added to the list.
  if (!question || question.key !== sunmiHandheldCategoryKey()) throw new Error('请重新选择分类。');
  const { query: words } = question;
  const isSame = holdQuestion(words);
  const requireCurrent = (): void => {
    // The question is compared as an object too: asking the same category and words again makes a
    // new one, and pages of the old one no longer count.
    const isCurrent = isSame() && state.sunmiHandheldCategoryQuery === question;
    if (!isCurrent) throw new DOMException('查询已切换', 'AbortError');
  };
  // The copy is searched in many steps and gets the test to run between them; the database is
  // asked once, so the test after the answer is enough.
  const rows = isAndroidOfflineProductLookup()
    ? await findCategoryInCopy(words, offset, limit, requireCurrent)
    : await readFromDatabase(words, offset, limit);
  requireCurrent();
  return rows;
}

function readFromDatabase(words: string, offset: number, limit: number): Promise<InquiryRow[]> {
  const abort = new AbortController();
  // Kept in state so that cancelSunmiHandheldQuery can abort this read from outside.
  state.sunmiHandheldAbort = abort;
  const page = { store_id: chosenStoreId(), limit, offset, ...state.marketPageOrder };
  const { signal } = abort;
  return words
    ? searchProducts({ ...page, q: words, mode: 'keyword' }, { signal })
    : readRecentProducts(page, { signal });
}

export function leaveSunmiHandheldCopy(): void {
  services.markDatabaseBackupRecovered();
  // A barcode would open its product out of the blue.
  if (inquirySearchMode() === 'keyword' && sunmiHandheldQueryIsCurrent()) void readListAnew();
  else clearSunmiHandheldInquiry();
}

/** As far as it is on screen, so that the user keeps his place in it; after some hundreds its next page follows. */
async function readListAnew(): Promise<void> {
  const words = state.marketSearchQuery.trim();
  const isCurrent = holdQuestion(words);
  const shown = Math.max(state.marketSearchRows.length, state.marketSearchPageSize);
  // With 150 rows on screen and pages of 50, 151 are asked for. The cap leaves room for the one
  // extra row within the longest page allowed.
  const size = Math.min(shown, longestProductPage - 1);
  try {
    const rows = await readFromDatabase(words, 0, size + 1);
    if (!isCurrent()) return;
    state.marketSort = defaultInquirySort;
    showFirstPage(cutPage(rows, size));
  } catch {
    // The rows from the copy stay on screen when the fresh read fails, and the status says so.
    if (isCurrent()) showListStatus('最新商品没有查到，现在显示的是手机里的商品。');
  }
}

export function readSunmiHandheldPage(offset: number, limit: number): Promise<InquiryRow[]> | null {
  // A noted category question goes first. Null tells the caller that there is nothing to read in
  // this way.
  if (state.sunmiHandheldCategoryQuery) return fetchSunmiHandheldCategoryPage(offset, limit);
  return isAndroidOfflineProductLookup() ? readCopyPage(state.marketSearchQuery, offset, limit) : null;
}
