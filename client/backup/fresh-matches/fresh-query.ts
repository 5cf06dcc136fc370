import { type InquiryRow, inquiryPaths, type ProductMatches } from '../../../contract/inquiry';
import type { Id } from '../../../contract/values';
import { type CurrencyTest, holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode, isAndroidOfflineProductLookup, isSunmiHandheldMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { InquirySearchMode } from '../../inquiry/services';
import { isAccessDenial } from '../phone-catalogue/failures';
import { androidFreshQueryKey, applyAndroidCatalogQuery, isAnswerAwaited } from './catalogue-query';
import { showLine } from './copy-lines';
import { withRows } from './rows-in-list';
import { freshMatches, fullPage } from './whole-answer';

/** The phone's list may be older than the database: each search for words is answered a second time, by the database. */

const typedQuery = (): string => $<HTMLInputElement>('#globalSearchInput')?.value.trim() ?? '';

function mayAsk(): boolean {
  const mode = state.databaseConnection?.mode;
  return (
    isAndroidFullCatalogMode() &&
    !isSunmiHandheldMode() &&
    !isAndroidOfflineProductLookup() &&
    (mode === 'lan' || mode === 'remote')
  );
}

function readWholeShop(): void {
  services.loadAndroidOnlineCatalog({ force: true, background: true }).catch(() => {
    // The copy stays on screen, and says how old it is.
  });
}

interface Question {
  query: string;
  mode: InquirySearchMode;
  key: string;
  signal: AbortSignal;
  requestId: number;
  isCurrent: CurrencyTest;
}

/** Takes the place of the question before it. */
function beginQuestion(query: string, mode: InquirySearchMode): Question {
  state.androidFreshAbort?.abort();
  const abort = new AbortController();
  const { signal } = abort;
  const key = androidFreshQueryKey();
  Object.assign(state, { androidFreshAbort: abort, androidFreshPendingKey: key });
  const isSame = holdCurrent(
    androidFreshQueryKey,
    services.androidCatalogIdentity,
    () => state.globalSearchRequestId,
    () => state.databaseConnection?.mode,
    typedQuery,
  );
  const isCurrent = (): boolean => !signal.aborted && isSame() && !document.hidden && !isAndroidOfflineProductLookup();
  return { query, mode, key, signal, requestId: state.globalSearchRequestId ?? 0, isCurrent };
}

/** More than these take longer to read page by page than the whole shop at once. */
const mostMatches = 2000;

export function startAndroidFreshQuery(): Promise<boolean> | undefined {
  const { marketSearchQuery, marketSearchMode: mode = 'keyword' } = state;
  const query = marketSearchQuery.trim();
  if (!mayAsk() || !query || (mode !== 'keyword' && mode !== 'internal')) return undefined;
  if (state.marketSearchRows.length > mostMatches) {
    if (state.androidCatalogPreview) readWholeShop();
    return undefined;
  }
  const question = beginQuestion(query, mode);
  if (!services.hasActiveAndroidMissingProductPrompt()) showLine('#globalSearchStatus', '');
  // Until the database has answered nobody knows that there is no such product.
  if (state.marketSearchRows.length === 0) applyAndroidCatalogQuery();
  return ask(question).finally(() => {
    if (state.androidFreshAbort?.signal === question.signal) state.androidFreshAbort = null;
  });
}

async function ask(question: Question): Promise<boolean> {
  const { query, mode, signal, isCurrent } = question;
  const request = (offset: number, snapshotId: Id): Promise<ProductMatches> => {
    const page = { q: query, mode, offset: String(offset), limit: String(fullPage), snapshot_id: snapshotId };
    const address = `${inquiryPaths.matches}?${services.applyProductCategoryParams(new URLSearchParams(page))}`;
    return services.api(address, { signal, preserveDatabaseSessionOnForbidden: true });
  };
  try {
    return await freshMatches({ request, current: isCurrent, onResult: (rows) => takeOver(rows, question) });
  } catch (error) {
    if (!isCurrent()) return false;
    showFailure();
    // Who may not see the products any more must not go on with the copy of them either.
    if (isAccessDenial(error)) readWholeShop();
    return false;
  }
}

function takeOver(rows: InquiryRow[], { key, requestId }: Question): void {
  const fresh = new Map(rows.map((row) => [String(row.barcode), row]));
  state.androidCatalogRows = withRows(state.androidCatalogRows ?? [], fresh, (listed, row) =>
    saysTheSame(listed, row) ? listed : { ...listed, ...row },
  );
  state.androidFreshPendingKey = null;
  state.androidFreshResult = { key, rows, at: Date.now() };
  state.marketTextSearchMode = false;
  applyAndroidCatalogQuery();
  services.finishInquirySearchProgress(requestId);
}

/** A product that hasn't changed stays the same record, and its place on screen what it was. */
function saysTheSame(listed: InquiryRow, fresh: InquiryRow): boolean {
  return Object.entries(fresh).every(([field, value]) => Reflect.get(listed, field) === value);
}

function showFailure(): void {
  if (state.marketSearchRows.length > 0) {
    showLine('#globalSearchStatus', '最新商品没有查到，现在显示的是手机里的商品。');
  } else {
    services.showInquiryMessage('failed', '手机里没有找到，商品数据库也没有答复', '请检查连接后再查一次。');
  }
}

export function resumeAndroidFreshQuery(): void {
  const { androidFreshPendingKey: pending, marketSearchQuery } = state;
  if (!pending || document.hidden) return;
  if (pending !== androidFreshQueryKey()) {
    state.androidFreshPendingKey = null;
    return;
  }
  if (isAnswerAwaited() || !services.canUseSelectedDatabaseRead()) return;
  if (typedQuery() === marketSearchQuery.trim()) void startAndroidFreshQuery();
}
