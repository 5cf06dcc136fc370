/** How a picture lies under the square that is cut out of it. All lengths are pixels of the square. */

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface CropPlace {
  /** At which the picture just covers the square. */
  baseScale: number;
  zoom: number;
  /** Of the picture's middle from the square's. */
  offsetX: number;
  offsetY: number;
}

const leastZoom = 1;
const mostZoom = 3;

const within = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value));
export const limitZoom = (zoom: number): number => within(zoom, leastZoom, mostZoom);

export const coveringScale = (image: Size, square: Size): number =>
  Math.max(square.width / image.width, square.height / image.height);

/** The picture never leaves a part of the square empty. */
export function keepCovered(place: CropPlace, image: Size, square: Size): CropPlace {
  const scale = place.baseScale * place.zoom;
  const limit = (side: keyof Size): number => Math.max(0, (image[side] * scale - square[side]) / 2);
  const [x, y] = [limit('width'), limit('height')];
  return { ...place, offsetX: within(place.offsetX, -x, x), offsetY: within(place.offsetY, -y, y) };
}

export interface Pinch {
  /** The finger that has moved, and the one that hasn't; from the middle of the square. */
  readonly before: Point;
  readonly now: Point;
  readonly other: Point;
}

/** What lies between the fingers stays between them. */
export function pinch(place: CropPlace, { before, now, other }: Pinch): CropPlace {
  const distance = (point: Point): number => Math.hypot(point.x - other.x, point.y - other.y);
  const zoom = limitZoom((place.zoom * distance(now)) / Math.max(1, distance(before)));
  const ratio = zoom / place.zoom;
  const moved = (axis: keyof Point, offset: number): number => {
    const centre = (before[axis] + other[axis]) / 2;
    return centre + (offset - centre) * ratio + (now[axis] - before[axis]) / 2;
  };
  return { ...place, zoom, offsetX: moved('x', place.offsetX), offsetY: moved('y', place.offsetY) };
}
