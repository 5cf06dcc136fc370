/*
 * Lets the user move rows inside a root element by a grip, with a pointer or the arrow keys.
 * Listeners on the root find the grip, its row and its list when the event comes, so rows may be
 * redrawn without binding again. A press hands over to ReorderDrag, while an arrow key does the
 * whole move and its commit here. startReorder has to run before a screen can bind through window.
 */
import { takeEvent } from '../../core/taken-event';
import type { ReorderBinding, ReorderOptions } from '../services';
import { activeDrag, type Grip, type ReorderArea, ReorderDrag } from './drag';
import { arrange, keyOf, rowsOf } from './lists';
import { animate, flip, observeButtons, reflow } from './motion';
import { movedTo } from './rules';

/**
 * Holds one binding per root, so binding twice doesn't double the listeners, and lets go of roots
 * that the page has dropped.
 */
const bindings = new WeakMap<HTMLElement, ReorderBinding>();

function bind(root: HTMLElement | null | undefined, options: ReorderOptions): ReorderBinding | null {
  if (!root) return null;
  const bound = bindings.get(root);
  if (bound) {
    bound.update(options);
    return bound;
  }
  const area: ReorderArea = { root, options: { ...options } };
  const listeners = new AbortController();
  // Capturing puts these listeners ahead of those on the rows, and a listener that isn't passive
  // may prevent the scrolling of a touch.
  const early = { capture: true, passive: false, signal: listeners.signal };
  root.addEventListener('pointerdown', (event) => press(area, event), early);
  root.addEventListener('keydown', (event) => pressKey(area, event), early);
  // A long press opens no menu, and the list under a dragged row doesn't scroll away.
  root.addEventListener('contextmenu', (event) => handleOf(area, event) && takeEvent(event), early);
  // Runs while the click bubbles, unlike the others, so a click that was stopped on its way down
  // ticks nothing.
  root.addEventListener('click', (event) => tick(area, event), { signal: listeners.signal });
  root.addEventListener('touchmove', (event) => isDragged(area) && event.preventDefault(), early);
  const cancel = (): void => {
    const drag = activeDrag();
    // The active drag may belong to another root, which must not lose it.
    if (drag?.area === area) drag.end(true);
  };
  const binding: ReorderBinding = {
    update: (changed) => {
      area.options = { ...area.options, ...changed };
    },
    cancel,
    destroy: () => {
      cancel();
      listeners.abort();
      bindings.delete(root);
    },
  };
  bindings.set(root, binding);
  return binding;
}

const isDragged = ({ root }: ReorderArea): boolean => root.classList.contains('varno-reorder-active');

function handleOf({ root, options }: ReorderArea, { target }: Event): HTMLElement | null {
  // closest may climb past the root, hence the check that the handle lies inside.
  const handle = target instanceof Element ? target.closest<HTMLElement>(options.handle) : null;
  return handle && root.contains(handle) ? handle : null;
}

/** What a grip belongs to, unless its row may not be moved. */
function gripOf({ root, options }: ReorderArea, handle: HTMLElement): Grip | null {
  const row = handle.closest<HTMLElement>(options.row);
  if (!row || !root.contains(row) || options.canStart?.(row) === false) return null;
  const list = options.container?.(row) ?? row.parentElement;
  return list && { handle, row, list };
}

function press(area: ReorderArea, event: PointerEvent): void {
  const handle = handleOf(area, event);
  if (!handle || event.button !== 0 || !event.isPrimary || activeDrag()) return;
  if (handle.matches(':disabled') || handle.closest('[inert]')) return;
  const grip = gripOf(area, handle);
  if (!grip) return;
  const rows = rowsOf(grip.list, area.options);
  // A row that is alone has nowhere to go unless it may enter another list.
  if (!rows.includes(grip.row) || (rows.length < 2 && !area.options.canEnter)) return;
  event.stopImmediatePropagation();
  // With the mouse, text would be selected from here on.
  if (event.pointerType === 'mouse') event.preventDefault();
  new ReorderDrag(area, grip, event);
}

function tick(area: ReorderArea, event: MouseEvent): void {
  const row = area.options.ticks && handleOf(area, event)?.closest(area.options.row);
  // This click bubbles to the root as well, but with a box outside the handle it finds no handle
  // there and ends.
  if (row) row.querySelector<HTMLInputElement>('input[type="checkbox"]')?.click();
}

const steps: Partial<Record<string, -1 | 1>> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 };

function pressKey(area: ReorderArea, event: KeyboardEvent): void {
  const { options } = area;
  const usualStep = steps[event.key];
  const handle = usualStep && !activeDrag() && handleOf(area, event);
  const grip = handle && gripOf(area, handle);
  if (!grip) return;
  const { row, list } = grip;
  const before = rowsOf(list, options);
  const fromIndex = before.indexOf(row);
  // A step from the options wins over the usual one: index 1 with a step of 3 gives 4, which is
  // refused among four rows. The event is taken only after that check, so at the ends of a list
  // the key keeps its usual effect.
  const toIndex = fromIndex + (options.keyboardStep?.(event.key) ?? usualStep);
  if (fromIndex < 0 || toIndex < 0 || toIndex >= before.length) return;
  takeEvent(event);
  // Read before the commit, since the key is what finds the row again if the screen replaces its
  // element.
  const key = keyOf(row, options);
  const originalKeys = before.map((each) => keyOf(each, options));
  const order = movedTo(before, row, toIndex);
  flip(before, () => arrange(list, order, options));
  const keys = order.map((each) => keyOf(each, options));
  options.onCommit?.({ keys, originalKeys, row, container: list, fromIndex, toIndex });
  // The screen may have drawn its rows anew, or the whole list.
  const rows = list.isConnected ? rowsOf(list, options) : [...area.root.querySelectorAll<HTMLElement>(options.row)];
  const moved = rows.find((each) => keyOf(each, options) === key);
  (moved?.querySelector<HTMLElement>(options.handle) ?? grip.handle).focus({ preventScroll: true });
}

export function startReorder(): void {
  window.VarnoReorder = { bind, flip, animate, reflow, observeButtons };
}
