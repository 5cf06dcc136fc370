/*
 * Turns a press on a grip into a drag of its row and carries it to a drop or a cancel. The press
 * becomes a drag when the mouse has moved far enough or a finger has rested; from then on pointer
 * moves and a loop of animation frames place the ghost and rearrange the real rows. Every ending
 * goes through one method, which commits or restores the order of a started drag and clears up.
 * The module holds a single active drag, and several methods check that they still belong to it,
 * because a step can end the drag midway.
 */
import { takeEvent } from '../../core/taken-event';
import { motionIsOff } from '../motion/preference';
import type { ReorderOptions } from '../services';
import { ReorderGhost } from './ghost';
import { arrange, childrenOf, isTwoDimensional, keyOf, putLast, rowsOf } from './lists';
import { animate, flip, isSliding, stopAnimation } from './motion';
import { type Box, goesAfter, movedTo, type Point, scrollSpeed } from './rules';

/** The element that is bound, and how. */
export interface ReorderArea {
  readonly root: HTMLElement;
  options: ReorderOptions;
}

/** What is pressed: a grip, its row, and the list in which the row stands. */
export interface Grip {
  readonly handle: HTMLElement;
  readonly row: HTMLElement;
  readonly list: HTMLElement;
}

const holdingTime = 260;
/**
 * In pixels: a finger that goes further than this before the holding time is over gives up the
 * drag, while a mouse starts one at its distance.
 */
const fingerTremor = 9;
const mouseTremor = 4;
/** Pixels a millisecond. */
const fullScrollSpeed = 0.55;

let active: ReorderDrag | null = null;

/** The page's only drag, or the press that may become one. */
export const activeDrag = (): ReorderDrag | null => active;

export class ReorderDrag {
  readonly area: ReorderArea;
  readonly #row: HTMLElement;
  readonly #handle: HTMLElement;
  readonly #source: HTMLElement;
  #list: HTMLElement;
  /** The lists as they were, to put back. */
  readonly #before: ReadonlyMap<HTMLElement, readonly HTMLElement[]>;
  readonly #ordersBefore: ReadonlyMap<HTMLElement, string>;
  readonly #keysBefore: readonly string[];
  readonly #fromIndex: number;
  readonly #pointerId: number;
  readonly #byMouse: boolean;
  readonly #pressed: Point;
  #pointer: Point;
  /** Where the pointer holds the row. */
  #offset: Point = { x: 0, y: 0 };
  readonly #dialog: HTMLDialogElement | null;
  readonly #scroller: Element | null;
  readonly #listeners = new AbortController();
  #holding: ReturnType<typeof setTimeout> | undefined;
  #frame = 0;
  #lastFrame: number | undefined;
  /** A row that was only sliding past may have been under the pointer: they have to be looked at again. */
  #wereSliding = false;
  #ghost: ReorderGhost | null = null;
  #isEnding = false;

  /**
   * Creating a drag is enough to run it: it becomes the active one and listens at once. An earlier
   * drag has to be ended before, since `end` ignores one that is no longer active and would leave
   * its listeners in place.
   */
  constructor(area: ReorderArea, { handle, row, list }: Grip, event: PointerEvent) {
    const { root, options } = area;
    const rows = rowsOf(list, options);
    const others = options.canEnter ? [...root.querySelectorAll(options.row)].map((other) => other.parentElement) : [];
    const lists = new Set([list, ...others.filter((other) => other !== null)]);
    this.area = area;
    this.#row = row;
    this.#handle = handle;
    this.#source = list;
    this.#list = list;
    this.#before = new Map([...lists].map((each) => [each, childrenOf(each)]));
    this.#ordersBefore = new Map(rows.map((each) => [each, each.style.order]));
    this.#keysBefore = rows.map((each) => keyOf(each, options));
    this.#fromIndex = rows.indexOf(row);
    this.#pointerId = event.pointerId;
    this.#byMouse = event.pointerType === 'mouse';
    this.#pressed = { x: event.clientX, y: event.clientY };
    this.#pointer = this.#pressed;
    this.#dialog = row.closest('dialog');
    this.#scroller = scrollerOf(row);
    active = this;
    this.#listen();
    if (!this.#byMouse) this.#holding = setTimeout(() => this.#start(), holdingTime);
  }

  /**
   * Asked at the start, at every follow, in each frame and at the drop, since the screen may
   * remove the row or close the dialog meanwhile. Without a dialog the comparison is with
   * undefined and holds.
   */
  get #isAlive(): boolean {
    const { root, options } = this.area;
    const isThere = root.isConnected && this.#row.isConnected && this.#dialog?.open !== false;
    return isThere && options.canStart?.(this.#row) !== false;
  }

  /**
   * One signal takes off all these listeners in `#cleanUp`. Capture on the document lets the drag
   * see pointer and key events before handlers further in, and `passive: false` keeps it able to
   * prevent their default action.
   */
  #listen(): void {
    const { signal } = this.#listeners;
    const cancel = (): void => this.end(true);
    const ofThisPointer =
      (act: (event: PointerEvent) => void) =>
      (event: PointerEvent): void => {
        if (event.pointerId === this.#pointerId) act(event);
      };
    const early = { capture: true, passive: false, signal };
    document.addEventListener(
      'pointermove',
      ofThisPointer((event) => this.#move(event)),
      early,
    );
    document.addEventListener(
      'pointerup',
      ofThisPointer((event) => this.#release(event, false)),
      early,
    );
    document.addEventListener(
      'pointercancel',
      ofThisPointer((event) => this.#release(event, true)),
      early,
    );
    document.addEventListener(
      'keydown',
      (event) => {
        if (event.key !== 'Escape') return;
        takeEvent(event);
        cancel();
      },
      early,
    );
    document.addEventListener('visibilitychange', () => document.hidden && cancel(), { signal });
    for (const leaving of ['blur', 'pagehide']) window.addEventListener(leaving, cancel, { signal });
    for (const closing of ['close', 'cancel']) this.#dialog?.addEventListener(closing, cancel, { signal });
  }

  /**
   * A finger that moves 6 pixels across and 8 down has gone 10, more than 9, and ends the press; a
   * mouse moved 3 and 3 has gone about 4.2 and starts the drag with this same event.
   */
  #move(event: PointerEvent): void {
    this.#pointer = { x: event.clientX, y: event.clientY };
    if (!this.#ghost) {
      const distance = Math.hypot(event.clientX - this.#pressed.x, event.clientY - this.#pressed.y);
      if (!this.#byMouse) {
        if (distance > fingerTremor) this.end(true);
        return;
      }
      if (distance < mouseTremor) return;
      this.#start();
    }
    if (active !== this) return;
    takeEvent(event);
    this.#follow();
  }

  #start(): void {
    if (active !== this || !this.#isAlive) {
      this.end(true);
      return;
    }
    const { left, top } = this.#row.getBoundingClientRect();
    // With the row at left 100 and the pointer at 130 the offset is 30, so a pointer at 180 asks
    // for the ghost's corner at 150.
    this.#offset = { x: this.#pointer.x - left, y: this.#pointer.y - top };
    this.#ghost = new ReorderGhost(this.#row);
    this.#row.classList.add('varno-reorder-slot');
    this.#row.setAttribute('aria-grabbed', 'true');
    this.area.root.classList.add('varno-reorder-active');
    try {
      this.#handle.setPointerCapture(this.#pointerId);
    } catch {
      // The pointer is gone already; its release ends the drag.
    }
    this.#placeGhost();
    this.#frame = requestAnimationFrame((time) => this.#scroll(time));
  }

  #placeGhost(): void {
    this.#ghost?.place(this.#pointer.x - this.#offset.x, this.#pointer.y - this.#offset.y);
  }

  #follow(): void {
    this.#placeGhost();
    // Noted before rearranging, which starts slides of its own: the flag says whether this look
    // under the pointer met rows in motion.
    this.#wereSliding = this.#areSliding();
    if (this.#isAlive) this.#rearrange();
    else this.end(true);
  }

  /**
   * Moves the real row, not only the ghost. Dragging A in A, B, C, D when `goesAfter` is true for
   * C: the rest is B, C, D, the target's index 1 plus 1 makes 2, and the order becomes B, C, A, D.
   */
  #rearrange(): void {
    const { options } = this.area;
    const target = this.#rowUnderPointer();
    const list = target?.parentElement;
    if (!target || !list) {
      this.#enterEmptyList();
      return;
    }
    const before = rowsOf(this.#list, options);
    const rest = rowsOf(list, options).filter((row) => row !== this.#row);
    const after = goesAfter(this.#pointer, restingBox(target), isTwoDimensional(list));
    const order = movedTo(rest, this.#row, rest.indexOf(target) + (after ? 1 : 0));
    if (list === this.#list && order.every((row, index) => row === before[index])) return;
    flip(new Set([...before, ...order]), () => arrange(list, order, options));
    this.#list = list;
    options.onOrderPreview?.({ keys: order.map((row) => keyOf(row, options)), row: this.#row });
  }

  #areSliding(): boolean {
    return rowsOf(this.#list, this.area.options).some(isSliding);
  }

  /**
   * Goes from the topmost element downwards and passes over the dragged row, which may lie under
   * the pointer itself. A row of the current list counts at once, one of another list only if
   * `canEnter` allows it.
   */
  #rowUnderPointer(): HTMLElement | null {
    const { root, options } = this.area;
    for (const element of document.elementsFromPoint(this.#pointer.x, this.#pointer.y)) {
      const row = element.closest<HTMLElement>(options.row);
      if (!row || row === this.#row || !root.contains(row) || !row.parentElement) continue;
      if (row.parentElement === this.#list || options.canEnter?.(row.parentElement, this.#row)) return row;
    }
    return null;
  }

  /**
   * Reached when no row is hit. In a gap of the current list nothing changes; another list that
   * may be entered gets the row after its last one.
   */
  #enterEmptyList(): void {
    const { root, options } = this.area;
    const list = options.containerFromPoint?.(this.#pointer.x, this.#pointer.y, this.#row);
    if (!list || list === this.#list || !root.contains(list) || !options.canEnter?.(list, this.#row)) return;
    const rows = rowsOf(list, options);
    flip([...rowsOf(this.#list, options), ...rows], () => arrange(list, [...rows, this.#row], options));
    this.#list = list;
  }

  /** Near an end of what can be scrolled, the list comes towards the pointer. */
  #scroll(time: number): void {
    if (active !== this) return;
    if (!this.#isAlive) {
      this.end(true);
      return;
    }
    // The first frame counts as 0 milliseconds and moves nothing, and a stall of 500 counts as 32,
    // so the list makes no leap. At a `scrollSpeed` of 1, 16 milliseconds give 16 times 0.55, or
    // 8.8 pixels.
    const elapsed = Math.min(32, time - (this.#lastFrame ?? time));
    this.#lastFrame = time;
    const scroller = this.#scroller;
    if (scroller) {
      const isPage = scroller === document.scrollingElement;
      const { top, bottom } = isPage ? { top: 0, bottom: innerHeight } : scroller.getBoundingClientRect();
      const before = scroller.scrollTop;
      scroller.scrollTop += scrollSpeed(this.#pointer.y, top, bottom) * elapsed * fullScrollSpeed;
      if (scroller.scrollTop !== before) this.#follow();
    }
    if (this.#wereSliding && !this.#areSliding()) this.#follow();
    // `#follow` can end the drag, and a frame asked for after `#cleanUp` would no longer be
    // cancelled.
    if (active === this) this.#frame = requestAnimationFrame((next) => this.#scroll(next));
  }

  /**
   * A press that never became a drag keeps its event and its click.
   */
  #release(event: PointerEvent, cancelled: boolean): void {
    if (this.#ghost) {
      takeEvent(event);
      swallowNextClick(this.area.root);
    }
    this.end(cancelled);
  }

  /**
   * The flag keeps a second ending out while callbacks of the first still run. A press without a
   * ghost has moved no row and only cleans up.
   */
  end(cancelled: boolean): void {
    if (active !== this || this.#isEnding) return;
    this.#isEnding = true;
    const { options } = this.area;
    const ghost = this.#ghost;
    if (!ghost) {
      this.#cleanUp();
      return;
    }
    let isDropped = !cancelled && this.#isAlive;
    if (!isDropped) this.#restore();
    // Measured before the commit, because the screen may replace the row in `onCommit` and the
    // ghost still needs a place to settle.
    const box = this.#row.getBoundingClientRect();
    this.#row.classList.remove('varno-reorder-slot');
    if (isDropped) isDropped = this.#commit();
    this.#cleanUp();
    if (isDropped && !motionIsOff()) ghost.settle(box);
    else ghost.remove();
    if (!isDropped) return;
    // The screen may have drawn its list anew.
    const key = keyOf(this.#row, options);
    const landed = rowsOf(this.#list, options).find((row) => keyOf(row, options) === key);
    if (landed)
      animate(landed, { backgroundColor: ['var(--seal-wash)', getComputedStyle(landed).backgroundColor] }, 250);
  }

  /** Tells the screen of a new order; false when it refused, and everything is back in its place. */
  #commit(): boolean {
    const { options } = this.area;
    const rows = rowsOf(this.#list, options);
    const keys = rows.map((row) => keyOf(row, options));
    const isUnchanged =
      keys.length === this.#keysBefore.length && keys.every((key, at) => key === this.#keysBefore[at]);
    // Dropped where it was taken up: true without calling `onCommit`, so the ghost still settles.
    if (this.#list === this.#source && isUnchanged) return true;
    try {
      options.onCommit?.({
        keys,
        originalKeys: [...this.#keysBefore],
        row: this.#row,
        container: this.#list,
        fromIndex: this.#fromIndex,
        toIndex: rows.indexOf(this.#row),
      });
      return true;
    } catch (error) {
      this.#restore();
      (options.onError ?? reportError)(error);
      return false;
    }
  }

  /**
   * Slides are cancelled first, so that none goes on towards a place that no longer holds. Without
   * `cssOrder`, a row that the screen has taken out of the page is not forced back, and children
   * that have gone are left out.
   */
  #restore(): void {
    const { options } = this.area;
    for (const row of [...this.#before.values()].flat()) stopAnimation(row);
    if (options.cssOrder) {
      for (const [row, order] of this.#ordersBefore) row.style.order = order;
    } else if (this.#row.isConnected) {
      for (const [list, children] of this.#before)
        putLast(
          list,
          children.filter((child) => child.isConnected),
        );
    }
  }

  #cleanUp(): void {
    clearTimeout(this.#holding);
    cancelAnimationFrame(this.#frame);
    this.#listeners.abort();
    active = null;
    this.#row.classList.remove('varno-reorder-slot');
    this.#row.removeAttribute('aria-grabbed');
    this.area.root.classList.remove('varno-reorder-active');
    try {
      this.#handle.releasePointerCapture(this.#pointerId);
    } catch {
      // Released already, with the pointer itself.
    }
  }
}

/** The browser takes a drag that ends on the row for a click on it. */
function swallowNextClick(root: HTMLElement): void {
  // The listener goes with the next timer, so a drag that ends without a click doesn't swallow a
  // later one.
  const swallowing = new AbortController();
  root.addEventListener('click', takeEvent, { capture: true, once: true, signal: swallowing.signal });
  setTimeout(() => swallowing.abort());
}

/** Where a row belongs while it still slides there. */
function restingBox(row: HTMLElement): Box {
  // A row sliding from top 100 to 140 begins with a translation of -40 and shows at 100; 100 minus
  // -40 gives 140. By its visible box, a row in passing could turn the order back again.
  const { left, top, width, height } = row.getBoundingClientRect();
  const { m41, m42 } = new DOMMatrixReadOnly(getComputedStyle(row).transform);
  return { left: left - m41, top: top - m42, width, height };
}

/** What scrolls around a row; a page behind a dialog stays where it is. */
function scrollerOf(row: HTMLElement): Element | null {
  // A dialog is itself tested for scrolling before it stops the search. Null means that nothing
  // scrolls, though the frame loop still runs.
  for (let element = row.parentElement; element; element = element.parentElement) {
    const scrolls = /auto|scroll/.test(getComputedStyle(element).overflowY);
    if (scrolls && element.scrollHeight > element.clientHeight + 2) return element;
    if (element instanceof HTMLDialogElement) return null;
  }
  return document.scrollingElement;
}
