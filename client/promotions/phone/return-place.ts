/*
 * Notes the scroll offsets inside and around a host element at the moment of the call, and can put
 * them back later. Offsets alone miss their aim when content above a card has grown or shrunk, so
 * the card with the given activity id is then moved to its former height in the window. Nothing
 * moves unless the host is shown at that time.
 */
import type { Id } from '../../../contract/values';

/** Where the screen stood behind an editor. What is drawn anew meanwhile, such as the list after a save, moves. */

type Scrolled = readonly [element: Element, top: number, left: number];

function scrolledAround(host: HTMLElement): Scrolled[] {
  const around = [...host.querySelectorAll('*'), host];
  for (let outer = host.parentElement; outer; outer = outer.parentElement) around.push(outer);
  // Elements at 0 in both directions are not noted, so restoring leaves them as they are.
  return around.flatMap((element): Scrolled[] => {
    const { scrollTop, scrollLeft } = element;
    return scrollTop || scrollLeft ? [[element, scrollTop, scrollLeft]] : [];
  });
}

const isShown = (host: HTMLElement): boolean =>
  host instanceof HTMLDialogElement ? host.open : host.isConnected && host.classList.contains('active');

function scrollerOf(element: Element): Element | null {
  for (let outer = element.parentElement; outer; outer = outer.parentElement) {
    const isTaller = outer.scrollHeight > outer.clientHeight + 1;
    if (isTaller && /auto|scroll|overlay/.test(getComputedStyle(outer).overflowY)) return outer;
  }
  return document.scrollingElement;
}

interface ReturnPlace {
  /** Scrolls everything back, and the edited activity to where it was seen. */
  restore(): void;
}

export function rememberPlace(host: HTMLElement, ruleId?: Id): ReturnPlace {
  const scrolled = scrolledAround(host);
  const card = (): HTMLElement | undefined =>
    [...host.querySelectorAll<HTMLElement>('[data-promotion-id]')].find(
      ({ dataset }) => dataset.promotionId === ruleId,
    );
  const cardTop = topOf(card());

  const alignCard = (): void => {
    const present = card();
    if (!present || cardTop === null || !isShown(host)) return;
    // A card seen at 300 that now stands at 420 gives 120, and scrolling down by 120 brings it
    // back to 300.
    const distance = present.getBoundingClientRect().top - cardTop;
    if (Math.abs(distance) > 1) scrollerOf(present)?.scrollBy({ top: distance, behavior: 'instant' });
  };
  return {
    restore() {
      if (!isShown(host)) return;
      for (const [element, top, left] of scrolled) element.scrollTo({ top, left, behavior: 'instant' });
      alignCard();
      // Measured once more in the next frame, for layout that changes after this call; a card
      // within 1 pixel stays put.
      requestAnimationFrame(alignCard);
    },
  };
}

/** The list may have noted it at the press. */
function topOf(card: HTMLElement | undefined): number | null {
  if (!card) return null;
  const { previewReturnTop } = card.dataset;
  // Deleted once read, so that a later call measures the card anew.
  delete card.dataset.previewReturnTop;
  return previewReturnTop === undefined ? card.getBoundingClientRect().top : Number(previewReturnTop);
}
