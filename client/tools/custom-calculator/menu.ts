/*
 * Keeps one menu open under a header of the table, in its place and reachable by keyboard. The
 * menu is a child of the body and not of the table, so it has to follow its header through
 * scrolling, resizing and redrawing. The variable open holds the whole state, and the listeners
 * live as long as its AbortController is not aborted. Headers are looked up by column id whenever
 * they are needed, because a redrawn table may have new ones.
 */
import { needsRoom, placeMenu } from './menu-place';
import { tableElement } from './table';

/** The menu under a column's header: at most one is open. */
interface Menu {
  readonly column: string;
  readonly panel: HTMLElement;
  readonly closing: AbortController;
}

let open: Menu | null = null;

export const headerOf = (column: string): HTMLElement | null =>
  tableElement()?.querySelector(`th[data-column="${CSS.escape(column)}"] > button`) ?? null;

export const openColumn = (): string | null => open?.column ?? null;

/**
 * The visual viewport shrinks with the phone's keyboard: a height of 500 scrolled down by 120 ends
 * at 620.
 */
function visibleBottom(): number {
  const { offsetTop = 0, height = innerHeight } = visualViewport ?? {};
  return offsetTop + height;
}

function place(): void {
  const header = open && headerOf(open.column);
  // A header that is gone, as after its column was deleted, takes the menu with it.
  if (!open || !header) {
    closeMenu();
    return;
  }
  const { left, top, maxHeight } = placeMenu(header.getBoundingClientRect(), innerWidth, visibleBottom());
  Object.assign(open.panel.style, { left: `${left}px`, top: `${top}px`, maxHeight: `${maxHeight}px` });
}

/** Only when the room changes: somebody who scrolls the header away isn't pulled back. */
function makeRoom(): void {
  const header = open && headerOf(open.column);
  if (open && header && needsRoom(header.getBoundingClientRect(), visibleBottom(), open.panel.scrollHeight))
    header.scrollIntoView({ block: 'center' });
  place();
  // With what is said below it
  open?.panel.querySelector('.field:focus-within')?.scrollIntoView({ block: 'nearest' });
}

/** True when there was one. */
export function closeMenu(): boolean {
  if (!open) return false;
  const { column, panel, closing } = open;
  // Cleared before the focus moves, so that a second call in the meantime finds nothing to close.
  open = null;
  closing.abort();
  const header = headerOf(column);
  if (header) header.ariaExpanded = 'false';
  // The keyboard's place is where the menu was opened.
  if (panel.contains(document.activeElement)) header?.focus({ preventScroll: true });
  // Removed last: taking the panel out would drop the focus, and the check above could no longer
  // tell that it was inside.
  panel.remove();
  return true;
}

function pressedKey(event: KeyboardEvent): void {
  if (event.key === 'Escape') {
    event.preventDefault();
    event.stopPropagation();
    closeMenu();
    return;
  }
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
  const { activeElement } = document;
  if (!step || !open || !(activeElement instanceof HTMLElement) || !open.panel.contains(activeElement)) return;
  event.preventDefault();
  const items = [...open.panel.querySelectorAll<HTMLElement>('button, input')];
  // Past either end there is no item, and the focus stays.
  items[items.indexOf(activeElement) + step]?.focus();
}

export function openMenu(column: string, panel: HTMLElement): void {
  closeMenu();
  const header = headerOf(column);
  if (!header) return;
  header.ariaExpanded = 'true';
  const closing = new AbortController();
  open = { column, panel, closing };
  // Before makeRoom, which measures the panel: outside the document its height would be 0.
  document.body.append(panel);
  makeRoom();

  const capture = { capture: true, signal: closing.signal };
  for (const view of [window, visualViewport]) view?.addEventListener('resize', makeRoom, capture);
  visualViewport?.addEventListener('scroll', place, capture);
  // Scroll events don't bubble, so capturing is what lets the document hear those of inner boxes.
  // The panel's own scrolling doesn't move it.
  document.addEventListener('scroll', ({ target }) => target !== panel && place(), capture);
  document.addEventListener('keydown', pressedKey, capture);
  document.addEventListener(
    'pointerdown',
    ({ target }) => {
      // The header counts as inside. Otherwise the press would close the menu and the click after
      // it would open it again, instead of closing it.
      const isInside = target instanceof Node && (panel.contains(target) || headerOf(column)?.contains(target));
      if (!isInside) closeMenu();
    },
    capture,
  );
}
