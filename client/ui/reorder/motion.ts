/*
 * Slides elements from where they were to where a change has put them, and keeps the latest
 * animation of each in one shared map. Boxes are measured first, the change moves the elements,
 * and the difference becomes a transform that runs back to none. Elements are matched by identity
 * or, where a screen may draw its rows anew, by key.
 */
import { motionIsOff } from '../motion/preference';

const usualDuration = 190;
const easing = 'cubic-bezier(0.2, 0.8, 0.2, 1)';
const running = new WeakMap<Element, Animation>();

type Key = (row: HTMLElement) => string | undefined;

export function animate(
  element: HTMLElement,
  keyframes: Keyframe[] | PropertyIndexedKeyframes,
  duration = usualDuration,
): Animation | null {
  if (motionIsOff()) return null;
  stopAnimation(element);
  const animation = element.animate(keyframes, { duration, easing });
  running.set(element, animation);
  return animation;
}

export function stopAnimation(element: Element): void {
  running.get(element)?.cancel();
  running.delete(element);
}

/**
 * A finished animation stays in the map, so its play state decides.
 */
export const isSliding = (element: Element): boolean => running.get(element)?.playState === 'running';

/**
 * A row that went from top 100 to 140 gets a y of -40: it starts where it was and slides down.
 * Distances below `least` are dropped.
 */
function slideFrom(before: DOMRect, element: HTMLElement, least: number): void {
  const after = element.getBoundingClientRect();
  const x = before.left - after.left;
  const y = before.top - after.top;
  if (Math.max(Math.abs(x), Math.abs(y)) < least) return;
  animate(element, { transform: [`translate(${x}px, ${y}px)`, 'none'] });
}

/** Records where the elements are, lets `change` move them, and slides each from its old place to the new one. */
export function flip(elements: Iterable<HTMLElement>, change: () => void): void {
  const boxes = new Map([...elements].map((element) => [element, element.getBoundingClientRect()]));
  // After measuring, so that a row caught in mid-slide goes on from where it is seen; before the
  // change, so that the new boxes hold no old transform.
  for (const element of boxes.keys()) stopAnimation(element);
  change();
  if (motionIsOff()) return;
  for (const [element, before] of boxes) {
    if (element.isConnected && !element.classList.contains('varno-reorder-slot')) slideFrom(before, element, 0.5);
  }
}

function boxesByKey(root: HTMLElement, selector: string, key: Key): Map<string, DOMRect> {
  const boxes = new Map<string, DOMRect>();
  for (const row of root.querySelectorAll<HTMLElement>(selector)) {
    const name = key(row);
    if (name !== undefined) boxes.set(name, row.getBoundingClientRect());
  }
  return boxes;
}

function slideByKey(
  boxes: ReadonlyMap<string, DOMRect>,
  root: HTMLElement,
  selector: string,
  key: Key,
  least: number,
): void {
  for (const row of root.querySelectorAll<HTMLElement>(selector)) {
    const before = boxes.get(key(row) ?? '');
    if (before) slideFrom(before, row, least);
  }
}

/**
 * `change` has to redraw before it returns and keep `root` in place; a row with a new key has no
 * old box and just appears.
 */
export function reflow<Result>(
  root: HTMLElement | null | undefined,
  selector: string,
  key: Key,
  change: () => Result,
): Result {
  if (!root) return change();
  const boxes = boxesByKey(root, selector, key);
  const result = change();
  slideByKey(boxes, root, selector, key, 0.5);
  return result;
}

export function observeButtons(root: HTMLElement | null | undefined, buttons: string, items: string, key: Key): void {
  root?.addEventListener(
    'click',
    ({ target }) => {
      if (!(target instanceof Element) || !target.closest(buttons)) return;
      // Measured in the capture phase, before handlers on the button itself can move the rows.
      // `Number.MIN_VALUE` lets even a tiny shift slide and skips only a distance of zero.
      const boxes = boxesByKey(root, items, key);
      // After the screen's own handlers of this click, and before anything is painted.
      requestAnimationFrame(() => slideByKey(boxes, root, items, key, Number.MIN_VALUE));
    },
    { capture: true },
  );
}
