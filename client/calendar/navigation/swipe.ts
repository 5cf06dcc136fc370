import { tapGuard } from '../month/grid';
import { type Direction, shiftCalendarMonth } from './months';

interface TouchPoint {
  readonly x: number;
  readonly y: number;
  /** Milliseconds */
  readonly time: number;
}

const longest = 1000;
const shortestWay = 52;
/** How much further to the side than up or down. */
const slant = 1.35;
/** The finger that ends a swipe on a day doesn't open it. */
const guardTime = 450;

/** Where a finger's way leads; null when it was no swipe. */
export function swipeDirection(from: TouchPoint, to: TouchPoint): Direction | null {
  const [across, down] = [to.x - from.x, Math.abs(to.y - from.y)];
  const isSwipe = to.time - from.time <= longest && Math.abs(across) >= shortestWay && Math.abs(across) >= slant * down;
  if (!isSwipe) return null;
  return across < 0 ? 'next' : 'prev';
}

/** None of its listeners keeps the page from scrolling. */
export function bindCalendarSwipe(grid: HTMLElement, signal: AbortSignal): void {
  let start: TouchPoint | null = null;
  const pointOf = ({ clientX, clientY }: Touch): TouchPoint => ({ x: clientX, y: clientY, time: Date.now() });
  grid.addEventListener(
    'touchstart',
    ({ touches }) => {
      const [touch, second] = touches;
      if (touch && !second) start = pointOf(touch);
    },
    { passive: true, signal },
  );
  grid.addEventListener(
    'touchend',
    ({ changedTouches: [touch] }) => {
      const direction = start && touch && swipeDirection(start, pointOf(touch));
      start = null;
      if (!direction) return;
      tapGuard.until = Date.now() + guardTime;
      void shiftCalendarMonth(direction === 'next' ? 1 : -1, direction);
    },
    { passive: true, signal },
  );
  grid.addEventListener(
    'touchcancel',
    () => {
      start = null;
    },
    { signal },
  );
}
