/** The chart's own units: it scales with its card. */
export const trendChart = {
  width: 600,
  height: 310,
  left: 62,
  right: 18,
  bottom: 58,
  plotWidth: 520,
  plotHeight: 204,
  /** Where nothing was taxed. */
  baseline: 252,
} as const;

const compact = new Intl.NumberFormat('en-US', { maximumFractionDigits: 1 });

/** "123.4万", for the lines across the chart. */
export function taxTrendCompact(amount: number): string {
  const size = Math.abs(amount);
  if (size >= 100_000_000) return `${compact.format(amount / 100_000_000)}亿`;
  if (size >= 10_000) return `${compact.format(amount / 10_000)}万`;
  return String(Math.round(amount));
}

/** "123万", beside a point. */
export const taxTrendPointAmount = (amount: number): string => `${Math.round(amount / 10_000)}万`;

export interface TaxTrendPoint {
  readonly month: string;
  readonly amount: number;
  readonly x: number;
  readonly y: number;
}

export interface TaxTrendLabel {
  readonly text: string;
  /** Its middle. */
  readonly x: number;
  readonly y: number;
  readonly width: number;
}

const lineHeight = 24;
const padding = 4;
/** Above the point and below it in turn, further and further away. */
const offsets = [-24, 34, -58, 68, -92, 102, -126, 136, -160, 170, -194, 204, -228, 238];

const within = (value: number, least: number, most: number): number => Math.max(least, Math.min(most, value));

/** Puts each point's amount where it covers no other. */
export function taxTrendPointLabelLayout(points: readonly TaxTrendPoint[]): TaxTrendLabel[] {
  const { width: chartWidth, height, left, right, bottom } = trendChart;
  const placed: TaxTrendLabel[] = [];
  for (const point of points) {
    const text = taxTrendPointAmount(point.amount);
    const width = (text.length - 1) * lineHeight * 0.64 + lineHeight + 2 * padding;
    const x = within(point.x, left + width / 2, chartWidth - right - width / 2);
    const isFree = (y: number): boolean =>
      !placed.some(
        (other) =>
          Math.abs(other.x - x) < (other.width + width) / 2 + padding && Math.abs(other.y - y) < lineHeight + padding,
      );
    const candidates = offsets.map((offset) =>
      within(point.y + offset, lineHeight / 2 + padding, height - bottom + lineHeight),
    );
    placed.push({ text, x, y: candidates.find(isFree) ?? point.y - 24, width });
  }
  return placed;
}
