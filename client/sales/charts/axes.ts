/** The values that a chart's axes show, and the part of them that is in sight while it is zoomed. */

export interface SalesChartAxis {
  readonly maximum: number;
  /** Between two ticks. */
  readonly step: number;
  readonly ticks: readonly number[];
  /**
   * Set for comparison axes alone, and handed on by their viewport so that zoomed steps keep the
   * same lower limit.
   */
  readonly minimumStep?: number;
}

/** How far a chart is zoomed, and around what; without a centre around the middle. */
export interface SalesChartZoom {
  x: number;
  y: number;
  centerX?: number;
  centerY?: number;
}

/** The part of both axes that is in sight. */
export interface SalesChartViewport {
  /**
   * The index of the last point, but at least 1: 24 points give 23.
   */
  readonly baseXMaximum: number;
  readonly zoomX: number;
  readonly zoomY: number;
  /**
   * Both centres are the ones after clamping, so a zoom that is built from them shows the same
   * window again.
   */
  readonly centerX: number;
  readonly centerY: number;
  readonly xMinimum: number;
  readonly xMaximum: number;
  readonly xSpan: number;
  readonly yMinimum: number;
  readonly yMaximum: number;
  readonly ySpan: number;
  readonly yStep: number;
  readonly yTicks: readonly number[];
}

export const mostZoom = 10;

export const salesComparisonClamp = (value: number, minimum: number, maximum: number): number =>
  Math.max(minimum, Math.min(maximum, value));

/**
 * The step must be above zero, or the loop wouldn't end.
 */
function ticksFrom(first: number, last: number, step: number): number[] {
  const ticks: number[] = [];
  for (let tick = first; tick <= last; tick += step) ticks.push(tick);
  return ticks;
}

/** The smallest of these round numbers that is not below the wanted one: 1, 2 and 5, say, then 10, 20 and 50. */
function roundUp(wanted: number, digits: readonly number[]): number {
  // The wanted number must be above zero, as it has no logarithm otherwise. For 30,864 the
  // magnitude is 10,000 and the ratio 3.0864, so the digits 1, 2.5 and 5 give 50,000.
  const magnitude = 10 ** Math.floor(Math.log10(wanted));
  // A ratio above the last digit goes to the next power of ten: 75 becomes 100.
  return (digits.find((digit) => wanted / magnitude <= digit) ?? 10) * magnitude;
}

function axisUpTo(top: number, step: number): SalesChartAxis {
  // The axis ends on a whole step, so its top has a tick: 123,456 in steps of 50,000 ends at
  // 150,000.
  const maximum = Math.ceil(top / step) * step;
  return { maximum, step, ticks: ticksFrom(0, maximum, step) };
}

export function salesComparisonAxis(value: unknown, divisions = 6, minimumStep = 100_000): SalesChartAxis {
  // A missing or unreadable value counts as 0, and the lower limit still gives the axis one step
  // of height.
  const top = Math.max(Number(value) || 0, minimumStep);
  // The divisions are a wish: 1,000,000 in 4 asks for 250,000, which rounds up to 500,000 and
  // leaves two steps.
  const wanted = Math.max(minimumStep, top / Math.max(1, divisions));
  return { ...axisUpTo(top, Math.max(minimumStep, roundUp(wanted, [1, 2, 5]))), minimumStep };
}

export function salesTrendAxis(value: unknown, divisions = 4): SalesChartAxis {
  const top = Math.max(Number(value) || 0, 1);
  return axisUpTo(top, Math.max(0.01, roundUp(top / Math.max(1, divisions), [1, 2.5, 5])));
}

const tickDivisor = (zoom: number): number => (zoom >= 7.5 ? 10 : zoom >= 3.5 ? 5 : zoom >= 1.5 ? 2 : 1);

/**
 * Steps are rounded up to whole numbers, as receipts can't be halved: a step of 5 at zoom 2
 * becomes 3 if the minimum is 1.
 */
export const salesComparisonZoomTickStep = (step: number, zoom: number, minimumStep = 100_000): number =>
  Math.max(minimumStep, Math.ceil(step / tickDivisor(zoom)));

const salesTrendZoomTickStep = (step: number, zoom: number): number => Math.max(0.001, step / tickDivisor(zoom));

function viewport(
  axis: SalesChartAxis,
  pointCount: number,
  zoom: SalesChartZoom,
  tickStep: (zoomY: number) => number,
): SalesChartViewport {
  // A single point would otherwise make a range of no width.
  const baseXMaximum = Math.max(1, pointCount - 1);
  // NaN has to become 1 before the clamp, which would let it through.
  const zoomX = salesComparisonClamp(Number(zoom.x) || 1, 1, mostZoom);
  const zoomY = salesComparisonClamp(Number(zoom.y) || 1, 1, mostZoom);
  const x = within(baseXMaximum, zoomX, zoom.centerX);
  const y = within(axis.maximum, zoomY, zoom.centerY);
  const yStep = tickStep(zoomY);
  // A millionth of a step, so that rounding errors don't drop a tick right at the edge of the
  // window.
  const slack = yStep * 0.000001;
  // Ticks stay on multiples of the step while the window moves: from 60,000 in steps of 25,000 the
  // first is 75,000.
  const firstTick = Math.ceil((y.minimum - slack) / yStep) * yStep;
  return {
    baseXMaximum,
    zoomX,
    zoomY,
    centerX: x.center,
    centerY: y.center,
    xMinimum: x.minimum,
    xMaximum: x.maximum,
    xSpan: x.span,
    yMinimum: y.minimum,
    yMaximum: y.maximum,
    ySpan: y.span,
    yStep,
    // "-0" would be read out and shown.
    yTicks: ticksFrom(firstTick + 0, y.maximum + slack, yStep),
  };
}

/** The window never leaves the whole range. */
function within(whole: number, zoom: number, wantedCenter = whole / 2) {
  const span = whole / zoom;
  // Half a span stays free at either end. At zoom 1 both limits are the middle, so the wanted
  // centre has no effect. A zoom below 1 would put the limits in the wrong order.
  const center = salesComparisonClamp(wantedCenter, span / 2, whole - span / 2);
  return { span, center, minimum: center - span / 2, maximum: center + span / 2 };
}

export const salesComparisonViewport = (
  axis: SalesChartAxis,
  pointCount: number,
  zoom: SalesChartZoom,
): SalesChartViewport =>
  viewport(axis, pointCount, zoom, (zoomY) => salesComparisonZoomTickStep(axis.step, zoomY, axis.minimumStep));

export const salesTrendViewport = (
  axis: SalesChartAxis,
  pointCount: number,
  zoom: SalesChartZoom,
): SalesChartViewport => viewport(axis, pointCount, zoom, (zoomY) => salesTrendZoomTickStep(axis.step, zoomY));

/**
 * The small tolerance lets a zoom of 1.005, as fingers may leave it, count as none.
 */
export const isZoomed = ({ zoomX, zoomY }: SalesChartViewport): boolean => zoomX > 1.01 || zoomY > 1.01;
