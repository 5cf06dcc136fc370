/*
 * Runs the searches of the workspace and turns their answers into the list.
 * runBatchSearchFromInput sends a barcode to the lookup, which adds one product, and other modes
 * to searchBatchProducts, which replaces the listed page. An answer reaches takePage only if the
 * workspace and the search are still the ones that asked. takePage then updates the batch state
 * before it has the list drawn.
 */
import { type InquiryRow, inquiryPaths } from '../../../contract/inquiry';
import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { connectionErrorText } from '../../core/connection-errors';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { services } from '../../core/services';
import { invalidateBatchPreview } from '../batch-changes-state/preview-validity';
import { batchScopeCurrent, ensureBatchWritable } from '../batch-changes-state/scope';
import { searchingProducts, showBatchStatus, visibleSearchInput } from '../batch-changes-state/status';
import { type BatchSearchMode, batch, batchSearchModes } from '../batch-changes-state/workspace';
import { pageSize, renderBatchList } from './list';
import { listIsSettled, lookupBatchBarcode } from './reading';

/** Whatever the inquiry's search box and categories ask for, page by page. */

/** What stands in the search box while the workspace uses it. */
const prompts: Readonly<Record<BatchSearchMode, string>> = {
  barcode: '输入条码，把商品加进列表',
  keyword: '输入商品关键词',
  internal: '输入商品内部码',
};

export const batchSearchModeOf = (name: string | undefined): BatchSearchMode | undefined =>
  batchSearchModes.find((mode) => mode === name);

export function setBatchSearchMode(wanted: BatchSearchMode): void {
  showBatchStatus('');
  // There a category goes with keywords only, and the inquiry would empty its own list with it.
  if (isAndroidFullCatalogMode() && wanted !== 'keyword') inquiry.clearSearchCategory();
  inquiry.setSearchMode(wanted);
  // Not every host offers every mode.
  batch.searchMode = batchSearchModeOf(inquiry.searchMode()) ?? wanted;
  for (const input of document.querySelectorAll<HTMLInputElement>('#windowsInquiryInput, #globalSearchInput')) {
    input.placeholder = prompts[batch.searchMode];
    input.inputMode = batch.searchMode === 'keyword' ? 'text' : 'numeric';
  }
}

const typedText = (): string => visibleSearchInput()?.value.trim() ?? '';

function takePage(rows: readonly InquiryRow[], text: string, offset: number): void {
  // With 51 rows for a page of 50 there is a next page; the extra row is cut off below and not
  // shown.
  Object.assign(batch, { lastQuery: text, pageOffset: offset, hasMore: rows.length > pageSize });
  // Products that are not chosen go with the old page, while chosen ones are kept so that a choice
  // can span several searches. Deleting from a Map while going through its keys is allowed.
  for (const barcode of batch.products.keys()) if (!batch.selected.has(barcode)) batch.products.delete(barcode);
  const found = rows.slice(0, pageSize).filter(({ barcode }) => barcode);
  // A chosen product that is found again gets its fresh data here too.
  for (const row of found) batch.products.set(String(row.barcode), row);
  batch.listed = [...new Set(found.map(({ barcode }) => String(barcode)))];
  invalidateBatchPreview();
  renderBatchList({ fromTop: true });
  showBatchStatus(rows.length > 0 ? '' : '没有找到商品，换一个词或分类再试试');
}

export async function searchBatchProducts(offset = 0): Promise<void> {
  if (listIsSettled()) return;
  const text = typedText();
  // One more than a page tells whether there is another.
  const query = new URLSearchParams({
    q: text,
    mode: batch.searchMode,
    limit: String(pageSize + 1),
    offset: String(offset),
  });
  // The inquiry may add its category to the query, so the test for an empty search has to come
  // after this.
  inquiry.searchParams(query);
  if ((!text && !query.has('category')) || !ensureBatchWritable()) return;
  if (batch.searchMode === 'keyword') services.rememberSearch(text);
  const { generation } = batch;
  batch.searchTicket += 1;
  // A later search raises the ticket, so an earlier one that answers late changes nothing, and its
  // error isn't shown either.
  const ticket = batch.searchTicket;
  const isCurrent = (): boolean => batchScopeCurrent(generation) && batch.searchTicket === ticket;
  showBatchStatus(searchingProducts);
  const storeId = inquiry.storeId();
  if (storeId) query.set('store_id', storeId);
  try {
    // With an empty box there is just a category to go by, and that is asked of another path than
    // typed text.
    const rows = await services.api<InquiryRow[]>(`${text ? inquiryPaths.search : inquiryPaths.recent}?${query}`);
    if (isCurrent()) takePage(rows, text, offset);
  } catch (error) {
    if (isCurrent()) showBatchStatus(`没有查到：${connectionErrorText(error)}`, true);
  }
}

export async function runBatchSearchFromInput(): Promise<void> {
  if (batch.busy || !batch.active || !ensureBatchWritable()) return;
  if (batch.searchMode === 'barcode') {
    const input = visibleSearchInput();
    const product = await lookupBatchBarcode(typedText());
    // It has joined the list: the box is free for the next one, or for a category.
    if (product && input?.value.trim() === String(product.barcode)) input.value = '';
    return;
  }
  // Typed text takes the place of a chosen category; with an empty box the category stays and is
  // what is searched.
  if (typedText()) inquiry.clearSearchCategory();
  await searchBatchProducts();
}
