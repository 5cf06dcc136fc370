import { $ } from '../../core/dom';
import { isWindowsFullCatalogMode } from '../../core/host/mode';
import { state } from '../../core/state';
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
      if (scrollTop + clientHeight >= scrollHeight - pixelsLeft) void loadMoreActiveMarketProducts();
    },
    { passive: true },
  );
}

function watchEnd(end: HTMLElement): void {
  if (typeof IntersectionObserver === 'function') {
    const observer = new IntersectionObserver(
      (entries) => {
        if (entries.some(({ isIntersecting }) => isIntersecting)) void fillScreen();
      },
      { rootMargin: `${pixelsBelowWindow}px` },
    );
    /** On a tall screen the end may still be in view after a page, which the observer doesn't say again. */
    const fillScreen = async (): Promise<void> => {
      const listed = state.marketSearchRows.length;
      await loadMoreActiveMarketProducts();
      if (state.marketSearchRows.length <= listed) return;
      observer.unobserve(end);
      observer.observe(end);
    };
    observer.observe(end);
    return;
  }
  window.addEventListener(
    'scroll',
    () => {
      if (end.getBoundingClientRect().top < innerHeight + pixelsBelowWindow) void loadMoreActiveMarketProducts();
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
