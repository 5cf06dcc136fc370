/** How the inquiry's title and the keys beside it share a phone's width: all in one size, as large as the room allows. */

interface ToolbarRoom {
  readonly width: number;
  /** Between its parts. */
  readonly gap: number;
  readonly title: number;
  /** What each key says, measured at a size of one pixel. */
  readonly labels: readonly number[];
}

interface ToolbarLayout {
  /** In pixels, to one decimal. */
  readonly fontSize: number;
  readonly keys: readonly number[];
  /** The first key says its words in two lines. */
  readonly wrapsFirst: boolean;
  /** The keys stand below the title. */
  readonly isTwoRows: boolean;
}

const largest = 14;
const smallest = 12;
/** Where even two lines leave no room for that. */
const tiniest = 10;
const keyPadding = 14;
const narrowestKey = 44;
/** A key that stands alone doesn't fill the line. */
const mostSpare = 40;

function keyWidths(labels: readonly number[], size: number, wrapsFirst: boolean): number[] {
  return labels.map((label, index) => {
    const text = wrapsFirst && index === 0 ? (label * size) / 2 + size : label * size;
    return Math.max(narrowestKey, text + keyPadding);
  });
}

const sum = (widths: readonly number[]): number => widths.reduce((total, width) => total + width, 0);

export function toolbarLayout({ width, gap, title, labels }: ToolbarRoom): ToolbarLayout {
  const needed = (size: number, wraps: boolean): number => sum(keyWidths(labels, size, wraps));
  const beside = width - title - labels.length * gap;
  const wrapsFirst = needed(smallest, false) > beside;
  const isTwoRows = needed(smallest, wrapsFirst) > beside;
  const space = isTwoRows ? width - (labels.length - 1) * gap : beside;
  const fontSize = largestSize((size) => needed(size, wrapsFirst) <= space, isTwoRows ? tiniest : smallest);
  const keys = keyWidths(labels, fontSize, wrapsFirst);
  const spare = Math.min(mostSpare, Math.max(0, space - sum(keys)) / labels.length);
  return { fontSize, keys: keys.map((key) => key + spare), wrapsFirst, isTwoRows };
}

function largestSize(fits: (size: number) => boolean, least: number): number {
  if (fits(largest)) return largest;
  let [low, high] = [least, largest];
  for (let step = 0; step < 9; step += 1) {
    const middle = (low + high) / 2;
    if (fits(middle)) low = middle;
    else high = middle;
  }
  return Math.floor(low * 10) / 10;
}
