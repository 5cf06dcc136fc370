export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface Box {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

/**
 * Whether a row that is held over another goes behind it. In a grid the row's upper quarter means before, its lower one
 * behind, and the band between them is parted by its middle.
 */
export function goesAfter({ x, y }: Point, target: Box, twoDimensional: boolean): boolean {
  const depth = (y - target.top) / target.height;
  if (!twoDimensional) return depth > 0.5;
  return depth > 0.75 || (depth >= 0.25 && x > target.left + target.width / 2);
}

export function movedTo<Item>(items: readonly Item[], item: Item, index: number): Item[] {
  const rest = items.filter((other) => other !== item);
  return [...rest.slice(0, index), item, ...rest.slice(index)];
}

/** Share of the full speed, negative upwards, that a pointer near an end of the area scrolls with. */
export function scrollSpeed(y: number, top: number, bottom: number): number {
  const zone = Math.min(46, (bottom - top) / 4);
  if (y < top + zone) return -Math.min(1, (top + zone - y) / zone);
  if (y > bottom - zone) return Math.min(1, (y - bottom + zone) / zone);
  return 0;
}
