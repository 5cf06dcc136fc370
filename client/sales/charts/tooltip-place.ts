/** From the dot to the tooltip over it, and to the one under it. */
const [over, under] = [7, 8];
/** Between a tooltip and the window's sides. */
const margin = 8;

/**
 * Stands above the dot, or below it where less than `room` would be left, and never beyond the window's sides. Answers
 * how far the dot is from the tooltip's middle.
 */
export function placeTooltip(tooltip: HTMLElement, dot: Element, frame: Element, room: number): number {
  const [at, within] = [dot.getBoundingClientRect(), frame.getBoundingClientRect()];
  const { offsetWidth: width, offsetHeight: height } = tooltip;
  const middle = at.left + at.width / 2;
  const least = width / 2 + margin;
  const center = Math.max(least, Math.min(innerWidth - least, middle));
  const isBelow = at.top < height + room;
  tooltip.classList.toggle('below', isBelow);
  tooltip.style.left = `${center - within.left - frame.clientLeft}px`;
  tooltip.style.top = `${(isBelow ? at.bottom + under : at.top - over) - within.top - frame.clientTop}px`;
  return middle - center;
}
