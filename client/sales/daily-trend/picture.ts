/*
 * Draws the sales of a period as one SVG with two curves, amounts and receipts, in two steps.
 * `trendPicture` builds the markup that doesn't depend on the view: frame, cursor, one focusable
 * group for each amount and each receipt count, and curve paths that have no `d` yet. `placeTrend`
 * then takes that element and a view, and fills in scales, labels, curves and the places of the
 * points; it can run again on the same element after each move or zoom. The second step needs the
 * elements of the first and the same series, because points are matched to their groups by order
 * alone. `trendScale` puts both curves on one vertical scale, so they move and zoom together.
 */
import type { SalesPoint, SalesTrend } from '../../../contract/sales';
import { html, type Markup, setHtml } from '../../core/dom';
import { count, money } from '../../ui/numbers/amounts';
import type { SalesChartViewport } from '../charts/axes';
import { one, smoothSalesCurvePath } from '../charts/curve';
import { type ChartLabel, gridLine, labels, placePoint, plotClip } from '../charts/drawing';
import type { SalesChartGutters } from '../charts/gutters';
import type { ChartPlot } from '../charts/layout';
import { salesRangeLabel } from '../periods/presets';
import {
  amountLabel,
  countLabels,
  type Granularity,
  isDrawable,
  positionOf,
  type TrendSeries,
  timeLabels,
  timeText,
} from './series';

/** From positions and values to places in the picture. */
interface TrendScale {
  /**
   * Takes a position along the time axis, in the units of `view.xMinimum`, not an index into the
   * points.
   */
  x(position: number): number;
  amountY(amount: number): number;
  countY(receipts: number): number;
}

/**
 * Holds for one view and one plot only; after a move or zoom a new scale has to be made.
 */
export function trendScale(series: TrendSeries, view: SalesChartViewport, plot: ChartPlot): TrendScale {
  // SVG counts y downwards, so the distance is taken from the maximum: `yMaximum` lands on
  // `plot.top`, and `yMaximum - ySpan` on the bottom edge. With a view from 0 to 4000 and a plot
  // 200 high, 1000 lies 150 below the top.
  const amountY = (amount: number): number => plot.top + ((view.yMaximum - amount) / view.ySpan) * plot.height;
  return {
    x: (position) => plot.left + ((position - view.xMinimum) / view.xSpan) * plot.width,
    amountY,
    // Receipts are first turned into the amount at the same share of the axis, so one view serves
    // both. With `countMaximum` 12 and an axis maximum of 4000, 3 receipts stand where an amount
    // of 1000 does.
    countY: (receipts) => amountY((receipts / series.countMaximum) * series.axis.maximum),
  };
}

const periodWords: Record<Granularity, string> = { hour: '每小时', day: '每日', month: '每月' };
export const timeWord = (granularity: Granularity): string => (granularity === 'hour' ? '时间' : '日期');

/** Everything that stays while the chart is moved; `placeTrend` brings it to its place. */
export function trendPicture(
  { start_date, end_date, granularity }: SalesTrend,
  { points }: TrendSeries,
  { width, height, bottom }: SalesChartGutters,
  plot: ChartPlot,
): Markup {
  // SVG y of the time axis: the frame, the cursor and the strip below the plot all meet here.
  const base = plot.top + plot.height;
  const right = one(plot.left + plot.width);
  // Points that aren't drawable get no group at all. `placePoints` filters by the same test and
  // counts on it.
  const drawable = points.filter(isDrawable);
  const label = `${salesRangeLabel(start_date, end_date)}${periodWords[granularity]}销售金额与单据数量`;
  // All amount groups are written before all receipt groups. `placePoints` finds a receipt's group
  // by adding the number of drawable points, so mixing the two lists would put dots on the wrong
  // curve.
  return html`<svg viewBox="0 0 ${width} ${height}" role="group" aria-label="${label}">
    ${plotClip('salesTrendPlot', plot)}
    <g data-trend-scale></g>
    <path class="sales-chart-axis" d="M ${plot.left} ${plot.top} V ${one(base)} H ${right} V ${plot.top}"/>
    <path class="sales-trend-cursor" visibility="hidden" d="M 0 ${plot.top} V ${one(base)}"/>
    <g class="sales-chart-curves" clip-path="url(#salesTrendPlot)">
      <path class="sales-trend-line"/><path class="sales-trend-count-line"/>
      ${drawable.map((point) => amountPoint(point, granularity))}${drawable.map((point) => countPoint(point, granularity))}
    </g>
    <g data-trend-times></g>
    <rect class="sales-chart-strip" data-chart-control data-trend-strip x="${plot.left}" y="${one(base)}" width="${plot.width}" height="${bottom}"/>
  </svg>`;
}

/**
 * Only amounts carry a `<title>`; `countPoint` leaves that argument out.
 */
function amountPoint(point: SalesPoint, granularity: Granularity): Markup {
  const time = timeText(point, granularity);
  const amount = money(point.sale_amount);
  const word = timeWord(granularity);
  return pointGroup(point, time, `${word} ${time}，${amount}`, 'sales-trend-dot', `${word}：${time}，${amount}`);
}

/**
 * The spoken label names the amount too, so whoever reaches the receipt dot hears both values of
 * that time.
 */
function countPoint(point: SalesPoint, granularity: Granularity): Markup {
  const time = timeText(point, granularity);
  const label = `${time}，${money(point.sale_amount)}，${count(Number(point.receipt_count))} 张单据`;
  return pointGroup(point, time, label, 'sales-trend-count-dot');
}

/**
 * The `data-` attributes are what `TrendTooltip` reads when a point is chosen, already formatted;
 * renaming one would leave its line in the tooltip blank. An empty `title` makes no `<title>`
 * element. The circles get no centre here, as that depends on the view.
 */
function pointGroup(point: SalesPoint, time: string, label: string, dot: string, title = ''): Markup {
  return html`<g class="sales-trend-point" tabindex="0" role="button" aria-label="${label}" data-time="${time}" data-amount="${money(point.sale_amount)}" data-count="${count(Number(point.receipt_count))}">${title && html`<title>${title}</title>`}<circle class="sales-trend-hit" r="14"/><circle class="${dot}" r="4.5"/></g>`;
}

/**
 * What one placing needs. `series` must be the one the picture was drawn from; `view` and `plot`
 * may differ each time.
 */
interface PlacedTrend {
  readonly granularity: Granularity;
  readonly series: TrendSeries;
  readonly view: SalesChartViewport;
  readonly gutters: SalesChartGutters;
  readonly plot: ChartPlot;
  readonly isMoving: boolean;
}

/** Moves what is drawn, without making it anew: a finger that zooms waits for nothing. */
export function placeTrend(chart: Element, { granularity, series, view, gutters, plot, isMoving }: PlacedTrend): void {
  // Made once and shared by labels, curves and points, so that they can't drift apart within one
  // placing.
  const scale = trendScale(series, view, plot);
  const find = (selector: string): Element | null => chart.querySelector(selector);

  // Labels to the left of the plot, 9 units off its edge. The 4 added to y lowers the text, since
  // SVG sets text by its baseline.
  const amounts = view.yTicks.map((tick): ChartLabel => {
    const text = amountLabel(tick);
    return { x: plot.left - 9, y: scale.amountY(tick) + 4, text, fit: gutters.fitAmount(text) };
  });
  const counts = countLabels(series, view).map(
    (text, line): ChartLabel => ({
      x: plot.left + plot.width + 9,
      y: plot.top + plot.height * (1 - line / 4) + 4,
      text,
      fit: gutters.fitCount(text),
    }),
  );
  const grid = view.yTicks.map((tick) => gridLine(plot, scale.amountY(tick)));
  setHtml(find('[data-trend-scale]'), html`${grid}${labels('amounts', amounts)}${labels('counts', counts)}`);

  // Given the same `scale.x` as the points, so that the space between labels is measured in drawn
  // units, after zooming.
  const times = timeLabels(series.points, view, { granularity, compactChart: gutters.compactChart, x: scale.x });
  const y = gutters.height - 14;
  setHtml(
    find('[data-trend-times]'),
    labels(
      'times',
      times.map((label) => ({ ...label, y })),
    ),
  );

  find('.sales-trend-line')?.setAttribute(
    'd',
    curve(series, scale, (point) => scale.amountY(Number(point.sale_amount))),
  );
  find('.sales-trend-count-line')?.setAttribute(
    'd',
    curve(series, scale, (point) => scale.countY(Number(point.receipt_count))),
  );
  // Points are placed by the same scale as the curves, which keeps the dots on their lines.
  placePoints(chart, { series, scale, plot, isMoving });
}

/**
 * `plot_position` goes first, then `position`, then the place in the list. The index must
 * therefore be that of the whole list, not of a filtered one.
 */
const drawnPosition = (point: SalesPoint, index: number): number => point.plot_position ?? positionOf(point, index);

/** In pieces, where points are missing between others. */
function curve({ points }: TrendSeries, scale: TrendScale, y: (point: SalesPoint) => number): string {
  const x = (point: SalesPoint, index: number): number => scale.x(drawnPosition(point, index));
  const query = window.VarnoDocumentQuery;
  if (query) return query.curve(points, x, y, smoothSalesCurvePath);
  // x is worked out before the undrawable points are dropped: a point without a position goes by
  // its index, which filtering would shift.
  const known = points.map((point, index) => isDrawable(point) && { x: x(point, index), y: y(point) });
  return smoothSalesCurvePath(known.filter((point) => point !== false));
}

/** First those of the amounts, then those of the receipts. */
function placePoints(
  chart: Element,
  {
    series: { points },
    scale,
    plot,
    isMoving,
  }: Pick<PlacedTrend, 'series' | 'plot' | 'isMoving'> & { scale: TrendScale },
): void {
  // In document order, amounts first, as `trendPicture` wrote them.
  const groups = chart.querySelectorAll('.sales-trend-point');
  // `entries()` comes before the filter so that each point keeps its index in the whole series.
  const drawable = [...points.entries()].filter(([, point]) => isDrawable(point));
  // `order` counts drawable points and finds the group; `index` counts all points and finds the x.
  // If the second of five points is missing, the third has index 2 but order 1: its amount is
  // group 1 and its receipts are group 4 + 1 = 5.
  for (const [order, [index, point]] of drawable.entries()) {
    const x = scale.x(drawnPosition(point, index));
    placePoint(groups[order], { x, y: scale.amountY(Number(point.sale_amount)) }, plot, isMoving);
    placePoint(groups[drawable.length + order], { x, y: scale.countY(Number(point.receipt_count)) }, plot, isMoving);
  }
}
