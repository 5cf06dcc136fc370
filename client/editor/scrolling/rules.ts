/** How far the editor scrolls to show a field; lengths in layout pixels, measured on the screen. */

export interface Span {
  top: number;
  bottom: number;
}

const least = (...values: (number | undefined)[]): number => Math.min(...values.filter((value) => value !== undefined));
const most = (...values: (number | undefined)[]): number => Math.max(...values.filter((value) => value !== undefined));

/** What several boxes leave visible, narrowed by a margin; null when they leave nothing. */
export function visibleSpan(boxes: readonly Partial<Span>[], margin: number): Span | null {
  const top = most(...boxes.map((box) => box.top)) + margin;
  const bottom = least(...boxes.map((box) => box.bottom)) - margin;
  return Number.isFinite(top) && Number.isFinite(bottom) && bottom > top ? { top, bottom } : null;
}

/** The least that shows the box; one that is too high ends with its lower edge in view. */
export function distanceToShow(box: Span, visible: Span): number {
  if (box.bottom > visible.bottom) return box.bottom - visible.bottom;
  return box.top < visible.top ? box.top - visible.top : 0;
}

/** A new row comes to rest a little above the middle; within a row nothing moves unless it must. */
export function distanceToFollow(field: Span, visible: Span, isSameRow: boolean): number {
  if (field.top < visible.top) return field.top - visible.top;
  const height = field.bottom - field.top;
  const slack = Math.max(0, visible.bottom - visible.top - height);
  return Math.max(0, field.top - visible.top - (isSameRow ? slack : 0.45 * slack));
}
