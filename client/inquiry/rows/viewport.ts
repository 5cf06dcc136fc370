import type { RowRange } from '../../ui/columns/row-window';
import type { AndroidMarketViewport } from '../services';

/** Which cards of a long list have to be drawn, and where on the page they stand. */

/** Cards of different heights. */
type CardLayout = Pick<AndroidMarketViewport, 'heights' | 'offsets'>;

const lineHeight = 34;
const lowestCard = 96;

export function estimatedCardHeight(visibleColumns: number): number {
  return Math.max(lowestCard, Math.ceil(visibleColumns / 2) * lineHeight);
}

export function estimatedLayout(count: number, height: number): CardLayout {
  const layout = { heights: new Float64Array(count).fill(height), offsets: new Float64Array(count + 1) };
  sumOffsets(layout, 0);
  return layout;
}

function sumOffsets({ heights, offsets }: CardLayout, from: number): void {
  for (let index = from; index < heights.length; index++) {
    offsets[index + 1] = (offsets[index] ?? 0) + (heights[index] ?? 0);
  }
}

/** The card at a distance from the top of the list; the last one beyond its end. */
export function cardAt({ heights, offsets }: CardLayout, y: number): number {
  let [low, high] = [0, Math.max(0, heights.length - 1)];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((offsets[middle + 1] ?? 0) > y) high = middle;
    else low = middle + 1;
  }
  return low;
}

const cardOverscan = 8;

export function cardWindow(layout: CardLayout, scrolled: number, height: number): RowRange {
  const start = Math.max(0, cardAt(layout, scrolled) - cardOverscan);
  return [start, Math.min(layout.heights.length, cardAt(layout, scrolled + height) + cardOverscan + 1)];
}

/** Takes over what the drawn cards measure; answers whether anything moved. */
export function measureCards(layout: CardLayout, start: number, measured: readonly number[], gap: number): boolean {
  let lowest = -1;
  for (const [index, height] of measured.entries()) {
    const place = start + index;
    if (height <= gap || Math.abs(height - (layout.heights[place] ?? height)) <= 0.5) continue;
    layout.heights[place] = height;
    if (lowest < 0) lowest = place;
  }
  if (lowest >= 0) sumOffsets(layout, lowest);
  return lowest >= 0;
}
