import { html, type Markup } from '../../core/dom';
import { one, type PlotPoint } from './curve';
import type { ChartPlot, SalesChartLayout } from './layout';

/** What both charts draw around their curves. */

const drawings = new WeakMap<Element, AbortController>();

/** Ends whatever belonged to the last thing that the chart showed: its gestures, listeners and timers. */
export function beginDrawing(chart: Element): AbortSignal {
  drawings.get(chart)?.abort();
  const drawing = new AbortController();
  drawings.set(chart, drawing);
  chart.classList.remove('is-zoomed', 'is-panning');
  return drawing.signal;
}

export const gridLine = ({ left, width }: ChartPlot, y: number): Markup =>
  html`<path class="sales-chart-grid" d="M ${left} ${one(y)} H ${one(left + width)}"/>`;

export interface ChartLabel {
  readonly x: number;
  readonly y: number;
  readonly text: string;
  /** Further attributes. */
  readonly fit?: Markup | false;
}

export const labels = (kind: 'amounts' | 'counts' | 'times', all: readonly ChartLabel[]): Markup =>
  html`<g class="sales-chart-labels is-${kind}">${all.map(
    ({ x, y, text, fit }) => html`<text x="${one(x)}" y="${one(y)}" ${fit}>${text}</text>`,
  )}</g>`;

/** The plot's rectangle; whatever is zoomed out of it can't be seen. */
export const plotClip = (id: string, { left, top, width, height }: ChartPlot): Markup =>
  html`<clipPath id="${id}"><rect data-chart-plot x="${left}" y="${top}" width="${width}" height="${height}"/></clipPath>`;

interface EmptyChart {
  readonly layout: SalesChartLayout;
  readonly plot: ChartPlot;
  /** Its axes. */
  readonly axisPath: string;
  readonly labels?: Markup;
  readonly message: string;
  readonly isError: boolean;
}

export function emptyChart({ layout, plot, axisPath, labels: texts, message, isError }: EmptyChart): Markup {
  const grid = [0, 1, 2, 3].map((line) => gridLine(plot, plot.top + (plot.height * line) / 4));
  return html`<svg viewBox="0 0 ${layout.width} ${layout.height}" aria-hidden="true">${grid}<path class="sales-chart-axis" d="${axisPath}"/>${texts}</svg><p class="sales-trend-load-status ${isError && 'is-error'}" role="${isError ? 'alert' : 'status'}">${message}</p>`;
}

/**
 * Brings a point's circles to their place; out of sight it can't be chosen. While fingers move the chart, only what is
 * seen follows them: each circle costs a slow phone its time.
 */
export function placePoint(
  group: Element | undefined,
  { x, y }: PlotPoint,
  { left, top, width, height }: ChartPlot,
  isMoving: boolean,
): void {
  const dot = group?.lastElementChild;
  if (!group || !dot) return;
  const isInSight = x >= left - 0.01 && x <= left + width + 0.01 && y >= top - 0.01 && y <= top + height + 0.01;
  group.setAttribute('display', isInSight ? 'inline' : 'none');
  if (isInSight || !isMoving) place(dot, x, y);
  if (!isMoving) place(dot.previousElementSibling, x, y);
}

function place(circle: Element | null, x: number, y: number): void {
  circle?.setAttribute('cx', String(one(x)));
  circle?.setAttribute('cy', String(one(y)));
}
