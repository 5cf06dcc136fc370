import { isZoomed, type SalesChartViewport, type SalesChartZoom } from './axes';
import type { ChartPlot, SalesChartLayout } from './layout';
import { beginPinch, type Pan, type Pinch, type PlotBox, panned, pinched, plotOnScreen, type Spot } from './zooming';

/** Beside an axis, where a finger or the mouse reads the curves by moving along it. */
interface AxisStrip {
  readonly selector: string;
  start(spot: Spot): void;
  move(spot: Spot): void;
}

interface ZoomableChart {
  readonly container: HTMLElement;
  readonly layout: SalesChartLayout;
  readonly strips: readonly AxisStrip[];
  /** A press on these belongs to them. */
  readonly pointSelector: string;
  readonly resetButton: HTMLElement | null;
  plot(): ChartPlot;
  view(): SalesChartViewport;
  zoomTo(zoom: SalesChartZoom): void;
  /** While fingers move the chart it is drawn with every frame, and once more when they are lifted. */
  redraw(isMoving: boolean): void;
}

/** Two fingers zoom, one moves what is zoomed, and either axis is read by moving along it. */
export function followGestures(chart: ZoomableChart, signal: AbortSignal): void {
  const gestures = new Gestures(chart, signal);
  const { container, pointSelector, resetButton } = chart;
  const on = <Type extends keyof HTMLElementEventMap>(
    type: Type,
    listener: (event: HTMLElementEventMap[Type]) => void,
  ): void => container.addEventListener(type, listener, { signal });

  on('pointerdown', (event) => gestures.press(event));
  on('pointermove', (event) => gestures.move(event));
  on('pointerup', (event) => gestures.release(event));
  on('pointercancel', (event) => gestures.release(event));
  on('lostpointercapture', (event) => {
    // A part of the picture loses the finger to the container when a gesture begins: that is no end.
    if (event.target === container) gestures.release(event);
  });
  on('dblclick', (event) => {
    const target = onPicture(event);
    if (target && !target.closest(`${pointSelector}, [data-chart-control]`)) gestures.reset();
  });
  resetButton?.addEventListener(
    'click',
    (event) => {
      // It may stand in the summary of the card, which would close.
      event.preventDefault();
      event.stopPropagation();
      gestures.reset();
    },
    { signal },
  );
}

/** What lies over the picture, such as a tooltip, has its own presses. */
const onPicture = ({ target }: Event): Element | null =>
  target instanceof Element && target.closest('svg') ? target : null;

const spotOf = ({ clientX, clientY }: PointerEvent): Spot => ({ x: clientX, y: clientY });

class Gestures {
  readonly #chart: ZoomableChart;
  readonly #touches = new Map<number, Spot>();
  #pan: Pan | null = null;
  #pinch: Pinch | null = null;
  #scrub: { readonly pointer: number; readonly strip: AxisStrip } | null = null;
  #frame = 0;
  #isMoved = false;

  constructor(chart: ZoomableChart, signal: AbortSignal) {
    this.#chart = chart;
    signal.addEventListener('abort', () => cancelAnimationFrame(this.#frame));
  }

  press(event: PointerEvent): void {
    const target = onPicture(event);
    if (this.#scrub || !target) return;
    const { pointerId, pointerType, isPrimary, button } = event;
    const strip = this.#chart.strips.find(({ selector }) => target.closest(selector));
    if (strip) {
      if (!isPrimary || button !== 0) return;
      event.preventDefault();
      this.#scrub = { pointer: pointerId, strip };
      this.#capture(pointerId);
      strip.start(spotOf(event));
      return;
    }
    if (pointerType !== 'touch') return;
    this.#touches.set(pointerId, spotOf(event));
    if (this.#touches.size === 1) this.#beginPan(event);
    if (this.#touches.size !== 2) return;
    event.preventDefault();
    this.#pan = null;
    this.#chart.container.classList.remove('is-panning');
    for (const pointer of this.#touches.keys()) this.#capture(pointer);
    this.#beginPinch();
  }

  move(event: PointerEvent): void {
    const spot = spotOf(event);
    if (this.#scrub?.pointer === event.pointerId) {
      this.#scrub.strip.move(spot);
      return;
    }
    if (!this.#touches.has(event.pointerId)) return;
    this.#touches.set(event.pointerId, spot);
    const box = this.#box();
    if (!box) return;
    const fingers = this.#fingers();
    if (this.#pinch && fingers) this.#zoomTo(pinched(this.#pinch, fingers, box), event);
    else if (this.#pan && this.#touches.size === 1) {
      this.#chart.container.classList.add('is-panning');
      this.#zoomTo(panned(this.#pan, spot, box), event);
    }
  }

  release(event: PointerEvent): void {
    if (this.#scrub?.pointer === event.pointerId) this.#scrub = null;
    if (!this.#touches.delete(event.pointerId)) return;
    this.#chart.container.classList.remove('is-panning');
    if (this.#isMoved) this.#finish();
    this.#pan = null;
    // Whichever fingers stay go on from where they are.
    this.#beginPinch();
    if (this.#touches.size === 1) this.#beginPan();
  }

  reset(): void {
    this.#chart.zoomTo({ x: 1, y: 1 });
    this.#finish();
  }

  #finish(): void {
    cancelAnimationFrame(this.#frame);
    this.#frame = 0;
    this.#isMoved = false;
    this.#chart.redraw(false);
  }

  #beginPan(event?: PointerEvent): void {
    const view = this.#chart.view();
    const [touch] = this.#touches;
    if (!touch || !isZoomed(view)) return;
    const [pointer, start] = touch;
    event?.preventDefault();
    this.#pan = { start, view };
    this.#capture(pointer);
  }

  #beginPinch(): void {
    const fingers = this.#fingers();
    this.#pinch = fingers && beginPinch(fingers, this.#box() ?? nowhere, this.#chart.view());
  }

  #fingers(): [Spot, Spot] | null {
    const [one, other] = this.#touches.values();
    return one && other ? [one, other] : null;
  }

  /** Null while the chart isn't shown. */
  #box(): PlotBox | null {
    const { container, layout } = this.#chart;
    const picture = container.querySelector('svg')?.getBoundingClientRect();
    return picture?.width && picture.height ? plotOnScreen(picture, layout, this.#chart.plot()) : null;
  }

  #capture(pointer: number): void {
    try {
      this.#chart.container.setPointerCapture(pointer);
    } catch {
      // The finger has left already; the gesture goes on without it.
    }
  }

  #zoomTo(zoom: SalesChartZoom, event: PointerEvent): void {
    event.preventDefault();
    this.#isMoved = true;
    this.#chart.zoomTo(zoom);
    // What is zoomed to lies within the range; from there the next movement goes on.
    const { zoomX, zoomY, centerX, centerY } = this.#chart.view();
    this.#chart.zoomTo({ x: zoomX, y: zoomY, centerX, centerY });
    this.#frame ||= requestAnimationFrame(() => {
      this.#frame = 0;
      this.#chart.redraw(true);
    });
  }
}

const nowhere: PlotBox = { x: 0, y: 0, width: 0, height: 0 };
