/** The charts are drawn into pictures of a fixed size in units of their own and scale with their card. */

/** The style sheet changes to larger letters at the same width, so that they stay legible in a smaller picture. */
const compactCharts = '(max-width: 760px)';

/** A phone that is turned needs its charts drawn anew. */
export function followCompactCharts(changed: () => void, signal: AbortSignal): void {
  matchMedia(compactCharts).addEventListener('change', changed, { signal });
}

export interface SalesChartLayout {
  readonly compactChart: boolean;
  readonly width: number;
  readonly height: number;
  /** What the plot leaves free for labels. */
  readonly top: number;
  readonly bottom: number;
}

export function salesDailyTrendLayout() {
  const compactChart = matchMedia(compactCharts).matches;
  return {
    compactChart,
    width: 760,
    height: 456,
    top: 38.4,
    bottom: compactChart ? 50.4 : 55.2,
    minLeft: compactChart ? 66 : 68,
    minRight: compactChart ? 42 : 60,
  } satisfies SalesChartLayout & Record<string, unknown>;
}

export function salesPeriodComparisonLayout() {
  const { compactChart, width, top, bottom, minRight } = salesDailyTrendLayout();
  return {
    compactChart,
    width,
    height: 592.8,
    top,
    bottom,
    right: minRight,
    minLeft: compactChart ? 48 : 42,
  } satisfies SalesChartLayout & Record<string, unknown>;
}

/** Where the curves are, within the picture. */
export interface ChartPlot {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

export function plotWithin(layout: SalesChartLayout, left: number, right: number): ChartPlot {
  const { width, height, top, bottom } = layout;
  return { left, top, width: width - left - right, height: height - top - bottom };
}
