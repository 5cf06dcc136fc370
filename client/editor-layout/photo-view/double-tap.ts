const longestMs = 350;
const furthestPixels = 24;

/** Calls for the second of two quick taps of one finger; the mouse has its own double click. */
export function onDoubleTap(place: HTMLElement, run: (event: Event) => void): void {
  let last: { at: number; x: number; y: number } | null = null;
  place.addEventListener('pointerup', (event) => {
    const { timeStamp: at, clientX: x, clientY: y } = event;
    const before = last;
    last = null;
    if (event.pointerType !== 'touch' || !event.isPrimary) return;
    const isSecond = before && at - before.at < longestMs && Math.hypot(x - before.x, y - before.y) < furthestPixels;
    if (isSecond) run(event);
    else last = { at, x, y };
  });
  place.addEventListener('pointercancel', () => {
    last = null;
  });
}
