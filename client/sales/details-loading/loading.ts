/*
 * Reads the lines of the chosen receipt, or one page of those that match the search, and draws
 * them with their figures and page text. loadSalesDetails chooses between the stock list, a read
 * and the idle text; readDetails runs the read and hands its result to showDetails or showFailure.
 * Shared state holds a generation number and an AbortController for the newest read, and a read
 * checks both before it draws, so one that has been replaced leaves the page alone.
 */
import { type SalesDetails, salesPaths } from '../../../contract/sales';
import { connectionErrorText, isAbortError } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { readAgainOnceConnected } from '../../ui/look/unread';
import { resetSalesDetailsIdleState, showDetailPages } from '../details/idle';
import { loadSalesDetailsSummary, resetSalesDetailsSummary } from '../details/product-sales';
import { renderSalesDetailsTable, renderSalesDetailsTableMessage } from '../details/table';
import { salesValue } from '../periods/panels';
import { salesQuery } from '../periods/query';
import type { ReadDetails } from '../published';
import { readWholeReceipt } from '../receipt-cards/reading';
import { salesCount, salesDetailsMoney } from '../session/amounts';
import { waitForSalesReportAuthorization } from '../session/authorization';
import { scrollSalesPageToStart } from '../session/list-start';
import { reportQuery } from '../session/report-query';
import { isStillAllowed, salesAccess, salesGuard, salesScope } from '../session/scope';
import { salesStatCards } from '../session/stat-cards';
import { querySortedSalesReport, salesReportSort } from '../sorting/report-sort';
import { clearStockChanges, isStockShown, loadStockChanges, selectDetailKind } from './stock-changes';

interface WantedDetails {
  readonly page: number;
  /** The same lines in another order. */
  readonly sortOnly: boolean;
  readonly pageTurn: boolean;
}

const searchText = (): string => salesValue('salesDetails', 'ProductSearch');

/** The lines of the chosen receipt, or of what is looked for. Failures are shown, not thrown. */
export async function loadSalesDetails(
  page = state.salesPages.details || 1,
  sortOnly = false,
  pageTurn = false,
): Promise<void> {
  state.salesDetailsDatesChanged = false;
  // Without a chosen receipt the search goes to the stock list that is on show. A chosen receipt
  // has sold lines, so the panel is turned back to sales first and the read goes on below.
  if (isStockShown()) {
    if (!state.selectedSalesDocument) return searchStockChanges();
    selectDetailKind('sales');
  }
  const receipt = state.selectedSalesDocument?.receiptNo;
  // A new order of the same lines isn't announced as a query. Other reads are, under page, turn
  // and receipt, and a duplicate gets the promise of the query already known instead of a second
  // read.
  const query = sortOnly ? null : reportQuery.begin('details', [page, pageTurn, receipt], salesScope());
  if (query?.duplicate) return query.promise;
  try {
    if (searchText() || receipt) await readDetails({ page, sortOnly, pageTurn });
    else resetSalesDetailsIdleState();
  } finally {
    query?.end();
  }
}

async function searchStockChanges(): Promise<void> {
  // Makes a sales read that is still under way outdated: its isNewest turns false, so its answer
  // can't be drawn over the stock list.
  state.salesDetailsGeneration = (state.salesDetailsGeneration ?? 0) + 1;
  reportQuery.cancel('details');
  const text = searchText();
  try {
    // The query is built inside the try, so fields that can't be read end as a status text. An
    // empty search passes null, which leaves just the hint.
    await loadStockChanges(text, text ? salesQuery('salesDetails', 1) : null);
  } catch (error) {
    clearStockChanges(connectionErrorText(error));
  }
}

/** What is asked for now; null when it can't be read. A receipt is the same whatever the fields say. */
function wantedNow(page: number): string | null {
  const receipt = state.selectedSalesDocument?.receiptNo;
  if (receipt) return receipt;
  try {
    return String(salesQuery('salesDetails', page));
  } catch {
    return null;
  }
}

const readPage: ReadDetails = (query, { sortInPlace, ...options }) =>
  query.has('receipt_no')
    ? services.api<SalesDetails>(`${salesPaths.receiptLines}?${query}`, options)
    : querySortedSalesReport<SalesDetails>('details', query, { ...options, sortInPlace });

async function readDetails(wanted: WantedDetails): Promise<void> {
  const generation = (state.salesDetailsGeneration ?? 0) + 1;
  state.salesDetailsGeneration = generation;
  state.salesDetailsController?.abort();
  const controller = new AbortController();
  state.salesDetailsController = controller;
  // The signal covers a read that was replaced or cancelled, the number one that was outdated by a
  // reset or a stock search.
  const isNewest = (): boolean => !controller.signal.aborted && state.salesDetailsGeneration === generation;
  // Lines on the page stay there while they are sorted or the page is turned. It must be worked
  // out before showReading, which sets the data to null.
  const isQuiet = (wanted.sortOnly || wanted.pageTurn) && state.salesDetailsData !== null;
  if (!isQuiet) showReading(wanted.page);
  try {
    await waitForSalesReportAuthorization(controller.signal);
    if (!isNewest()) return;
    const [scope, access] = [salesScope(), salesAccess()];
    const isWanted = (): boolean => isNewest() && isStillAllowed(scope, access);
    const isSameWay = holdCurrent(salesGuard);
    // A failure counts only while the guard still holds. Otherwise it becomes null, and the
    // branches below read once more under the new shop or access.
    const details = await readWanted(wanted, isQuiet, controller.signal, isWanted).catch((error: unknown) => {
      if (isSameWay()) throw error;
      return null;
    });
    if (details) showDetails(details, wanted, isQuiet);
    else if (!isNewest()) return;
    // A page that has just opened finds its way to the shop while it reads.
    else if (!isSameWay()) await readDetails(wanted);
    // Nothing else would take the place of what says that the lines are being read.
    else resetSalesDetailsIdleState('查询条件已改，请重新查询。');
  } catch (error) {
    if (isNewest() && !isAbortError(error)) showFailure(error, isQuiet);
  } finally {
    // A newer read may have put its own controller here by now, and that one must stay.
    if (state.salesDetailsController === controller) state.salesDetailsController = null;
  }
}

/** Null when they are those of another shop, another access or other fields by now. */
async function readWanted(
  { page, sortOnly }: WantedDetails,
  isQuiet: boolean,
  signal: AbortSignal,
  isWanted: () => boolean,
): Promise<SalesDetails | null> {
  // Fields that can't be read throw here, before anything is sent, and the message reaches
  // showFailure.
  const query = salesQuery('salesDetails', page);
  const asked = wantedNow(page);
  // Comparing the query as text notices a field edited during the read. For a receipt both sides
  // are its number, so edits don't matter.
  const isCurrent = (): boolean => isWanted() && wantedNow(page) === asked;
  try {
    const details = await readWholeReceipt(readPage, query, {
      preserveDatabaseSessionOnForbidden: true,
      signal,
      isCurrent,
      sortInPlace: sortOnly && isQuiet,
      orderItems: (items) => salesReportSort.sortItems('details', items),
    });
    return isCurrent() ? details : null;
  } catch (error) {
    if (isCurrent()) throw error;
    return null;
  }
}

function showReading(page: number): void {
  state.salesPages.details = page;
  state.salesDetailsData = null;
  renderSalesDetailsTableMessage('正在读取销售明细…', 'detail-loading');
  // Those of the list stay only as long as the list.
  showDetailPages('—', { isFirst: true, isLast: true });
}

function showDetails(details: SalesDetails, { pageTurn }: WantedDetails, isQuiet: boolean): void {
  const { total = 0, page, page_size: size = 50, totals } = details;
  const hasCards = window.VarnoSalesDetailCards !== undefined;
  if (!hasCards) {
    const figures = salesStatCards([
      ['行', '销售明细', salesCount(totals.line_count), '行'],
      ['$', '销售金额', salesDetailsMoney(totals.amount), ''],
    ]);
    setHtml($('#salesDetailsStats'), figures);
  }
  renderSalesDetailsTable(details);
  state.salesPages.details = page;
  reportQuery.reveal('details', isQuiet);
  if (!hasCards && !state.selectedSalesDocument) void loadSalesDetailsSummary(details, searchText());
  // 101 lines at 50 a page make 3 pages; no lines still make 1, so the text reads 1 / 1 and both
  // buttons are off.
  const pages = Math.max(1, Math.ceil(total / size));
  const text = `第 ${salesCount(page)} / ${salesCount(pages)} 页 · ${salesCount(total)} 行`;
  showDetailPages(text, { isFirst: page <= 1, isLast: page >= pages });
  if (pageTurn) scrollSalesPageToStart('details');
}

/**
 * After a quiet read the old lines stay and the notice alone tells of the failure. Otherwise the
 * message takes the place of the loading text, and figures and summary are emptied.
 */
function showFailure(error: unknown, isQuiet: boolean): void {
  const text = connectionErrorText(error);
  if (!isQuiet) {
    renderSalesDetailsTableMessage(`没有读到数据：${text}`, 'error');
    readAgainOnceConnected($('#salesDetailCards'), error, loadSalesDetails);
    $('#salesDetailsStats')?.replaceChildren();
    resetSalesDetailsSummary();
  }
  services.notice(text, true);
}
