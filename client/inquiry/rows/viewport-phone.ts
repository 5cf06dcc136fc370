/*
 * Keeps a few cards of a long list in the page and lets spacer rows hold the height of the rest. A
 * redraw picks the layout kept in `state.androidMarketViewport`, or estimates a new one, draws the
 * cards around the scroll position, measures them and writes the real heights back into that
 * layout. The spacers and the scroll position are then corrected by what the measuring changed.
 * Scrolling thus refines one shared layout step by step, until the rows or something that affects
 * card height changes.
 */
import { $ } from '../../core/dom';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { isEditorOpen } from '../../core/navigation/product-editor';
import { isPanelShown } from '../../core/navigation/shown-area';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { visibleColumnCount } from '../columns/preferences-store';
import { applyInquiryTablePreferences } from '../columns/table';
import type { AndroidMarketViewport, InquiryTablePreferences } from '../services';
import { drawRows, forgetDrawnRow } from './drawing';
import { cardSpacerRow, productRows, rowSettings } from './markup';
import { messageRows } from './message';
import { cardAt, cardWindow, estimatedCardHeight, estimatedLayout, measureCards } from './viewport';

/** The phone app holds the whole catalogue; the page itself scrolls past the cards, of which a few are drawn. */

const usualGap = 7;
/**
 * Shifts of half a pixel or less are left alone, so rounding doesn't set off another scroll.
 */
const noticeable = 0.5;

function mayDraw(): boolean {
  return (
    isAndroidFullCatalogMode() &&
    services.androidCatalogAvailable() &&
    !document.hidden &&
    isPanelShown('priceSearch') &&
    !isEditorOpen()
  );
}

/** At most one redraw a frame. */
export function scheduleAndroidMarketViewport(): void {
  // A frame number other than 0 means that a redraw is already waiting.
  if (state.androidMarketViewportFrame || !mayDraw()) return;
  state.androidMarketViewportFrame = requestAnimationFrame(() => {
    state.androidMarketViewportFrame = 0;
    // Asked again, because the page may have been hidden or the editor opened since the frame was
    // ordered.
    if (mayDraw()) renderAndroidMarketViewport();
  });
}

/**
 * Measured heights survive only while the rows are the same array and the signature is equal. A
 * new array with the same products starts from estimates again.
 */
function layoutOf(body: HTMLElement, preferences: InquiryTablePreferences, gap: number): AndroidMarketViewport {
  const { columns, bodyFontSize, showPreviewDecimals } = preferences;
  const width = body.clientWidth || innerWidth;
  const signature = JSON.stringify([width, columns, bodyFontSize, showPreviewDecimals, gap]);
  const { androidMarketViewport: known, marketDisplayRows: rows } = state;
  if (known?.rows === rows && known.signature === signature) return known;
  // The heights in a layout include the gap below the card: 7 visible columns and a gap of 7 give
  // 136 + 7 = 143.
  const estimate = estimatedCardHeight(visibleColumnCount(preferences)) + gap;
  return { rows, signature, question: shownQuestion(), ...estimatedLayout(rows.length, estimate) };
}

function shownQuestion(): string {
  const { marketSearchQuery, marketSearchMode, marketSort, marketPrimaryCategory, marketSecondaryCategory } = state;
  const categories = [marketPrimaryCategory?.code, marketSecondaryCategory?.code];
  return JSON.stringify([marketSearchQuery, marketSearchMode, marketSort, categories]);
}

/** How far down the list the screen begins: the same question answered anew leaves the same product there. */
function scrolledDown(
  scrolled: number,
  known: AndroidMarketViewport | null | undefined,
  layout: AndroidMarketViewport,
): number {
  // At the very top the list stays at the top, so products new at its beginning come into view.
  if (scrolled === 0 || !known || known === layout || known.question !== layout.question) return scrolled;
  const before = cardAt(known, scrolled);
  const now = layout.rows.findIndex(({ barcode }) => barcode === known.rows[before]?.barcode);
  // Keeps the distance into the card: 1030 scrolled with the card at 1000 becomes 1173 when the
  // card now stands at 1143.
  return now < 0 ? scrolled : (layout.offsets[now] ?? 0) + scrolled - (known.offsets[before] ?? 0);
}

/**
 * Kept apart from the layout, which an empty answer sets to null, so a new question is still
 * noticed afterwards.
 */
let drawnQuestion = '';

/** Another answer begins with its first product, below the search box that stays on the screen. */
function showListHead(): void {
  const head = $('.market-table-wrap')?.getBoundingClientRect().top ?? 0;
  const covered = ($('.inquiry-bar')?.getBoundingClientRect().bottom ?? 0) - head;
  // With the bar ending at 120 and the table beginning at -500, 620 pixels are covered and the
  // page goes back by that much. It has to be instant, since `drawCards` reads `scrollY` right
  // after.
  if (scrollY > 0 && covered > 0) scrollBy({ top: -covered, behavior: 'instant' });
}

export function renderAndroidMarketViewport(): void {
  const body = $('#marketSearchBody');
  if (!body || isEditorOpen() || window.VarnoBatchPriceWorkspace?.isActive()) return;
  const question = shownQuestion();
  if (question !== drawnQuestion) showListHead();
  drawnQuestion = question;
  if (state.marketDisplayRows.length > 0) drawCards(body);
  else drawNoCards(body);
}

function drawNoCards(body: HTMLElement): void {
  const { preferences } = rowSettings();
  state.androidMarketViewport = null;
  drawRows(body, messageRows(preferences), preferences);
  applyInquiryTablePreferences();
}

function drawCards(body: HTMLElement): void {
  // The phone's cards are opened by a tap, which looks for the product on the phone first.
  const settings = { ...rowSettings(), canOpen: false };
  // A gap of `normal` parses to NaN and counts as 0.
  const gap = Number.parseFloat(getComputedStyle(body).rowGap || String(usualGap)) || 0;
  const top = body.getBoundingClientRect().top + scrollY;
  const layout = layoutOf(body, settings.preferences, gap);
  const scrolledBefore = Math.max(0, scrollY - top);
  // Needs the previous layout, so it has to run before the new one is stored.
  const scrolled = scrolledDown(scrolledBefore, state.androidMarketViewport, layout);
  state.androidMarketViewport = layout;
  const first = cardAt(layout, scrolled);
  const anchor = layout.offsets[first] ?? 0;
  // Above the list stand the tabs and the search box.
  const visible = innerHeight - Math.max(0, top - scrollY);
  const [start, end] = cardWindow(layout, scrolled, visible);
  // A function, because measuring changes the offsets in place and the spaces are then needed
  // anew. One gap is taken off, as the body puts its own between spacer and card.
  const space = (): readonly [above: number, below: number] => {
    const { offsets, rows } = layout;
    const below = (offsets[rows.length] ?? 0) - (offsets[end] ?? 0);
    return [Math.max(0, (offsets[start] ?? 0) - gap), Math.max(0, below - gap)];
  };
  const [above, below] = space();
  const hasAbove = start > 0;
  const hasBelow = end < layout.rows.length;
  const drawn = drawRows(
    body,
    [
      ...(hasAbove ? [cardSpacerRow('top', above)] : []),
      ...layout.rows.slice(start, end).map(productRows(settings)),
      ...(hasBelow ? [cardSpacerRow('bottom', below)] : []),
    ],
    settings.preferences,
  );
  applyInquiryTablePreferences();

  const cards = drawn.slice(hasAbove ? 1 : 0, hasBelow ? -1 : undefined);
  const heights = cards.map((card) => card.getBoundingClientRect().height + gap);
  if (measureCards(layout, start, heights, gap)) {
    const spaces = space();
    resizeSpacer(hasAbove ? drawn.at(0) : undefined, spaces[0]);
    resizeSpacer(hasBelow ? drawn.at(-1) : undefined, spaces[1]);
  }
  // The card below the top of the screen stays where it is.
  const moved = scrolled - scrolledBefore + (layout.offsets[first] ?? 0) - anchor;
  // If two cards above the first visible one each turn out 20 pixels higher, its offset grows by
  // 40 and the page scrolls 40 further.
  if (scrolled > 0 && Math.abs(moved) > noticeable) {
    window.scrollTo({ left: scrollX, top: top + scrolledBefore + moved, behavior: 'instant' });
  }
}

function resizeSpacer(spacer: HTMLElement | undefined, height: number): void {
  if (!spacer) return;
  spacer.style.height = `${height}px`;
  forgetDrawnRow(spacer);
}
