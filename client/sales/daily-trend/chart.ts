/*
 * Draws sales amount and number of receipts over time, or an empty frame that says why there are
 * no curves. `renderSalesDailyTrend` sets the headings, then hands the series to a `TrendChart`,
 * which builds the picture once per drawing and afterwards moves it in place when somebody zooms.
 * Gestures change the zoom, from which the view is worked out anew wherever it is needed. The
 * listeners of a chart share the signal that `beginDrawing` returns. The choice between hours and
 * half hours is held by the button on the page.
 */
import type { SalesTrend } from '../../../contract/sales';
import { $, html, setHtml, setOptionalTextContent } from '../../core/dom';
import { money } from '../../ui/numbers/amounts';
import { isZoomed, type SalesChartViewport, type SalesChartZoom, salesTrendViewport } from '../charts/axes';
import { beginDrawing, emptyChart, labels } from '../charts/drawing';
import { followGestures } from '../charts/gestures';
import { type SalesChartGutters, salesDailyTrendAxisGutters } from '../charts/gutters';
import { type ChartPlot, followCompactCharts, plotWithin } from '../charts/layout';
import { followPoints, nearestOf, spotInPicture } from '../charts/points';
import { endReveal, playSalesTrendReveal } from '../charts/reveal';
import type { Spot } from '../charts/zooming';
import { placeTrend, trendPicture, trendScale } from './picture';
import { isDrawable, positionOf, type TrendSeries, trendSeries } from './series';
import { TrendTooltip, trendTooltip } from './tooltip';

const container = (): HTMLElement | null => $('#salesDailyTrend');
const intervalButton = (): HTMLButtonElement | null => $<HTMLButtonElement>('#salesTrendInterval');
const resetButton = (): HTMLElement | null => $('#salesTrendReset');

/** Amount and number of receipts over the time that was asked for. */
export function renderSalesDailyTrend(trend: SalesTrend): void {
  const chart = container();
  if (!chart) return;
  const points = trend.points ?? [];
  const halfHours = trend.granularity === 'hour' ? (trend.half_hour_points ?? []) : [];
  // One half hour that can be drawn is enough to offer them; a list without any counts as none.
  const hasHalfHours = halfHours.some(isDrawable);
  setOptionalTextContent('salesTrendTitle', '销售金额与单据数量');
  setOptionalTextContent('salesTrendTotal', `合计 ${money(trend.sale_amount)}`);
  setOptionalTextContent('salesTrendRange', rangeText(trend, hasHalfHours));
  if (!points.some(isDrawable)) {
    // Compared with false exactly, so a point that doesn't say whether it is loaded isn't reported
    // as still to come.
    const isLoading = points.some(({ is_loaded }) => is_loaded === false);
    renderSalesDailyTrendPlaceholder(isLoading ? '这段时间的销售还没有载入，请稍后再查询' : '这段时间没有销售');
    return;
  }
  new TrendChart(chart, trend, trendSeries(points), hasHalfHours ? trendSeries(halfHours) : null).start();
}

const summaries = { hour: '按小时汇总', day: '按天汇总', month: '按月汇总' } as const;

function rangeText(trend: SalesTrend, hasHalfHours: boolean): string {
  const { start_date: start, end_date: end, granularity } = trend;
  const days = start === end ? start : `${start} 至 ${end}`;
  const text = window.VarnoDocumentQuery?.trendRange(trend) ?? `${days} · ${summaries[granularity]}`;
  // The key beside it says by which time the curves count.
  return hasHalfHours ? text.replace(/\s*·?\s*按小时汇总/, '') : text;
}

/** The empty frame and why it is empty; without a message the curves are on their way. */
export function renderSalesDailyTrendPlaceholder(message = '正在读取销售走势…', isError = false): void {
  const chart = container();
  if (!chart) return;
  beginDrawing(chart);
  endReveal(chart);
  hideInterval();
  resetButton()?.classList.add('hidden');
  const gutters = salesDailyTrendAxisGutters(chart);
  const plot = plotBetween(gutters);
  const [right, base] = [plot.left + plot.width, plot.top + plot.height];
  const feet = [
    labels('amounts', [{ x: plot.left - 9, y: base + 4, text: '0' }]),
    labels('counts', [{ x: right + 9, y: base + 4, text: '0' }]),
  ];
  // Runs down the left axis, along the base and up the right axis, which leaves the frame open at
  // the top.
  const axisPath = `M ${plot.left} ${plot.top} V ${base} H ${right} V ${plot.top}`;
  setHtml(chart, emptyChart({ layout: gutters, plot, axisPath, labels: html`${feet}`, message, isError }));
  delete chart.dataset.query;
}

function hideInterval(): void {
  const button = intervalButton();
  button?.classList.add('hidden');
  // The pressed state is left alone, so the choice of half hours is still there when the next
  // chart offers them.
  if (button) button.disabled = true;
}

const plotBetween = (gutters: SalesChartGutters): ChartPlot => plotWithin(gutters, gutters.left, gutters.right);

class TrendChart {
  readonly #chart: HTMLElement;
  readonly #trend: SalesTrend;
  readonly #main: TrendSeries;
  readonly #halfHours: TrendSeries | null;
  #zoom: SalesChartZoom = { x: 1, y: 1 };
  #gutters: SalesChartGutters;
  #plot: ChartPlot;
  /**
   * Null until the first drawing, and replaced at each one, because the element it works on is
   * replaced as well.
   */
  #tooltip: TrendTooltip | null = null;

  constructor(chart: HTMLElement, trend: SalesTrend, main: TrendSeries, halfHours: TrendSeries | null) {
    this.#chart = chart;
    this.#gutters = salesDailyTrendAxisGutters(chart);
    this.#plot = plotBetween(this.#gutters);
    this.#trend = trend;
    this.#main = main;
    this.#halfHours = halfHours;
  }

  start(): void {
    const signal = beginDrawing(this.#chart);
    // Drawn before anything is bound, so that the gestures start with the gutters and plot of the
    // picture on the page.
    this.#draw(true);
    this.#bindInterval(signal);
    this.#bindPoints(signal);
    const scrub = (spot: Spot): void => this.#scrub(spot);
    followGestures(
      {
        container: this.#chart,
        layout: this.#gutters,
        strips: [{ selector: '[data-trend-strip]', start: scrub, move: scrub }],
        pointSelector: '.sales-trend-point',
        resetButton: resetButton(),
        // Passed as functions, since a drawing replaces the plot and the view changes with the
        // zoom and the interval.
        plot: () => this.#plot,
        view: () => this.#view(),
        zoomTo: (zoom) => {
          this.#zoom = zoom;
        },
        // Moves the existing picture instead of building a new one, so the elements under the
        // fingers stay in the document during a gesture.
        redraw: (isMoving) => this.#place(isMoving),
      },
      signal,
    );
    followCompactCharts(() => this.#draw(), signal);
  }

  #series(): TrendSeries {
    // A pressed button has no effect without half hours: the null falls through to the main
    // series.
    return (intervalButton()?.ariaPressed === 'true' && this.#halfHours) || this.#main;
  }

  /** Half hours lie between the hours, on the same axis. */
  #view(): SalesChartViewport {
    // The count is that of the main series for both, so switching to half hours doesn't change
    // what a given zoom means.
    return salesTrendViewport(this.#series().axis, this.#main.points.length, this.#zoom);
  }

  #draw(withReveal = false): void {
    this.#gutters = salesDailyTrendAxisGutters(this.#chart);
    this.#plot = plotBetween(this.#gutters);
    const picture = trendPicture(this.#trend, this.#series(), this.#gutters, this.#plot);
    setHtml(this.#chart, html`${picture}${trendTooltip}`);
    // `setHtml` has just replaced the contents, so a tooltip element found earlier would no longer
    // be the one on the page.
    const tooltip = $<HTMLElement>('#salesDailyTrend .sales-trend-tooltip');
    this.#tooltip = tooltip && new TrendTooltip(this.#chart, tooltip, this.#trend);
    this.#place();
    // Comes last because `#place` ends any reveal, and would end this one too if it were started
    // before.
    if (withReveal) playSalesTrendReveal(this.#chart);
  }

  #place(isMoving = false): void {
    endReveal(this.#chart);
    // The points are about to move, and an open tooltip would stay behind at the old position.
    this.#tooltip?.hide();
    const view = this.#view();
    placeTrend(this.#chart, {
      granularity: this.#trend.granularity,
      series: this.#series(),
      view,
      gutters: this.#gutters,
      plot: this.#plot,
      isMoving,
    });
    this.#chart.classList.toggle('is-zoomed', isZoomed(view));
    resetButton()?.classList.toggle('hidden', !isZoomed(view));
  }

  #bindInterval(signal: AbortSignal): void {
    const button = intervalButton();
    if (!button) return;
    const sayWhatItDoes = (): void => {
      button.title = button.ariaPressed === 'true' ? '改为按整小时显示' : '改为按半小时显示';
    };
    button.disabled = !this.#halfHours;
    button.classList.toggle('hidden', !this.#halfHours);
    sayWhatItDoes();
    // The button outlives this chart, so the listener is tied to the signal of the drawing and not
    // to the life of the element.
    button.addEventListener(
      'click',
      () => {
        button.ariaPressed = String(button.ariaPressed !== 'true');
        sayWhatItDoes();
        // The hours in sight stay, but the height starts afresh because the other series has other
        // amounts: a zoom of 3 by 2 becomes 3 by 1.
        this.#zoom = { x: this.#zoom.x, y: 1, centerX: this.#zoom.centerX };
        this.#draw(true);
      },
      { signal },
    );
  }

  #bindPoints(signal: AbortSignal): void {
    followPoints(
      this.#chart,
      '.sales-trend-point',
      { select: (point) => this.#tooltip?.select(point, 'press'), dismiss: () => this.#tooltip?.hide() },
      signal,
    );
    this.#chart.addEventListener(
      'click',
      ({ target }) => {
        if (target instanceof Element && target.closest('.sales-trend-tooltip')) this.#tooltip?.fadeOut();
      },
      { signal },
    );
  }

  /** Chooses the point that is nearest along the axis; nothing where none was drawn. */
  #scrub(spot: Spot): void {
    // A spot that can't be placed in the picture leaves the tooltip as it is.
    const at = spotInPicture(this.#chart, spot);
    if (!at) return;
    const { points } = this.#series();
    const view = this.#view();
    const plot = this.#plot;
    const scale = trendScale(this.#series(), view, plot);
    // Points that were zoomed out of sight can't be chosen. The margin of 0.01 keeps those on the
    // very edge from being lost to rounding.
    const visible = points
      .map((point, index) => ({ point, x: scale.x(positionOf(point, index)) }))
      .filter(({ x }) => x >= plot.left - 0.01 && x <= plot.left + plot.width + 0.01);
    // Points that weren't drawn take part here, so a finger over a gap finds the gap and not the
    // hour next to it.
    const nearest = nearestOf(visible, ({ x }) => Math.abs(x - at.x));
    // The elements on the page match the drawable points in order. If position 6 isn't drawable,
    // position 7 is element 6; position 6 itself gives -1, for which there is no element, and the
    // tooltip closes.
    const order = nearest ? points.filter(isDrawable).indexOf(nearest.point) : -1;
    const group = this.#chart.querySelectorAll('.sales-trend-point')[order];
    if (group) this.#tooltip?.select(group, 'scrub');
    else this.#tooltip?.hide();
  }
}
