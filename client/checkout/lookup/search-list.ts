/*
 * Draws the found products as a window onto a long list. Scrolling, resizing and the arrow keys
 * lead to renderSearchWindow, which takes the results from the checkout state, draws the cards
 * around the scroll position and fills the rest with empty space. Since a redraw replaces the
 * cards, the focus is carried over by a card's index in the results.
 */
import type { CheckoutCatalogProduct } from '../../../contract/checkout';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { storedDecimal } from '../../ui/numbers/stored-decimal';
import { centsOfPesos, defaultProductName } from '../cart/records';
import { formatMoney } from '../session/shown';
import { checkout } from '../state';

/** The products found by name. Thousands may match: only those in sight are drawn. */

const pitch = 80;

const listElement = (): HTMLElement | null => $('#outageProductSearchResults');

export function renderSearchWindow(): void {
  const list = listElement();
  if (!list) return;
  const results = checkout.searchResults;
  // A list without a layout has height 0; 480 then stands in for it.
  const viewport = list.clientHeight || 480;
  // One card is kept above the view and some below. Scrolled to 800 in a view of 400, places 9 to
  // 16 are drawn, of which 10 to 14 are in sight.
  const first = Math.max(0, Math.floor(list.scrollTop / pitch) - 1);
  const end = Math.min(results.length, first + Math.ceil(viewport / pitch) + 3);
  // Read before the markup is replaced, because the focused card goes with it.
  const focused = focusedIndex();
  const cards = results.slice(first, end).map((product, place) => card(product, first + place));
  setHtml(list, html`${spacer(first)}${cards}${spacer(results.length - end)}`);
  if (focused >= 0) cardAt(focused)?.focus({ preventScroll: true });
  renderRail(list, results.length * pitch, viewport);
}

/**
 * Takes the height of the cards left out, so the scroll range stays that of the whole list. This
 * holds only while a drawn card with its gap takes up the same pitch.
 */
const spacer = (cards: number): Markup => html`<div style="height: ${cards * pitch}px"></div>`;

function card(product: CheckoutCatalogProduct, index: number): Markup {
  const { name, barcode, retail_price, specification, unit, source_updated_at } = product;
  const size = [storedDecimal(specification ?? ''), unit].filter(Boolean).join(' ');
  return html`<button type="button" class="outage-search-card" data-outage-search-index="${index}">
    <span class="outage-search-card-top">
      <b class="outage-search-name">${name || defaultProductName}</b>
      <span class="outage-search-price"><small>零售价</small><b>${formatMoney(centsOfPesos(retail_price))}</b></span>
    </span>
    <span class="outage-search-card-bottom">
      <b>${size || '—'}</b><span>${barcode}</span><time>${window.VarnoUpdateTime?.format(source_updated_at)}</time>
    </span>
  </button>`;
}

function renderRail(list: HTMLElement, total: number, viewport: number): void {
  const rail = $('#outageProductSearchRail');
  const thumb = rail?.querySelector<HTMLElement>('span');
  if (!rail || !thumb) return;
  rail.hidden = total <= viewport;
  // The thumb's share of the rail is the view's share of the list, but at least 24 pixels. A view
  // of 400 on a total of 800 gives 200, and scrolled to 200 the thumb stands at 100.
  const height = Math.min(viewport, Math.max(24, (viewport * viewport) / Math.max(viewport, total)));
  const top = ((viewport - height) * list.scrollTop) / Math.max(1, total - viewport);
  thumb.style.height = `${height}px`;
  thumb.style.transform = `translateY(${top}px)`;
}

const cardAt = (index: number): HTMLElement | null =>
  listElement()?.querySelector(`[data-outage-search-index="${index}"]`) ?? null;

/** -1 for anything but a card. */
export function indexOfCard(target: EventTarget | null): number {
  // A click may land on a text inside the card, so the card is looked for upwards.
  const found = target instanceof Element ? target.closest<HTMLElement>('[data-outage-search-index]') : null;
  return Number(found?.dataset.outageSearchIndex ?? -1);
}

const focusedIndex = (): number => indexOfCard(document.activeElement);

/** Scrolls there first: cards out of sight don't exist. */
export function focusCard(index: number): void {
  const list = listElement();
  if (!list || index < 0 || index >= checkout.searchResults.length) return;
  const top = index * pitch;
  if (top < list.scrollTop) list.scrollTop = top;
  else if (top + pitch > list.scrollTop + list.clientHeight) list.scrollTop = top + pitch - list.clientHeight;
  // The scroll event would draw only in a later frame, but the card has to exist now to take the
  // focus.
  renderSearchWindow();
  cardAt(index)?.focus({ preventScroll: true });
}

export const scrollToTop = (): void => listElement()?.scrollTo({ top: 0, behavior: 'instant' });

const steps: Partial<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1, PageDown: 5, PageUp: -5 };

export function bindSearchList(): void {
  const list = listElement();
  let frame = 0;
  const draw = (): void => {
    frame = 0;
    renderSearchWindow();
  };
  list?.addEventListener(
    'scroll',
    () => {
      // Many scroll events in one frame lead to a single drawing.
      frame ||= requestAnimationFrame(draw);
    },
    { passive: true },
  );
  list?.addEventListener('keydown', (event) => {
    const step = steps[event.key];
    if (!step) return;
    event.preventDefault();
    const last = checkout.searchResults.length - 1;
    // With no card focused the index is -1, so ArrowDown leads to the first card. In an empty list
    // this comes to -1, which focusCard ignores.
    focusCard(Math.min(last, Math.max(0, focusedIndex() + step)));
  });
  const dialog = $<HTMLDialogElement>('#outageProductSearchDialog');
  dialog?.addEventListener('close', () => {
    cancelAnimationFrame(frame);
    // Without this the cancelled frame's number would remain, and scrolling would never ask for a
    // drawing again.
    frame = 0;
  });
  window.addEventListener('resize', () => {
    if (dialog?.open) renderSearchWindow();
  });
}
