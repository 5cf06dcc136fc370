/*
 * Brings the inquiry's results from the state to the screen. renderMarketSearchRows takes the rows
 * found, has rowsInOrder sort them, keeps the outcome in state.marketDisplayRows and then draws:
 * through the Windows viewport, the phone's viewport, or all rows at once. The order is fixed,
 * because the drawing reads marketDisplayRows. A message goes the same way: showInquiryMessage
 * stores it and asks for a redraw, in which a message leaves the list of products empty.
 */
import type { InquiryRow } from '../../../contract/inquiry';
import { $, type Markup } from '../../core/dom';
import { isAndroidFullCatalogMode, isSunmiHandheldMode, isWindowsFullCatalogMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { sortedInquiryRows } from '../../ui/columns/row-order';
import { currentTablePreferences } from '../columns/preferences-store';
import { ensureInquirySupplierColumns, inquiryCellReader } from '../columns/supplier-columns';
import { applyInquiryTablePreferences, showsSales } from '../columns/table';
import { salesInquiryRows } from '../sales/rows';
import { defaultInquirySort, orderAsRead } from '../search-box/box';
import { hideListLines, tableMessage } from '../search-box/progress';
import type { InquiryMessage, InquirySort } from '../services';
import { prepareCatalogue, readyCatalogue, sortedCatalogueRows } from '../sorting/catalogue';
import { drawRows } from './drawing';
import { productRows, rowSettings } from './markup';
import { messageRows } from './message';
import { renderAndroidMarketViewport } from './viewport-phone';
import { renderNewWindowsResults } from './viewport-windows';

/** Every change of the inquiry's results ends here: the rows are put in order and drawn as the host draws them. */

/** The product rows on screen, in the order of the page. */
export function renderedMarketRows(): HTMLElement[] {
  // Message and spacer rows lack data-market-row and are left out. The list is a snapshot, to be
  // asked for again after a redraw.
  return [...document.querySelectorAll<HTMLElement>('#marketSearchBody > [data-market-row]')];
}

const holdsPhoneCatalogue = (): boolean => isAndroidFullCatalogMode() && services.androidCatalogAvailable();

/** The phone's catalogue as the table orders it. */
function sortAndroidCatalogRows(rows: readonly InquiryRow[], sort?: InquirySort | null): InquiryRow[] {
  const order = sort || state.marketSort || defaultInquirySort;
  return sortedCatalogueRows(state.androidCatalogRows ?? [], rows, order, inquiryCellReader());
}

/** Before a new catalogue of the phone is shown: its first search and its order then take no time. */
export function prepareInquiryCatalogue(rows: readonly InquiryRow[]): Promise<void> {
  return readyCatalogue(rows, state.marketSort || defaultInquirySort, inquiryCellReader());
}

/**
 * The cases go from special to general: sales rows have their own order, then comes the phone's
 * catalogue, then the chosen or default sort. The result may be the very array in the state, as
 * with orderAsRead, so callers must not change it.
 */
function rowsInOrder(): InquiryRow[] {
  const { marketSearchRows: rows, marketAllRows, marketSort } = state;
  if (showsSales()) return salesInquiryRows(rows);
  if (holdsPhoneCatalogue()) return sortAndroidCatalogRows(rows);
  const sort = marketSort ?? defaultInquirySort;
  if (sort === orderAsRead) return rows;
  const read = inquiryCellReader();
  // Until the Windows catalogue is read in full, just the found rows are sorted; the way over all
  // rows needs marketAllRows to be complete.
  if (!isWindowsFullCatalogMode() || !state.marketFullReady) return sortedInquiryRows(rows, sort, read);
  prepareCatalogue(marketAllRows, currentTablePreferences().columns, read);
  return sortedCatalogueRows(marketAllRows, rows, sort, read);
}

/**
 * Rows are compared by identity: a new object with the same values makes it another list, and so
 * does the same set in another order.
 */
const isSameList = (rows: readonly InquiryRow[], others: readonly InquiryRow[]): boolean =>
  rows.length === others.length && rows.every((row, index) => row === others[index]);

function showMatchCount(): void {
  if (tableMessage()) {
    window.VarnoInquiryMatchCount?.hide();
    return;
  }
  // The count is that of the rows read so far; partial marks a text search that has more to come.
  window.VarnoInquiryMatchCount?.update({
    count: state.marketSearchRows.length,
    query: state.marketRecentMode ? '' : state.marketSearchQuery,
    partial: state.marketTextSearchMode && state.marketSearchHasMore,
  });
}

export function renderMarketSearchRows(): void {
  const workspace = window.VarnoBatchPriceWorkspace;
  // An active batch workspace takes over the whole redraw: the list in the state, the match count
  // and the batch controls are not touched here.
  if (workspace?.isActive()) {
    workspace.refresh();
    return;
  }
  if (isSunmiHandheldMode() && !tableMessage() && !services.sunmiHandheldQueryIsCurrent()) {
    services.renderSunmiHandheldIdle();
    return;
  }
  // Not waited for: the rows are drawn at once with what is known now.
  void ensureInquirySupplierColumns();
  const rows = tableMessage() ? [] : rowsInOrder();
  // The phone keeps what it has measured for as long as it is the same list.
  if (!isSameList(rows, state.marketDisplayRows)) state.marketDisplayRows = rows;
  showMatchCount();
  if (isWindowsFullCatalogMode()) renderNewWindowsResults();
  else if (holdsPhoneCatalogue()) renderAndroidMarketViewport();
  else drawEveryRow();
  services.renderBatchRetailControls();
}

export function showInquiryMessage(
  kind: InquiryMessage['kind'],
  title: string,
  explanation?: string,
  key?: Markup,
): void {
  // The message must be stored before the redraw below. It keeps the result list it stands in for,
  // so that it can be told apart from later results.
  state.inquiryMessage = { kind, title, explanation, key, insteadOf: state.marketSearchRows };
  hideListLines();
  renderMarketSearchRows();
}

function drawEveryRow(): void {
  const body = $('#marketSearchBody');
  if (!body) return;
  // Asked once and used for all rows, so that one redraw doesn't mix two sets of preferences or
  // rights.
  const settings = rowSettings();
  const rows = state.marketDisplayRows.map(productRows(settings));
  // With no products the messages are drawn in their place, so the table is never left without
  // rows.
  drawRows(body, rows.length > 0 ? rows : messageRows(settings.preferences), settings.preferences);
  applyInquiryTablePreferences();
}
