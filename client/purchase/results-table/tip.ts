/** Beside the mouse: which column a cell belongs to, and all that it says where it is cut off. */

interface Shown {
  readonly cell: HTMLElement;
  /** Taken off meanwhile, or the browser would show its own tip too. */
  readonly titles: readonly (readonly [HTMLElement, string])[];
  /**
   * Measured once, when the tip is shown; scrolling and resizing hide the tip, so it needn't be
   * measured again.
   */
  readonly place: DOMRect;
}

let tip: HTMLElement | null = null;
let shown: Shown | null = null;
let pointerX = 0;
/**
 * The frame that is waiting, 0 for none: many moves within one frame lead to one positioning.
 */
let frame = 0;

const fromEdge = 8;
const fromPointer = 12;
const fromCell = 6;

/**
 * Must run while the cell still has its title, which holds the full text. A cell reading 1.234
 * with the title 1.234,56 counts as cut and gets a second line; one that shows everything gives
 * the label alone.
 */
function textOf(cell: HTMLElement, label: string): string {
  const visible = cell.textContent.trim();
  const full = cell.title || visible;
  const isCut = full !== visible || cell.scrollWidth > cell.clientWidth;
  return isCut && full !== label ? `${label}\n${full}` : label;
}

function position(): void {
  frame = 0;
  if (!tip || !shown) return;
  const { top, bottom } = shown.place;
  const { offsetWidth, offsetHeight } = tip;
  // In a window 1000 wide, with a tip of 200 and the pointer at 900, this gives 792 instead of
  // 912. The outer limit wins when the tip is wider than the window.
  const left = Math.max(fromEdge, Math.min(pointerX + fromPointer, innerWidth - offsetWidth - fromEdge));
  const below = bottom + fromCell;
  const hasRoomBelow = below + offsetHeight <= innerHeight - fromEdge;
  const y = Math.max(fromEdge, hasRoomBelow ? below : top - fromCell - offsetHeight);
  tip.style.translate = `${left}px ${y}px`;
}

function schedulePosition(): void {
  frame ||= requestAnimationFrame(position);
}

export function hideTip(): void {
  if (!tip || !shown) return;
  cancelAnimationFrame(frame);
  frame = 0;
  tip.hidden = true;
  // A title that was set meanwhile is newer and stays.
  for (const [element, title] of shown.titles) if (!element.title) element.title = title;
  shown = null;
}

function showTip(cell: HTMLElement, label: string): void {
  // Gives the former cell its titles back before those of the new one are taken.
  hideTip();
  if (!tip) return;
  tip.textContent = textOf(cell, label);
  const titled = [cell, ...cell.querySelectorAll<HTMLElement>('[title]')].filter(({ title }) => title);
  const titles = titled.map((element) => [element, element.title] as const);
  for (const element of titled) element.removeAttribute('title');
  shown = { cell, titles, place: cell.getBoundingClientRect() };
  tip.hidden = false;
}

const labelledCell = ({ target }: Event): HTMLElement | null =>
  target instanceof Element ? target.closest<HTMLElement>('[data-pa-column-label]') : null;

function followPointer(event: PointerEvent): void {
  const cell = labelledCell(event);
  if (event.pointerType === 'touch' || !cell) {
    hideTip();
    return;
  }
  pointerX = event.clientX;
  if (cell !== shown?.cell) showTip(cell, cell.dataset.paColumnLabel ?? '');
  schedulePosition();
}

export function startTip(body: HTMLElement): void {
  tip = document.createElement('div');
  tip.className = 'pa-field-heading-hint';
  tip.hidden = true;
  document.body.append(tip);
  body.addEventListener('pointerover', followPointer);
  body.addEventListener('pointermove', followPointer);
  body.addEventListener('pointerleave', hideTip);
  // Scroll events of inner elements don't bubble; capturing hears them too.
  window.addEventListener('scroll', hideTip, { capture: true, passive: true });
  window.addEventListener('blur', hideTip);
  window.addEventListener('resize', hideTip);
}
