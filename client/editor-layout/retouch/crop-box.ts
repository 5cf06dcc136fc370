/** The part of a photo that a crop keeps, in the photo's own pixels, and how a finger changes it. */

export interface CropBox {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface Point {
  x: number;
  y: number;
}

/**
 * The order counts twice: it matches the points of `cornersOf` by index, and `modeAt` prefers the
 * later entry.
 */
const corners = ['nw', 'ne', 'sw', 'se'] as const;
export type CropMode = (typeof corners)[number] | 'move' | 'new';

/**
 * The state at the press. `dragBox` works from it at each move, so limits met on the way don't add
 * up.
 */
export interface CropDrag {
  p: Point;
  box: CropBox;
  mode: CropMode;
}

/**
 * In photo pixels; a photo with a shorter side lowers it to that side.
 */
const smallestSide = 8;
const within = (value: number, least: number, most: number): number => Math.min(Math.max(value, least), most);

export const wholePhoto = ({ width, height }: Size): CropBox => ({ x: 0, y: 0, w: width, h: height });

export const cornersOf = ({ x, y, w, h }: CropBox): readonly Point[] => [
  { x, y },
  { x: x + w, y },
  { x, y: y + h },
  { x: x + w, y: y + h },
];

/** What a press takes hold of; of two corners within reach the later one, so that a small box can grow again. */
export function modeAt(p: Point, box: CropBox, reach: Point): CropMode {
  const places = cornersOf(box);
  const hit = corners.findLast((_, index) => {
    const corner = places[index];
    return corner && Math.abs(p.x - corner.x) <= reach.x && Math.abs(p.y - corner.y) <= reach.y;
  });
  if (hit) return hit;
  const isInside = p.x >= box.x && p.x <= box.x + box.w && p.y >= box.y && p.y <= box.y + box.h;
  return isInside ? 'move' : 'new';
}

export function moveBox(box: CropBox, by: Point, photo: Size): CropBox {
  // The box's own size is taken off the limit, so it stops at the edge without shrinking: 100 wide
  // in a photo of 200, x ends at 100.
  return { ...box, x: within(box.x + by.x, 0, photo.width - box.w), y: within(box.y + by.y, 0, photo.height - box.h) };
}

export function dragBox({ p: from, box, mode }: CropDrag, to: Point, photo: Size): CropBox {
  if (mode === 'move') return moveBox(box, { x: to.x - from.x, y: to.y - from.y }, photo);
  const least = { x: Math.min(smallestSide, photo.width), y: Math.min(smallestSide, photo.height) };
  if (mode === 'new') {
    // The size is settled before the place: a press at x 199 in a photo 200 wide gives w 8, and x
    // is pushed back to 192.
    const w = Math.max(least.x, Math.abs(to.x - from.x));
    const h = Math.max(least.y, Math.abs(to.y - from.y));
    const x = within(Math.min(from.x, to.x), 0, photo.width - w);
    return { x, y: within(Math.min(from.y, to.y), 0, photo.height - h), w, h };
  }
  let [left, top, right, bottom] = [box.x, box.y, box.x + box.w, box.y + box.h];
  // Only the two edges of the held corner move. `new` contains both letters too, so it must have
  // returned before this point.
  if (mode.includes('w')) left = within(to.x, 0, right - least.x);
  else right = within(to.x, left + least.x, photo.width);
  if (mode.includes('n')) top = within(to.y, 0, bottom - least.y);
  else bottom = within(to.y, top + least.y, photo.height);
  return { x: left, y: top, w: right - left, h: bottom - top };
}
