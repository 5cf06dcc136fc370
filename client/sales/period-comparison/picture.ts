/*
 * Draws the chart that compares several sales periods, in two steps. comparisonPicture makes the
 * SVG once, with a group for every period and a focusable group for every counted point, but
 * without coordinates for curves and dots. placeComparison then works these out from the current
 * viewport, writes them into the existing elements and can run again whenever the view changes.
 * The two are tied together by order: a period's group holds its line first and then its points,
 * filtered by the same isCounted test, so the n-th place belongs to the n-th point group.
 */
import type { PeriodComparison, SalesPeriod, SalesPoint } from '../../../contract/sales';
import { html, type Markup, setHtml } from '../../core/dom';
import { count } from '../../ui/numbers/amounts';
import type { SalesChartAxis, SalesChartViewport } from '../charts/axes';
import { one, smoothSalesCurvePath } from '../charts/curve';
import { gridLine, labels, placePoint, plotClip } from '../charts/drawing';
import { type ChartPlot, plotWithin, salesPeriodComparisonLayout } from '../charts/layout';
import { comparedColor, currentColor } from '../charts/palette';
import { isCounted, type Metric, pointTexts, pointValue, positionOf } from './series';

/** "123万" */
const salesComparisonWan = (amount?: number | null): string => `${Math.round((amount ?? 0) / 10_000)}万`;

const axisLabel = (value: number, metric: Metric): string =>
  metric === 'count' ? count(Math.round(value)) : salesComparisonWan(value);

/** The longest label decides how much room stays for the curves. */
export function comparisonPlot({ maximum }: SalesChartAxis, metric: Metric): ChartPlot {
  const layout = salesPeriodComparisonLayout();
  const { length } = axisLabel(maximum, metric);
  // The width is estimated from the number of characters: 14 units each on the compact layout, 8
  // otherwise, plus a margin that is larger for amounts. A maximum of 1,200,000 reads 120万, four
  // characters, so it needs 4 × 8 + 26 = 58 units, or 82 when compact.
  const needed = length * (layout.compactChart ? 14 : 8) + (metric === 'amount' ? 26 : 18);
  return plotWithin(layout, Math.max(layout.minLeft, needed), layout.right);
}

export const metricCaption = (metric: Metric): string => (metric === 'count' ? '客单数（张）' : '销售金额');

/**
 * The index is the period's place in comparison.periods, not its place by date, so a curve and its
 * line in the ranking get the same colour.
 */
export const periodColor = ({ is_current }: SalesPeriod, index: number): string =>
  is_current ? currentColor : comparedColor(index);

const unitWords = { day: '按天', week: '按周', month: '按月' } as const;

/** Everything that stays while the chart is moved; `placeComparison` brings it to its place. */
export function comparisonPicture(comparison: PeriodComparison, metric: Metric, plot: ChartPlot): Markup {
  const { width, height, bottom } = salesPeriodComparisonLayout();
  const { left, top } = plot;
  const base = one(top + plot.height);
  const { unit, periods } = comparison;
  const label = `${unitWords[unit]}对比${metricCaption(metric)}，共 ${periods.length} 个营业区间`;
  // The scale, the times and the curves are still empty here; placeComparison finds them by these
  // data attributes and class names, so both sides must change together.
  return html`<svg viewBox="0 0 ${width} ${height}" role="group" aria-label="${label}">
    ${plotClip('salesComparisonPlot', plot)}
    <g data-comparison-scale></g>
    <path class="sales-chart-axis" d="M ${left} ${top} V ${base} H ${one(left + plot.width)}"/>
    <text class="sales-chart-caption" x="${left}" y="${top - 16}">${metricCaption(metric)}</text>
    <g class="sales-chart-curves" clip-path="url(#salesComparisonPlot)">${periods.map((period, index) => seriesGroup(comparison, period, index, metric))}</g>
    <path class="sales-trend-cursor" data-sales-comparison-time-cursor visibility="hidden" d="M 0 ${top} V ${base}"/>
    <g data-comparison-times></g>
    <rect class="sales-chart-strip" data-chart-control data-sales-comparison-amount-axis="${metric}" x="0" y="${top}" width="${left}" height="${plot.height}"/>
    <rect class="sales-chart-strip" data-chart-control data-sales-comparison-time-axis x="${left}" y="${base}" width="${plot.width}" height="${bottom}"/>
  </svg>`;
}

function seriesGroup({ granularity }: PeriodComparison, period: SalesPeriod, index: number, metric: Metric): Markup {
  const current = period.is_current && 'current';
  // Points ahead or left out get no element, so a group's index among its siblings can differ from
  // the index of its point in period.points.
  const points = period.points.filter(isCounted).map((point) => {
    // The texts travel in the markup as JSON, which lets the tooltip describe a point from its
    // element alone.
    const texts = pointTexts(point, period, { granularity, metric });
    // Empty texts are dropped before joining, so a point without a time or notes leaves no doubled
    // separator.
    const about = [texts.period, texts.date, texts.time, texts.notes].filter(Boolean).join('；');
    return html`<g class="sales-comparison-point ${current}" tabindex="0" role="button" aria-label="${about}，${texts.value.replace('：', ' ')}" data-texts="${JSON.stringify(texts)}"><title>${about}；${texts.value}</title><circle class="sales-comparison-hit" r="12"/><circle class="sales-comparison-dot" data-series-metric="${metric}" r="${period.is_current ? 4 : 3}"/></g>`;
  });
  // data-period is read back to find the points of this group. The path has to stay the first
  // child, because the children after it are taken for the points.
  return html`<g class="sales-comparison-series ${current}" data-period="${index}" style="--series-color: ${periodColor(period, index)}"><path class="sales-comparison-line" data-series-metric="${metric}"/>${points}</g>`;
}

interface PlacedComparison {
  readonly comparison: PeriodComparison;
  readonly metric: Metric;
  /** Whose times stand under the chart. */
  readonly axisPoints: readonly SalesPoint[];
  readonly view: SalesChartViewport;
  readonly plot: ChartPlot;
  readonly isMoving: boolean;
}

/**
 * Linear: xMinimum lands on the left edge of the plot and xMinimum + xSpan on the right one. With
 * xMinimum 2, xSpan 10 and a plot that starts at 60 and is 500 wide, position 7 lands at 60 + 0.5
 * × 500 = 310.
 */
export const comparisonX = (position: number, { xMinimum, xSpan }: SalesChartViewport, plot: ChartPlot): number =>
  plot.left + ((position - xMinimum) / xSpan) * plot.width;

/** Moves what is drawn, without making it anew: a finger that zooms waits for nothing. */
export function placeComparison(chart: Element, placed: PlacedComparison): void {
  const { comparison, metric, view, plot, isMoving } = placed;
  // In SVG y grows downwards, so a value is measured from yMaximum: that one lies at plot.top, and
  // yMaximum − ySpan lies on the base line.
  const y = (value: number): number => plot.top + ((view.yMaximum - value) / view.ySpan) * plot.height;
  const values = view.yTicks.map((tick) => ({ x: plot.left - 9, y: y(tick) + 4, text: axisLabel(tick, metric) }));
  setHtml(
    chart.querySelector('[data-comparison-scale]'),
    html`${view.yTicks.map((tick) => gridLine(plot, y(tick)))}${labels('amounts', values)}`,
  );
  setHtml(chart.querySelector('[data-comparison-times]'), labels('times', timeLabels(placed)));
  for (const group of chart.querySelectorAll<SVGGElement>('.sales-comparison-series')) {
    // An index that the comparison doesn't have gives an empty list instead of an error.
    const { points = [] } = comparison.periods[Number(group.dataset.period)] ?? {};
    // Numbered before filtering, because positionOf may fall back to the index in the full list;
    // filtering first would shift the points that follow a dropped one.
    const places = [...points.entries()]
      .filter(([, point]) => isCounted(point))
      .map(([index, point]) => ({
        x: comparisonX(positionOf(point, index), view, plot),
        y: y(pointValue(point, metric)),
      }));
    const [line, ...groups] = group.children;
    line?.setAttribute('d', smoothSalesCurvePath(places));
    for (const [index, place] of places.entries()) placePoint(groups[index], place, plot, isMoving);
  }
}

function timeLabels({ axisPoints, view, plot }: PlacedComparison) {
  const { compactChart, height } = salesPeriodComparisonLayout();
  // Zooming in lets more labels through. On a wide chart 24 points at zoom 1 give ceil(24 / 10) =
  // 3, so about every third is labelled; at zoom 3 it is ceil(24 / 30) = 1.
  const stride = Math.max(1, Math.ceil(axisPoints.length / ((compactChart ? 8 : 10) * view.zoomX)));
  const last = axisPoints.length - 1;
  // With 24 points and a stride of 3, the indexes 0, 3 and so on up to 18 stay, and 23 as the
  // last; 21 gives way because it is only two places from the end.
  return [...axisPoints.entries()]
    .filter(([index, point]) => {
      const position = positionOf(point, index);
      // The small tolerance keeps a point on the very edge of the view from dropping out through
      // floating-point rounding.
      const isInSight = position >= view.xMinimum - 0.0001 && position <= view.xMaximum + 0.0001;
      // The last one always stands there, and needs its room.
      return isInSight && (index === last || (index % stride === 0 && last - index >= stride));
    })
    .map(([index, point]) => ({
      x: comparisonX(positionOf(point, index), view, plot),
      y: height - 15,
      text: point.axis_label ?? '',
    }));
}
