import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { provide } from '../../core/services';
import { startBatchFields } from '../batch-changes-fields/start';
import { openForProducts } from '../batch-changes-search/handed-over';
import { renderBatchList } from '../batch-changes-search/list';
import { fitNamesOnceFontsAreReady } from '../batch-changes-search/name-fitting';
import { scanBatchProducts } from '../batch-changes-search/scan';
import { batchSearchModeOf, runBatchSearchFromInput, searchBatchProducts } from '../batch-changes-search/search';
import { ensureBatchWritable } from '../batch-changes-state/scope';
import { visibleSearchInput } from '../batch-changes-state/status';
import { batch } from '../batch-changes-state/workspace';
import type { BatchPriceWorkspace } from '../services';
import { configureBatchEdit } from './editing';
import { followBatchEvents, takeBatchScan } from './events';
import { closeBatchWorkspace, openBatchWorkspace } from './opening';

/** The inquiry's search for what stands in its box; a barcode joins the list, as when it is scanned. */
async function search(): Promise<void> {
  if (!batch.active && !ensureBatchWritable()) return;
  batch.searchMode = batchSearchModeOf(inquiry.searchMode()) ?? batch.searchMode;
  const isBarcode = batch.searchMode === 'barcode' && visibleSearchInput()?.value.trim();
  await (isBarcode ? runBatchSearchFromInput() : searchBatchProducts());
}

const workspaceService: BatchPriceWorkspace = {
  configureWithValues: configureBatchEdit,
  openForProducts,
  open: openBatchWorkspace,
  close: closeBatchWorkspace,
  scan: scanBatchProducts,
  takeScan: takeBatchScan,
  isActive: () => batch.active,
  search,
  refresh: renderBatchList,
};

/** There the preview's keys are fewer, and one of them gives up what was typed. */
function arrangeForPhoneApp(): void {
  $('#batchPricePreviewDialog [data-batch-save="scan"]')?.remove();
  $('#batchPricePreviewDialog [data-batch-cancel]')?.replaceChildren('放弃修改');
}

/** Up to 50 products, found in the inquiry, changed together: their prices by a rule, other fields by value. */
export function start(): void {
  const panel = $('#priceSearch');
  const workspace = $('#batchPriceWorkspace');
  if (!panel || !workspace) return;
  provide({ openBatchWorkspace, closeBatchWorkspace, renderBatchList, scanBatchProducts });
  if (isAndroidApp()) arrangeForPhoneApp();
  startBatchFields();
  followBatchEvents(panel, workspace);
  fitNamesOnceFontsAreReady();
  window.VarnoBatchPriceWorkspace = workspaceService;
}
