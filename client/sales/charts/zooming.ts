import { mostZoom, type SalesChartViewport, type SalesChartZoom, salesComparisonClamp } from './axes';
import type { ChartPlot, SalesChartLayout } from './layout';

/** What fingers on the glass do to the part of a chart that is in sight. */

/** On the screen, in pixels. */
export interface Spot {
  readonly x: number;
  readonly y: number;
}

/** Where the plot stands on the screen. */
export interface PlotBox extends Spot {
  readonly width: number;
  readonly height: number;
}

export function plotOnScreen(
  picture: { left: number; top: number; width: number; height: number },
  { width, height }: Pick<SalesChartLayout, 'width' | 'height'>,
  plot: ChartPlot,
): PlotBox {
  const [scaleX, scaleY] = [picture.width / width, picture.height / height];
  return {
    x: picture.left + plot.left * scaleX,
    y: picture.top + plot.top * scaleY,
    width: plot.width * scaleX,
    height: plot.height * scaleY,
  };
}

/** How two fingers lie: their distance, and where in the plot the middle between them is, as fractions. */
function spread([one, other]: readonly [Spot, Spot], box: PlotBox) {
  const [dx, dy] = [Math.abs(one.x - other.x), Math.abs(one.y - other.y)];
  const place = (middle: number, from: number, length: number): number =>
    length > 0 ? salesComparisonClamp((middle - from) / length, 0, 1) : 0.5;
  return {
    dx,
    dy,
    distance: Math.max(1, Math.hypot(dx, dy)),
    x: place((one.x + other.x) / 2, box.x, box.width),
    y: place((one.y + other.y) / 2, box.y, box.height),
  };
}

export interface Pinch {
  readonly start: ReturnType<typeof spread>;
  readonly view: SalesChartViewport;
  /** What lies between the fingers stays there. */
  readonly anchor: { readonly x: number; readonly y: number };
}

export function beginPinch(fingers: readonly [Spot, Spot], box: PlotBox, view: SalesChartViewport): Pinch {
  const start = spread(fingers, box);
  const anchor = { x: view.xMinimum + start.x * view.xSpan, y: view.yMaximum - start.y * view.ySpan };
  return { start, view, anchor };
}

/** Nearer than this at the start, two fingers say nothing about the direction they will take. */
const leastSpread = 24;

/** Fingers that part along one axis stretch that one alone. */
export function pinched({ start, view, anchor }: Pinch, fingers: readonly [Spot, Spot], box: PlotBox): SalesChartZoom {
  const now = spread(fingers, box);
  const [changeX, changeY] = [Math.abs(now.dx - start.dx), Math.abs(now.dy - start.dy)];
  const ratio = now.distance / start.distance;
  const along = (before: number, after: number): number => (before >= leastSpread ? after / before : ratio);
  const factorX = changeY > 1.35 * changeX ? 1 : along(start.dx, now.dx);
  const factorY = changeX > 1.35 * changeY ? 1 : along(start.dy, now.dy);
  const x = salesComparisonClamp(view.zoomX * factorX, 1, mostZoom);
  const y = salesComparisonClamp(view.zoomY * factorY, 1, mostZoom);
  return {
    x,
    y,
    centerX: anchor.x + (0.5 - now.x) * (view.baseXMaximum / x),
    centerY: anchor.y + (now.y - 0.5) * ((view.ySpan * view.zoomY) / y),
  };
}

export interface Pan {
  readonly start: Spot;
  readonly view: SalesChartViewport;
}

export function panned({ start, view }: Pan, finger: Spot, box: PlotBox): SalesChartZoom {
  return {
    x: view.zoomX,
    y: view.zoomY,
    centerX: view.centerX - ((finger.x - start.x) / Math.max(1, box.width)) * view.xSpan,
    centerY: view.centerY + ((finger.y - start.y) / Math.max(1, box.height)) * view.ySpan,
  };
}
