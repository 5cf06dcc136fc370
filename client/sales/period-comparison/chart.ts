/*
 * Draws the comparison of periods as curves and answers taps, drags and pinches on it. Each call
 * to render makes a new chart object, which writes the legend and the picture and binds its
 * listeners to the signal of that drawing. The chosen measure lives on the switch in the page,
 * while the selected period and the zoom live in the object. A full draw writes the markup and
 * then places it; a zoom only places what is there. Tooltip and ranking list take each other's
 * place.
 */
import type { PeriodComparison, SalesPoint } from '../../../contract/sales';
import { $, html, setHtml } from '../../core/dom';
import {
  isZoomed,
  type SalesChartAxis,
  type SalesChartViewport,
  type SalesChartZoom,
  salesComparisonViewport,
} from '../charts/axes';
import { beginDrawing, emptyChart } from '../charts/drawing';
import { followGestures } from '../charts/gestures';
import { type ChartPlot, followCompactCharts, plotWithin, salesPeriodComparisonLayout } from '../charts/layout';
import { dotOf, followPoints, nearestOf, spotInPicture } from '../charts/points';
import { endReveal, playSalesTrendReveal } from '../charts/reveal';
import type { Spot } from '../charts/zooming';
import { drawLegend, emptyLegend, markSelected } from './legend';
import { comparisonPicture, comparisonPlot, comparisonX, metricCaption, placeComparison } from './picture';
import { hideRanking, rankingMarkup, shownRanking, showRanking } from './ranking';
import { axisPoints, firstSelected, type Metric, periodsAt, positionOf, valueAxis, wholePeriods } from './series';
import { hideComparisonTooltip, showComparisonTooltip } from './tooltip';

const container = (): HTMLElement | null => $('#salesPeriodComparison');
const resetButton = (): HTMLElement | null => $('#salesComparisonReset');
const metricSwitch = (): HTMLElement | null => $('#salesComparisonMetric');
/**
 * Anything but "count", a missing switch included, means amounts.
 */
const currentMetric = (): Metric => (metricSwitch()?.dataset.metric === 'count' ? 'count' : 'amount');

/** A curve for each period; without a choice the present one is selected. */
export function renderSalesPeriodComparison(comparison: PeriodComparison, selected = firstSelected(comparison)): void {
  // Without the container in the page nothing is drawn and no listener is added.
  const chart = container();
  if (!chart) return;
  if (axisPoints(comparison).length > 0) new ComparisonChart(chart, comparison, selected).start();
  else {
    // The placeholder leaves the legend alone, so the entries of the former periods have to go
    // here.
    emptyLegend();
    renderSalesPeriodComparisonPlaceholder('这些周期没有销售');
  }
}

/** The empty frame and why it is empty; without a message the curves are on their way. */
export function renderSalesPeriodComparisonPlaceholder(message = '正在读取周期对比…', isError = false): void {
  const chart = container();
  if (!chart) return;
  // Starts a drawing of its own although nothing is bound to its signal: the placeholder takes the
  // place of whatever was drawn before.
  beginDrawing(chart);
  endReveal(chart);
  hideComparisonTooltip();
  resetButton()?.classList.add('hidden');
  const layout = salesPeriodComparisonLayout();
  const plot = plotWithin(layout, layout.minLeft, layout.right);
  const base = plot.top + plot.height;
  const texts = html`<text class="sales-chart-caption" x="${plot.left}" y="${plot.top - 16}">${metricCaption(currentMetric())}</text><g class="sales-chart-labels is-amounts"><text x="${plot.left - 9}" y="${base + 4}">0</text></g>`;
  // Down the left edge to the zero line, then right along it.
  const axisPath = `M ${plot.left} ${plot.top} V ${base} H ${plot.left + plot.width}`;
  setHtml(chart, emptyChart({ layout, plot, axisPath, labels: texts, message, isError }));
}

/** From here on a finger on the time axis reads place by place. */
const dragDistance = 8;

/**
 * One drawing of one comparison in one measure. Switching the measure makes a new object;
 * selecting, zooming and changing the layout keep this one.
 */
class ComparisonChart {
  readonly #chart: HTMLElement;
  readonly #comparison: PeriodComparison;
  /**
   * Read before the constructor's body runs, which needs it for the value axis.
   */
  readonly #metric = currentMetric();
  readonly #axis: SalesChartAxis;
  readonly #axisPoints: readonly SalesPoint[];
  #selected: number;
  #zoom: SalesChartZoom = { x: 1, y: 1 };
  /**
   * Where the finger landed on the time axis, and whether it has since moved far enough to count
   * as a drag.
   */
  #scrub = { from: 0, isDrag: false };

  constructor(chart: HTMLElement, comparison: PeriodComparison, selected: number) {
    this.#chart = chart;
    this.#comparison = comparison;
    this.#selected = selected;
    this.#axis = valueAxis(comparison, this.#metric);
    this.#axisPoints = axisPoints(comparison);
  }

  start(): void {
    const signal = beginDrawing(this.#chart);
    hideComparisonTooltip();
    // Only marks the other curve; nothing is drawn again, so the zoom stays as it is.
    const select = (index: number): void => {
      this.#selected = index;
      markSelected(this.#chart, index);
      hideComparisonTooltip();
      // On a phone it may lie over the whole chart.
      hideRanking(this.#chart);
    };
    // The legend has to stand before the drawing, because marking the selected period also touches
    // its entries.
    drawLegend(this.#comparison, this.#metric, select, signal);
    this.#draw(true);
    this.#bindMetric(signal);
    this.#bindPoints(signal);
    const readAmounts = (spot: Spot): void => this.#scrubAmounts(spot);
    followGestures(
      {
        container: this.#chart,
        layout: salesPeriodComparisonLayout(),
        strips: [
          {
            selector: '[data-sales-comparison-time-axis]',
            start: (spot) => {
              this.#scrub = { from: spot.x, isDrag: false };
              this.#scrubTimes(spot);
            },
            // Once a drag, it stays one until the next start: from 100, a move to 105 still lists
            // whole days, 108 makes it a drag, and going back to 101 changes nothing.
            move: (spot) => {
              this.#scrub.isDrag ||= Math.abs(spot.x - this.#scrub.from) >= dragDistance;
              this.#scrubTimes(spot);
            },
          },
          { selector: '[data-sales-comparison-amount-axis]', start: readAmounts, move: readAmounts },
        ],
        pointSelector: '.sales-comparison-point',
        resetButton: resetButton(),
        // Handed over as functions, so that each call works with the present zoom and layout.
        plot: () => this.#plot(),
        view: () => this.#view(),
        zoomTo: (zoom) => {
          this.#zoom = zoom;
        },
        redraw: (isMoving) => this.#place(isMoving),
      },
      signal,
    );
    // Draws again without the reveal; selection and zoom are kept, since they live in this object.
    followCompactCharts(() => this.#draw(), signal);
  }

  #plot = (): ChartPlot => comparisonPlot(this.#axis, this.#metric);
  #view = (): SalesChartViewport => salesComparisonViewport(this.#axis, this.#axisPoints.length, this.#zoom);

  /**
   * The new markup knows neither positions nor selection, so both are applied again. The reveal
   * comes last, because placing ends any reveal that is running.
   */
  #draw(withReveal = false): void {
    setHtml(this.#chart, html`${comparisonPicture(this.#comparison, this.#metric, this.#plot())}${rankingMarkup}`);
    this.#place();
    markSelected(this.#chart, this.#selected);
    if (withReveal) playSalesTrendReveal(this.#chart);
  }

  /**
   * Moves the existing picture to the present view. Tooltip and list are hidden first, as they
   * would point at places that have shifted.
   */
  #place(isMoving = false): void {
    endReveal(this.#chart);
    hideComparisonTooltip();
    hideRanking(this.#chart);
    const view = this.#view();
    placeComparison(this.#chart, {
      comparison: this.#comparison,
      metric: this.#metric,
      axisPoints: this.#axisPoints,
      view,
      plot: this.#plot(),
      isMoving,
    });
    this.#chart.classList.toggle('is-zoomed', isZoomed(view));
    resetButton()?.classList.toggle('hidden', !isZoomed(view));
  }

  #bindMetric(signal: AbortSignal): void {
    const buttons = [...(metricSwitch()?.querySelectorAll<HTMLButtonElement>('[data-metric]') ?? [])];
    for (const button of buttons) {
      button.ariaPressed = String(button.dataset.metric === this.#metric);
      button.addEventListener(
        'click',
        () => {
          const group = metricSwitch();
          if (!group || button.dataset.metric === this.#metric) return;
          // The switch must hold the new measure before rendering, because the new chart reads it
          // from there. The selection is passed on; the zoom starts again at the whole.
          group.dataset.metric = button.dataset.metric;
          renderSalesPeriodComparison(this.#comparison, this.#selected);
        },
        { signal },
      );
    }
  }

  #bindPoints(signal: AbortSignal): void {
    followPoints(
      this.#chart,
      '.sales-comparison-point',
      { select: (point) => this.#show(point, 'press'), dismiss: hideComparisonTooltip },
      signal,
    );
    // Listens on the chart and not on the list, which is replaced with every full draw.
    this.#chart.addEventListener(
      'click',
      ({ target }) => {
        if (target instanceof Element && target.closest('.sales-comparison-rank')) hideRanking(this.#chart);
      },
      { signal },
    );
    $('#salesComparisonTooltip')?.addEventListener('click', hideComparisonTooltip, { signal });
  }

  #show(point: Element, selection: 'press' | 'scrub'): void {
    hideRanking(this.#chart);
    showComparisonTooltip(point, selection);
  }

  /** Lists the periods at the place that is nearest; a tap on the hours of several days lists the days. */
  #scrubTimes(spot: Spot): void {
    const at = spotInPicture(this.#chart, spot);
    if (!at) return;
    const [view, plot] = [this.#view(), this.#plot()];
    // From picture to position: with the plot starting at 50 and 300 wide, a view from 0 to 4
    // turns x = 200 into 2.
    const wanted = view.xMinimum + ((at.x - plot.left) / plot.width) * view.xSpan;
    // The small margin keeps positions at the very edge that rounding has pushed just outside.
    const visible = this.#axisPoints
      .map(positionOf)
      .filter((position) => position >= view.xMinimum - 0.001 && position <= view.xMaximum + 0.001);
    const nearest = nearestOf(visible, (position) => Math.abs(position - wanted));
    // Position 0 is a valid answer, so only undefined means that nothing is in view.
    if (nearest === undefined) {
      hideRanking(this.#chart);
      return;
    }
    // Whole days are listed only for curves by the hour, and only until the finger has dragged.
    const isWhole = this.#comparison.granularity === 'hour' && !this.#scrub.isDrag;
    const key = isWhole ? 'whole' : String(nearest);
    // While the finger stays nearest to the same place, the list on show is left as it is.
    if (shownRanking(this.#chart) === key) return;
    hideComparisonTooltip();
    const rows = isWhole
      ? wholePeriods(this.#comparison, this.#metric)
      : periodsAt(this.#comparison, nearest, this.#metric);
    const cursorX = isWhole ? null : comparisonX(nearest, view, plot);
    showRanking(this.#chart, { key, rows, cursorX }, this.#comparison, this.#metric);
  }

  /** Shows the point whose value is nearest. */
  #scrubAmounts(spot: Spot): void {
    hideRanking(this.#chart);
    const at = spotInPicture(this.#chart, spot);
    if (!at) return;
    const visible = [...this.#chart.querySelectorAll('.sales-comparison-point[display="inline"]')];
    // Only the height counts, so points of every period take part, wherever the finger is
    // sideways.
    const nearest = nearestOf(visible, (point) => Math.abs(Number(dotOf(point)?.getAttribute('cy')) - at.y));
    if (nearest) this.#show(nearest, 'scrub');
    else hideComparisonTooltip();
  }
}
