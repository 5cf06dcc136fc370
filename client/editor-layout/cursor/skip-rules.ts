/** A swipe across a field strikes it out, whichever way it goes. Lengths in pixels of the page. */

export interface Point {
  x: number;
  y: number;
}

const between = (from: Point, to: Point): [number, number] => [Math.abs(to.x - from.x), Math.abs(to.y - from.y)];

/** Until it is clear what the finger does it may wobble; a steep way means that it scrolls. */
export function swipeBegins(from: Point, to: Point): 'not yet' | 'yes' | 'no' {
  const [across, down] = between(from, to);
  if (Math.max(across, down) < 7) return 'not yet';
  return across < 0.58 * down ? 'no' : 'yes';
}

export function isWholeSwipe(from: Point, to: Point): boolean {
  const [across, down] = between(from, to);
  return across >= 16 && Math.hypot(across, down) >= 23 && across >= 0.55 * down;
}
