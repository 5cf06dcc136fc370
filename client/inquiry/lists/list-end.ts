import { $ } from '../../core/dom';
import { isWindowsFullCatalogMode } from '../../core/host/mode';
import { errorStatus } from '../../core/requests/error';

/** The next page is read while the user still has a few rows to go. */

const pixelsLeft = 180;
const pixelsBelowWindow = 160;
const againAfterMs = 5000;

const listEnd = (): HTMLElement | null => $('#marketRecentSentinel');

let observer: IntersectionObserver | null = null;

/**
 * Says whether another page follows. The observer tells only of changes: the end may have come into view while no page
 * could be asked for, or may still be there after one.
 */
export function showListEnd(hasMore: boolean): void {
  const end = listEnd();
  end?.classList.toggle('hidden', !hasMore);
  if (!end || !hasMore) return;
  observer?.unobserve(end);
  observer?.observe(end);
}

let again: ReturnType<typeof setTimeout> | undefined;

/**
 * A page got lost on its way: whoever still stands at the end then needn't scroll up and down for another try. A refusal
 * would only be heard once more.
 */
export function readOnLater(error: unknown): void {
  clearTimeout(again);
  const status = errorStatus(error);
  if (status >= 400 && status < 500) return;
  again = setTimeout(() => {
    if (listEnd()?.classList.contains('hidden') === false) showListEnd(true);
  }, againAfterMs);
}

function watchScroller(scroller: HTMLElement, readOn: () => void): void {
  scroller.addEventListener(
    'scroll',
    () => {
      if (isWindowsFullCatalogMode()) return;
      const { scrollTop, clientHeight, scrollHeight } = scroller;
      if (scrollTop + clientHeight >= scrollHeight - pixelsLeft) readOn();
    },
    { passive: true },
  );
}

function watchEnd(end: HTMLElement, readOn: () => void): void {
  if (typeof IntersectionObserver === 'function') {
    observer?.disconnect();
    observer = new IntersectionObserver(
      (entries) => {
        if (entries.some(({ isIntersecting }) => isIntersecting)) readOn();
      },
      { rootMargin: `${pixelsBelowWindow}px` },
    );
    observer.observe(end);
    return;
  }
  window.addEventListener(
    'scroll',
    () => {
      if (end.getBoundingClientRect().top < innerHeight + pixelsBelowWindow) readOn();
    },
    { passive: true },
  );
}

/** `readOn` is called again and again while the end is near. */
export function startListPaging(readOn: () => void): void {
  const scroller = $('.market-table-wrap');
  const end = listEnd();
  if (scroller) watchScroller(scroller, readOn);
  if (end) watchEnd(end, readOn);
}
