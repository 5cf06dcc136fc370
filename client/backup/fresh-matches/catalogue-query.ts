import type { InquiryRow } from '../../../contract/inquiry';
import { isAndroidOfflineProductLookup, isSunmiHandheldMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { showCopyLines } from './copy-lines';
import { filterAndroidSupplierCodeRows } from './supplier-codes';

/** Shows what the present search finds in the phone's catalogue. */

const freshForMs = 30_000;

const identityOf = (category: typeof state.marketPrimaryCategory): string => category?.code || category?.name || '';

/** Names the present question, whoever answers it. */
export function androidFreshQueryKey(): string {
  return JSON.stringify([
    services.androidCatalogScope(),
    chosenStoreId(),
    state.marketSearchQuery.trim(),
    state.marketSearchMode ?? 'keyword',
    identityOf(state.marketPrimaryCategory),
    identityOf(state.marketSecondaryCategory),
  ]);
}

/** With what was saved on this phone since the list was read. */
function withSavedProducts(rows: InquiryRow[]): InquiryRow[] {
  return window.VarnoAndroidCatalogWrites?.merge(services.androidCatalogScope(), rows) ?? rows;
}

export function applyAndroidCatalogQuery(): void {
  // Both have lists of their own.
  if (state.marketSearchMode === 'sales' || isSunmiHandheldMode()) {
    services.renderMarketSearchRows();
    return;
  }
  // Without a catalogue the table already says why.
  if (services.applyInquirySimilarQuery() || !services.androidCatalogAvailable()) return;
  const catalogue = withSavedProducts(state.androidCatalogRows ?? []);
  state.androidCatalogRows = catalogue;
  const found = inChosenCategories(answers(catalogue));
  state.marketRecentMode = state.marketSearchQuery === '';
  if (found.length > 0 || !isToldMissing()) showFound(found);
  showCopyLines();
}

/** The table says which barcode was not found, and perhaps offers to create it: no list of the phone knows better. */
function isToldMissing(): boolean {
  const { inquiryMessage: message, marketSearchMode, marketSearchQuery, marketSearchRows } = state;
  const isTold = message?.kind === 'blank' && message.insteadOf === marketSearchRows;
  return isTold && marketSearchMode === 'barcode' && marketSearchQuery !== '';
}

function answers(catalogue: InquiryRow[]): InquiryRow[] {
  const { marketSearchQuery: query, marketSearchMode: mode = 'keyword' } = state;
  if (mode === 'supplier-item') return supplierItems(catalogue, query);
  const found = services.filterWindowsMarketRows(catalogue, query, mode);
  const fresh = freshAnswer();
  if (!fresh) return found;
  // The catalogue has the same products; its own records are quicker to sort.
  const barcodes = new Set(withSavedProducts(fresh).map(({ barcode }) => String(barcode)));
  return found.filter(({ barcode }) => barcodes.has(String(barcode)));
}

/** What the database has just said to the present search; null when that is too long ago. */
function freshAnswer(): InquiryRow[] | null {
  const answer = state.androidFreshResult;
  const isFresh = answer && Date.now() - answer.at < freshForMs && answer.key === androidFreshQueryKey();
  return isFresh ? answer.rows : null;
}

/** What the supplier's own list found stays, as the catalogue has it now. */
function supplierItems(catalogue: InquiryRow[], code: string): InquiryRow[] {
  const lookedUp = filterAndroidSupplierCodeRows(catalogue, code);
  if (lookedUp.length > 0) return lookedUp;
  const shown = new Map(state.marketSearchRows.map((row) => [String(row.barcode), row]));
  for (const row of catalogue) if (shown.has(String(row.barcode))) shown.set(String(row.barcode), row);
  return [...shown.values()];
}

const inChosenCategories = (rows: InquiryRow[]): InquiryRow[] =>
  state.marketPrimaryCategory ? rows.filter(services.isInChosenCategories) : rows;

function showFound(rows: InquiryRow[]): void {
  state.marketSearchRows = rows;
  const isLookedUp = Boolean(state.barcodeLookupPendingRequestId);
  if (rows.length > 0 || state.marketSearchQuery === '' || isLookedUp) services.renderMarketSearchRows();
  else if (isAnswerAwaited()) services.showInquiryMessage('reading', '手机里没有，正在查商品数据库…');
  else if (!state.androidCatalogOffline || freshAnswer()) services.renderMarketSearchRows();
  else {
    const advice = isAndroidOfflineProductLookup()
      ? '换一个关键词，或者连接商品数据库后再查。'
      : '换一个关键词再试试。';
    services.showInquiryMessage('blank', '手机备份里没有找到商品', advice);
  }
}

/** Whether the database is still being asked for the present search. */
export function isAnswerAwaited(): boolean {
  const { androidFreshAbort: request, androidFreshPendingKey: key } = state;
  return request?.signal.aborted === false && key === androidFreshQueryKey();
}
