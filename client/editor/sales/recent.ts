/*
 * Reads the latest sales of the product in the editor and draws them in a panel that a click
 * opens. Starting a read aborts the one before, and after the wait its outcome is drawn only if
 * request number, barcode and access scope still match what they were at the start. A scope that
 * changed meanwhile leads to one repeat. A reply that holds the whole period can also fill the
 * usual sales figures when these are still empty.
 */
import { editorPaths, productParts, type RecentSales } from '../../../contract/editor';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $, html } from '../../core/dom';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { settle } from '../opening/reads';
import { hasUsualQuantities, showUsualQuantities } from '../sales-figures/figures';
import { currentPosEditorBarcode, holdsExistingProduct, posRecentSalesOrderScope } from '../shown-product';
import { posProductSalesEnabled, salesWaitForUser } from './policy';
import { restorePosRecentSalesEditor } from './recent-document';
import { fillRecentSales, limitRecentSales, oneRow, openRecentSalesPanel, recentSalesPanel } from './recent-panel';
import { recentSaleRow, startRecentSaleRows } from './recent-rows';
import { quantitiesOfCompleteList } from './recent-rules';

/** The product's latest sales, one by one. */

const rowsInSight = 10;
const readAgain = '没有读到，收起后再打开会重新读取';

interface ReadOptions {
  throwOnError?: boolean;
  manual?: boolean;
  retryOnScopeChange?: boolean;
}

async function loadPosRecentSales(barcode: string, options: ReadOptions = {}): Promise<boolean> {
  const { throwOnError = false, manual = false, retryOnScopeChange = true } = options;
  // This comes before the abort below, so a refused call leaves a running read alone.
  if ((!manual && salesWaitForUser()) || !holdsExistingProduct()) return false;
  state.posRecentSalesController?.abort();
  const controller = new AbortController();
  state.posRecentSalesController = controller;
  // The number tells two reads of the same barcode apart; one that has been overtaken draws
  // nothing, not even its failure.
  state.posRecentSalesRequestId += 1;
  const isLatest = holdCurrent(() => state.posRecentSalesRequestId);
  const isSameScope = holdCurrent(posRecentSalesOrderScope);
  const isWanted = (): boolean =>
    isLatest() &&
    currentPosEditorBarcode() === barcode &&
    holdsExistingProduct() &&
    (manual || posProductSalesEnabled());
  fillRecentSales(oneRow('正在读取…'), '正在读取最近60天的销售记录');

  const path = editorPaths.product + encodeURIComponent(barcode) + productParts.recentSales;
  const reading = services.api<RecentSales>(path, {
    preserveDatabaseSessionOnForbidden: true,
    signal: controller.signal,
  });
  const outcome = await settle(reading);
  // A newer read may have put its own controller here, and togglePosRecentSales takes any
  // controller for a read under way.
  if (state.posRecentSalesController === controller) state.posRecentSalesController = null;
  // The access may have been renewed by the read itself.
  if (isWanted() && !isSameScope() && retryOnScopeChange) {
    // With retryOnScopeChange false a second change of scope ends in the branch below, not in an
    // endless round of reads.
    return services.loadPosRecentSales(barcode, { ...options, retryOnScopeChange: false });
  }
  if (!isWanted() || !isSameScope()) {
    // Nothing else would end the waiting.
    if (isLatest()) fillRecentSales(oneRow(readAgain));
    return false;
  }
  if ('value' in outcome) {
    renderPosRecentSales(outcome.value, barcode);
    return true;
  }
  fillRecentSales(oneRow(readAgain), `销售记录没有读到：${connectionErrorText(outcome.error)}`);
  // An outdated read never gets here: its error ends as false above, even with throwOnError.
  if (throwOnError) throw outcome.error;
  return false;
}

function renderPosRecentSales(reply: RecentSales, barcode: string): void {
  const { items, limit } = reply;
  const rows = items.map((sale, index) => recentSaleRow(sale, index, barcode));
  // Fewer items than the limit mean that nothing was cut off, so the count is a total. With a
  // limit of 50, 12 sales read as 共 12 条, but 50 only as the newest 50.
  const count = items.length < limit ? `最近60天共 ${items.length} 条` : `最新 ${items.length} 条`;
  fillRecentSales(rows.length > 0 ? html`${rows}` : oneRow('最近60天没有销售记录'), rows.length > 0 ? count : '');
  limitRecentSales(rows.length >= rowsInSight);
  const panel = recentSalesPanel();
  if (panel) panel.dataset.barcode = barcode;
  renderPosSalesFromCompleteRecent(reply, barcode);
}

/** A list that holds every sale says as much as the figures' own read, which may have failed. */
function renderPosSalesFromCompleteRecent(reply: RecentSales, barcode: string): void {
  const isOfProduct = reply.barcode === barcode && currentPosEditorBarcode() === barcode && holdsExistingProduct();
  // Quantities already on show win over those counted from this list.
  if (!isOfProduct || !posProductSalesEnabled() || hasUsualQuantities()) return;
  const quantities = quantitiesOfCompleteList(reply);
  if (!quantities) return;
  showUsualQuantities(quantities.today, quantities.last30Days);
  state.posSalesLoadedBarcode = barcode;
}

function togglePosRecentSales(): void {
  const panel = recentSalesPanel();
  if (!panel || !holdsExistingProduct()) return;
  // Asked before the panel is switched, while the class still tells what the click found.
  const isOpening = panel.classList.contains('hidden');
  openRecentSalesPanel(isOpening);
  const barcode = currentPosEditorBarcode();
  const isThere = panel.dataset.barcode === barcode || state.posRecentSalesController !== null;
  // The click is the user's own request, so manual lets it pass where automatic reading is off.
  if (isOpening && !isThere) void services.loadPosRecentSales(barcode, { manual: true });
}

export function startRecentSales(): void {
  provide({ loadPosRecentSales, restorePosRecentSalesEditor });
  $('#togglePosRecentSales')?.addEventListener('click', togglePosRecentSales);
  startRecentSaleRows();
}
