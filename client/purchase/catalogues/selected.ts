import type { PdfCatalog, PdfCombo, PdfItem } from '../../../contract/price-lists';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { count } from '../../ui/numbers/amounts';
import { fileAddress, listPath } from './addresses';
import { optionText, ratePercent, showStatus } from './status';
import { sayInTables, showCombos, showItems } from './tables';

/** The price list that the page shows. */

const itemsOnPage = 20;
const pollMs = 2000;
let loads = 0;

/** Another list begins with its first page. */
export function selectPdf(id: string | null): void {
  if (state.selectedPdf === id) return;
  state.selectedPdf = id;
  state.pdfItemsOffset = 0;
}

/** Until the user has turned to another list, page or shop, or the same is read anew. */
function holdLoad(): () => boolean {
  const load = ++loads;
  const isUnchanged = holdCurrent(
    () => state.selectedPdf,
    () => state.pdfItemsOffset,
    () => services.posProductMetadataCacheKey(),
  );
  return () => load === loads && isUnchanged();
}

export async function loadSelectedPdf(): Promise<void> {
  const { selectedPdf: id } = state;
  const isCurrent = holdLoad();
  try {
    if (id) await loadList(id, isCurrent);
  } finally {
    if (isCurrent()) await loadUnboundPdfCount(isCurrent);
  }
}

async function loadList(id: string, isCurrent: () => boolean): Promise<void> {
  const list = await services.api<PdfCatalog>(listPath(id));
  if (!isCurrent()) return;
  showControls(list);
  showStatus(list);
  if (list.status === 'parsing') {
    sayInTables('正在读取这份 PDF，读完后商品会自动出现。');
    pollAgain();
    return;
  }
  const page = `offset=${state.pdfItemsOffset}&limit=${itemsOnPage + 1}`;
  const [items, combos] = await Promise.all([
    services.api<PdfItem[]>(`${listPath(id)}/items?${page}`),
    services.api<PdfCombo[]>(`${listPath(id)}/combos`),
  ]);
  if (!isCurrent()) return;
  // The last article of a page may have been bound.
  if (items.length === 0 && state.pdfItemsOffset > 0) {
    state.pdfItemsOffset = Math.max(0, state.pdfItemsOffset - itemsOnPage);
    return loadSelectedPdf();
  }
  state.pdfItemsHasNext = items.length > itemsOnPage;
  showItems(items.slice(0, itemsOnPage), list);
  showCombos(combos);
  showPage();
}

function pollAgain(): void {
  if (state.pdfPollTimer !== null) clearTimeout(state.pdfPollTimer);
  state.pdfPollTimer = window.setTimeout(() => {
    state.pdfPollTimer = null;
    // Whoever wants to know more opens the list again.
    services.loadSelectedPdf().catch(() => {});
  }, pollMs);
}

let shownPricing = '';

function showControls(list: PdfCatalog): void {
  const { id, tax_mode, tax_rate } = list;
  const source = $<HTMLAnchorElement>('#pdfSourceLink');
  if (source) source.href = fileAddress(id);
  source?.classList.remove('hidden');
  const option = $<HTMLSelectElement>('#pdfCatalogSelect')?.selectedOptions[0];
  if (option?.value === id) option.textContent = optionText(list);

  // What the user has chosen and not yet confirmed outlasts that the same list is read anew.
  const pricing = JSON.stringify([id, tax_mode, tax_rate]);
  if (pricing === shownPricing) return;
  shownPricing = pricing;
  const [mode, rate] = [$<HTMLSelectElement>('#pdfTaxMode'), $<HTMLInputElement>('#pdfTaxRate')];
  if (mode) mode.value = tax_mode;
  if (rate) rate.value = ratePercent(tax_rate);
  showTaxRate();
}

/** Only a price without taxes needs their rate. */
export function showTaxRate(): void {
  const mode = $<HTMLSelectElement>('#pdfTaxMode')?.value;
  $('#pdfTaxRateLabel')?.classList.toggle('hidden', mode !== 'excluded');
}

export function showPage(): void {
  const { pdfItemsOffset: offset } = state;
  const page = $('#pdfItemsPage');
  if (page) page.textContent = `第 ${Math.floor(offset / itemsOnPage) + 1} 页 · 每页 20 个商品`;
  const [previous, next] = ['#pdfItemsPrev', '#pdfItemsNext'].map((id) => $<HTMLButtonElement>(id));
  if (previous) previous.disabled = offset === 0;
  if (next) next.disabled = !state.pdfItemsHasNext;
}

async function loadUnboundPdfCount(isCurrent: () => boolean): Promise<void> {
  const { selectedPdf: id } = state;
  const { total } = id
    ? await services
        .api<{ total: number }>(`${listPath(id)}/unbound-count`)
        // The list itself is there: a missing number is no news.
        .catch(() => ({ total: null }))
    : { total: 0 };
  const badge = $('#pdfUnboundTotal');
  if (badge && isCurrent()) badge.textContent = total === null ? '—' : `${count(total)} 个`;
}

export async function turnItems(step: number): Promise<void> {
  if (step > 0 && !state.pdfItemsHasNext) return;
  const before = state.pdfItemsOffset;
  const offset = Math.max(0, before + step * itemsOnPage);
  state.pdfItemsOffset = offset;
  try {
    await services.loadSelectedPdf();
  } catch (error) {
    if (state.pdfItemsOffset === offset) state.pdfItemsOffset = before;
    throw error;
  }
}
