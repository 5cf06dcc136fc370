import { html, type Markup } from '../../core/dom';
import { salesDailyTrendLayout } from './layout';

/** The trend's labels stand beside the plot: the longest decides how much room they get. */

const longestKept = 128;
const widths = new Map<string, number>();
let context: CanvasRenderingContext2D | null = null;

const fontsAreLoading = (): boolean => document.fonts.status === 'loading';

function textWidth(text: string, size: number, family: string): number {
  context ??= document.createElement('canvas').getContext('2d');
  if (!context) return text.length * size;
  const font = `700 ${size}px ${family}`;
  const key = `${font}\0${text}`;
  const known = fontsAreLoading() ? undefined : widths.get(key);
  if (known !== undefined) return known;
  if (context.font !== font) context.font = font;
  const { width } = context.measureText(text);
  // A font that stands in for the real one has other widths.
  if (!fontsAreLoading()) {
    if (widths.size >= longestKept) widths.clear();
    widths.set(key, width);
  }
  return width;
}

/** What was measured before the page's fonts came is measured again. */
export function followFonts(): void {
  for (const type of ['loadingdone', 'loadingerror']) document.fonts.addEventListener(type, () => widths.clear());
}

/** From the plot to the labels, and from the labels to the card's edge. */
const gap = 14;

export function salesDailyTrendAxisGutters(chart: Element) {
  const layout = salesDailyTrendLayout();
  const { fontFamily } = getComputedStyle(chart);
  const [amountSize, countSize] = layout.compactChart ? [22, 21] : [13, 13];
  const gutter = (least: number, sample: string, size: number): number =>
    Math.max(least, Math.ceil(textWidth(sample, size, fontFamily)) + gap);
  const left = gutter(layout.minLeft, '8,888万', amountSize);
  const right = gutter(layout.minRight, '888', countSize);
  /** Attributes that press a label that is too long into its room. */
  const fit = (text: string, room: number, size: number): Markup | false =>
    textWidth(text, size, fontFamily) > room && html`textLength="${room}" lengthAdjust="spacingAndGlyphs"`;
  return {
    ...layout,
    left,
    right,
    fitAmount: (text: string) => fit(text, left - gap, amountSize),
    fitCount: (text: string) => fit(text, right - gap, countSize),
  };
}

export type SalesChartGutters = ReturnType<typeof salesDailyTrendAxisGutters>;
