/*
 * Asks for more products as the end of the list comes near. Two independent watchers do it, one
 * for the table's own scrolling and one for the end marker's place in the window, so the loader
 * can be called many times in a row.
 */
import { $ } from '../core/dom';
import { isWindowsFullCatalogMode } from '../core/host-mode';
import { loadMoreActiveMarketProducts } from './product-lists';

/** The next page is read while the user still has a few rows to go. */

const pixelsLeft = 180;
const pixelsBelowWindow = 160;

function watchScroller(scroller: HTMLElement): void {
  scroller.addEventListener(
    'scroll',
    () => {
      if (isWindowsFullCatalogMode()) return;
      const { scrollTop, clientHeight, scrollHeight } = scroller;
      // With 2000 pixels of content in a box of 600, this holds from a scroll position of 1220 on.
      if (scrollTop + clientHeight >= scrollHeight - pixelsLeft) loadMoreActiveMarketProducts();
    },
    { passive: true },
  );
}

function watchEnd(end: HTMLElement): void {
  if (typeof IntersectionObserver === 'function') {
    const observer = new IntersectionObserver(
      (entries) => {
        if (entries.some(({ isIntersecting }) => isIntersecting)) loadMoreActiveMarketProducts();
      },
      { rootMargin: `${pixelsBelowWindow}px` },
    );
    observer.observe(end);
    return;
  }
  // Without IntersectionObserver the same margin is checked by hand at each scroll of the window.
  window.addEventListener(
    'scroll',
    () => {
      if (end.getBoundingClientRect().top < innerHeight + pixelsBelowWindow) loadMoreActiveMarketProducts();
    },
    { passive: true },
  );
}

export function startListPaging(): void {
  const scroller = $('.market-table-wrap');
  const end = $('#marketRecentSentinel');
  if (scroller) watchScroller(scroller);
  if (end) watchEnd(end);
}
