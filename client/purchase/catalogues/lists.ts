/*
 * Reads the imported price lists, settles which one is selected and fills the drop-down with them.
 * The selection lives in the shared state, so it is settled before the options are drawn and
 * before the selected list itself is loaded. A read that gives null ends the load before anything
 * is selected or drawn.
 */
import { type PdfCatalog, priceListPaths } from '../../../contract/price-lists';
import { type CurrencyTest, readFor } from '../../core/current';
import { $, html, setHtml } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { presentShop } from '../present-shop';
import { selectPdf } from './selected';
import { optionText, sayStatus, showListUnread } from './status';
import { sayInTables } from './tables';

/**
 * Each load takes the next number; a later call raises it, and the earlier one then no longer
 * counts as the newest.
 */
let loads = 0;

/** The price lists that were imported, with one of them shown. */
export async function loadPdfCatalogs(): Promise<void> {
  const load = ++loads;
  const lists = await readLists(() => load === loads);
  if (!lists) return;
  const isListed = lists.some(({ id }) => id === state.selectedPdf);
  // A selection that is still listed keeps its page of articles. Otherwise the first list takes
  // over, or null if there is none.
  selectPdf(isListed ? state.selectedPdf : (lists[0]?.id ?? null));
  showChoice(lists);
  if (!state.selectedPdf) showNone();
  await Promise.all([services.loadSkuBindings(), services.loadSelectedPdf()]);
}

async function readLists(isNewest: CurrencyTest): Promise<PdfCatalog[] | null> {
  // With a list already selected, a failed read leaves its status standing and only throws.
  const isFirst = !state.selectedPdf;
  if (isFirst) sayStatus('正在读取价格表…');
  try {
    return await readFor(presentShop, () => services.api<PdfCatalog[]>(priceListPaths.pdfCatalogs), isNewest);
  } catch (error) {
    if (isFirst) showListUnread(error, loadPdfCatalogs);
    throw error;
  }
}

function showChoice(lists: readonly PdfCatalog[]): void {
  const select = $<HTMLSelectElement>('#pdfCatalogSelect');
  const options = lists.map((list) => html`<option value="${list.id}">${optionText(list)}</option>`);
  setHtml(select, lists.length > 0 ? html`${options}` : html`<option value="">尚未导入 PDF</option>`);
  // Set after the options are there: a select can't take a value that none of them has.
  if (select) select.value = state.selectedPdf ?? '';
  // Whoever has a list comes for its articles; a form that somebody has opened stays.
  if (lists.length === 0) $('#pdfImport')?.setAttribute('open', '');
}

function showNone(): void {
  sayStatus('还没有价格表。在上面选择供应商发来的 PDF，然后按“导入并解析”。');
  sayInTables('');
}
