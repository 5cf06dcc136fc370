/*
 * Turns clicks, keys, scrolling and changes of connection into actions on the product table.
 * Everything starts in followRowEvents, which hangs the listeners on the table body, the document,
 * the scroller and the window. A click or key is traced from its target to the row around it, and
 * then chooses a product for a common price, opens it or marks its row. Two key handlers share the
 * document: the one for the focused row runs first, and when it takes a key the one for the whole
 * list leaves that key alone.
 */
import { connectionErrorText } from '../../core/connection-errors';
import { supplierDialogOpen } from '../../core/dom';
import {
  isAndroidFullCatalogMode,
  isAndroidOfflineProductLookup,
  isWindowsFullCatalogMode,
  isWindowsProductClient,
} from '../../core/host/mode';
import { isPanelShown } from '../../core/navigation/shown-area';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { stopEvent } from '../../core/taken-event';
import { currentTablePreferences } from '../columns/preferences-store';
import { marketTable } from '../columns/table';
import { updateWindowsProductWidths } from '../columns/widths-drag';
import { markSelectedRow, openSelectedMarketProduct, selectMarketRowByStep } from './selection';
import { scheduleAndroidMarketViewport } from './viewport-phone';
import { resultScroller, scheduleWindowsMarketViewport } from './viewport-windows';

/** Clicks and keys on the products, and the scrolling of long lists. */

const rowAround = ({ target }: Event): HTMLElement | null =>
  target instanceof Element ? target.closest<HTMLElement>('#marketSearchBody > [data-market-row]') : null;

/** Where a product is chosen for a common change of prices. */
function chosenProduct({ target }: Event): string | null {
  return target instanceof Element
    ? (target.closest('#marketSearchBody [data-batch-product]')?.getAttribute('data-batch-product') ?? null)
    : null;
}

function openProduct(barcode: string): void {
  services.openPosProductEditor(barcode).catch(showFailure);
}

/**
 * The barcode in the state is where the arrow keys count on from, so it has to change together
 * with the visible mark. A row without a barcode sets null, and the next step then starts from an
 * end of the list.
 */
function selectRow(row: HTMLElement): void {
  state.marketSelectedBarcode = row.dataset.barcode ?? null;
  markSelectedRow(row);
}

/** The mouse has just marked a text there, to copy it. */
function hasMarkedText(row: HTMLElement): boolean {
  // A collapsed selection is a mere caret and doesn't count. The anchor is where the marking
  // began, so a text marked from another row into this one doesn't hold back the click.
  const selection = getSelection();
  return selection !== null && !selection.isCollapsed && row.contains(selection.anchorNode);
}

async function handleInquiryRowClick(event: MouseEvent): Promise<void> {
  const row = rowAround(event);
  if (!row || window.VarnoBatchPriceWorkspace?.isActive()) return;
  // Letting go of the mouse after marking a text also makes a click, which would otherwise open
  // the product.
  if (hasMarkedText(row)) {
    stopEvent(event);
    return;
  }
  // In such a row a press counts just on the part that carries data-batch-product; anywhere else
  // it ends here, without opening or marking the row.
  if (row.classList.contains('batch-retail-row')) {
    const barcode = chosenProduct(event);
    if (barcode === null) return;
    stopEvent(event);
    services.toggleBatchRetailProduct(barcode);
    return;
  }
  if (isAndroidOfflineProductLookup() && (await services.tryOpenMarketProductFromTouch(row, event))) return;
  // The attribute is there only when the row was drawn as one that may be opened; without it, a
  // click that touch handling doesn't take merely marks the row.
  const barcode = row.dataset.openProduct;
  if (barcode) {
    stopEvent(event);
    selectRow(row);
    openProduct(barcode);
  } else if (!(await services.tryOpenMarketProductFromTouch(row, event))) selectRow(row);
}

/** Enter and Space do what a click would do, there where the focus is. */
function handleInquiryRowKey(event: KeyboardEvent): void {
  if (event.key !== 'Enter' && event.key !== ' ') return;
  const chosen = chosenProduct(event);
  const barcode = rowAround(event)?.dataset.barcode;
  if (chosen === null && !barcode) return;
  // Keeps Space from scrolling the page and a focused button from clicking as well. It also tells
  // handleListKey that the key is taken, so Enter doesn't open a product twice.
  event.preventDefault();
  if (chosen !== null) services.toggleBatchRetailProduct(chosen);
  else if (barcode) openProduct(barcode);
}

const usesArrows = 'input, select, textarea, [contenteditable], [role="listbox"], [role="option"], [role="slider"]';
const usesEnter = `${usesArrows}, button, a, summary, label, [role="button"], th`;
const covers = 'dialog[open], [role="dialog"][aria-modal="true"]:not(.hidden, [aria-hidden="true"])';

function listTakesKeys(): boolean {
  return isPanelShown('priceSearch') && document.querySelector(covers) === null && !supplierDialogOpen();
}

/** Arrow keys go through the products, Enter opens the chosen one, wherever the focus is. */
function handleListKey(event: KeyboardEvent): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  // An Enter that ends a word in an input method is still composing and isn't meant for the list.
  if ((!step && event.key !== 'Enter') || event.defaultPrevented || event.isComposing) return;
  if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey || !listTakesKeys()) return;
  // On a focused button, ArrowDown still moves through the list, but Enter is left to the button.
  if (event.target instanceof Element && event.target.closest(step ? usesArrows : usesEnter)) return;
  if (step) selectMarketRowByStep(step);
  // An arrow is always taken here, Enter only if a product was opened; otherwise Enter keeps its
  // usual effect.
  if (step || openSelectedMarketProduct()) event.preventDefault();
}

function scheduleWindowsViewport(): void {
  if (isWindowsFullCatalogMode()) scheduleWindowsMarketViewport();
}

function scrollerResized(): void {
  const table = marketTable();
  if (table && isWindowsProductClient()) updateWindowsProductWidths(table, currentTablePreferences());
  scheduleWindowsViewport();
}

function refreshPhoneCatalogue(): void {
  if (!isAndroidFullCatalogMode()) return;
  services.refreshAndroidCatalog().catch((error: unknown) => {
    services.showCatalogueFailure(`商品目录没有更新：${connectionErrorText(error)}`);
  });
}

/**
 * To be called once, when the table is in the page: a missing body or scroller is passed over
 * silently. A second call would add another click listener, as that function is new each time, and
 * each click would be handled twice.
 */
export function followRowEvents(): void {
  const body = document.querySelector<HTMLElement>('#marketSearchBody');
  body?.addEventListener('click', (event) => {
    handleInquiryRowClick(event).catch(showFailure);
  });
  document.addEventListener('keydown', handleInquiryRowKey);
  document.addEventListener('keydown', handleListKey);

  const scroller = resultScroller();
  scroller?.addEventListener('scroll', scheduleWindowsViewport, { passive: true });
  if (scroller) new ResizeObserver(scrollerResized).observe(scroller);
  for (const type of ['scroll', 'resize']) {
    window.addEventListener(type, scheduleAndroidMarketViewport, { passive: true });
  }
  for (const type of ['online', 'offline']) window.addEventListener(type, refreshPhoneCatalogue);
}
