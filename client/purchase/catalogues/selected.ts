import type { PdfCatalog, PdfCombo, PdfItem } from '../../../contract/price-lists';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { count } from '../../ui/numbers/amounts';
import { presentShop } from '../present-shop';
import { fileAddress, listPath } from './addresses';
import { optionText, ratePercent, sayStatus, showListUnread, showStatus } from './status';
import { sayInTables, showCombos, showItems } from './tables';

/** The price list that the page shows. */

const itemsOnPage = 20;
const pollMs = 2000;
let loads = 0;
/** Whose taxes and articles stand on the page. */
let shown: string | null = null;

/** What can be chosen for the list is its own, and not what stands there of the one before. */
export const isSelectedShown = (): boolean => shown !== null && shown === state.selectedPdf;

/** Another list begins with its first page. */
export function selectPdf(id: string | null): void {
  if (state.selectedPdf === id) return;
  state.selectedPdf = id;
  state.pdfItemsOffset = 0;
}

/** Until the user has turned to another list or page, or the same is read anew. */
function holdLoad(): () => boolean {
  const load = ++loads;
  const isUnchanged = holdCurrent(
    () => state.selectedPdf,
    () => state.pdfItemsOffset,
  );
  return () => load === loads && isUnchanged();
}

export async function loadSelectedPdf(): Promise<void> {
  const { selectedPdf: id } = state;
  const isNewest = holdLoad();
  const isSameShop = holdCurrent(presentShop);
  const isCurrent = (): boolean => isNewest() && isSameShop();
  if (id !== shown) leaveShownList(id);
  try {
    if (id) await loadList(id, isCurrent);
  } catch (error) {
    if (isCurrent()) {
      if (id !== shown) showListUnread(error, loadSelectedPdf);
      throw error;
    }
  } finally {
    if (isCurrent()) await loadUnboundPdfCount(isCurrent);
  }
  // The list that was asked for may be another shop's.
  if (isNewest() && !isSameShop()) await services.loadPdfCatalogs();
}

/** Its articles must not stand below the next one's name, least of all may its taxes be confirmed for that one. */
function leaveShownList(next: string | null): void {
  shown = null;
  openPricing(false);
  $('#pdfSourceLink')?.classList.add('hidden');
  state.pdfItemsHasNext = false;
  showPage();
  if (!next) return;
  sayStatus('正在读取价格表…');
  sayInTables('');
}

function openPricing(isOpen: boolean): void {
  for (const control of ['#pdfTaxMode', '#pdfTaxRate', '#pdfSavePricing']) {
    $(control)?.toggleAttribute('disabled', !isOpen);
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
    services.loadSelectedPdf().catch((error: unknown) => {
      // The page has said that the articles come by themselves: a line that was gone for a moment mustn't end that.
      if (errorStatus(error) === 0 || errorStatus(error) >= 500) pollAgain();
    });
  }, pollMs);
}

let shownPricing = '';

function showControls(list: PdfCatalog): void {
  const { id, tax_mode, tax_rate } = list;
  shown = id;
  openPricing(true);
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
