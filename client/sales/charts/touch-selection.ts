/*
 * Turns short taps on a chart into the choice of the nearest dot, and swallows the click that
 * follows a touch. Listeners are attached to a chart once and share one record with later calls of
 * `bind`, which change what is looked for and whom to tell. A press enters the finger, moves and
 * further fingers cancel it, and lifting takes it out and, if it is still valid, looks for a dot
 * in the next frame. The end of a touch is remembered until a click has been matched with it or
 * another pointer is pressed.
 */
import type { SalesChartTouch } from '../published';
import type { Spot } from './zooming';

/** A fingertip rarely hits a small dot: a short tap chooses the nearest one. */

const tapTolerance = 10;
/**
 * In pixels of the screen, both from a tap to a dot and from a touch to its click. Exactly 22
 * still counts.
 */
const hitRadius = 22;
/** The click that a browser sends after a touch comes within this time. */
const clickDelay = 800;

/**
 * One finger on the glass. The spot stays where it came down, so that movement is measured from
 * there.
 */
interface Touch extends Spot {
  /** On the picture, not on a control that lies over it. */
  readonly inPlot: boolean;
  /**
   * Never taken back: a finger that wandered off and returned doesn't tap.
   */
  canceled: boolean;
}

interface BoundChart {
  /**
   * The fingers that are down, by pointer id. Mouse and pen are never entered.
   */
  readonly pointers: Map<number, Touch>;
  pointSelector: string;
  dotSelector: string;
  activate: (point: Element, dot: Element | null) => void;
  /**
   * Also set by a touch that was canceled, as long as it began on the picture, because a click may
   * follow that one too.
   */
  lastTouch: { readonly start: Spot; readonly end: Spot; readonly at: number } | null;
  activationFrame: number;
}

/**
 * Held weakly, so a chart that is taken off the page can be collected with its record.
 */
const charts = new WeakMap<Element, BoundChart>();

const distance = (one: Spot, other: Spot): number => Math.hypot(one.x - other.x, one.y - other.y);
const spotOf = ({ clientX, clientY }: MouseEvent): Spot => ({ x: clientX, y: clientY });

/**
 * May be called again for the same chart, as after it was drawn anew. Without a chart or a
 * function to call, nothing happens.
 */
function bind(chart: Element | null, pointSelector: string, dotSelector: string, activate: BoundChart['activate']) {
  if (!chart || typeof activate !== 'function') return;
  const bound = charts.get(chart);
  if (bound) {
    // Changed in place, because the listeners hold this very object. Fingers that are down are
    // kept.
    Object.assign(bound, { pointSelector, dotSelector, activate });
    return;
  }
  const created: BoundChart = {
    pointers: new Map(),
    pointSelector,
    dotSelector,
    activate,
    lastTouch: null,
    activationFrame: 0,
  };
  charts.set(chart, created);
  listen(chart, created);
}

/** Before the chart's own listeners. */
function listen(chart: Element, bound: BoundChart): void {
  // Capturing lets these run before listeners further inside. Events that aren't pointer events,
  // such as a click sent as a plain mouse event, are passed over.
  const on = (type: string, listener: (event: PointerEvent) => void, passive = true): void =>
    chart.addEventListener(type, (event) => event instanceof PointerEvent && listener(event), {
      capture: true,
      passive,
    });
  on('pointerdown', (event) => press(chart, bound, event));
  on('pointermove', (event) => {
    const touch = bound.pointers.get(event.pointerId);
    if (touch && distance(touch, spotOf(event)) > tapTolerance) touch.canceled = true;
  });
  // Not passive, because `lift` prevents the default.
  on('pointerup', (event) => lift(chart, bound, event), false);
  on('pointercancel', (event) => rememberEnd(bound, event));
  on('lostpointercapture', (event) => {
    // The event bubbles. When the capture passes from a dot to the chart, the dot's loss arrives
    // here too, and the finger must not be forgotten then.
    if (event.target === chart) bound.pointers.delete(event.pointerId);
  });
  on('click', (event) => swallowFollowUp(bound, event), false);
}

function press(chart: Element, bound: BoundChart, event: PointerEvent): void {
  // For a mouse as well: a new press means that the next click is no longer the echo of the old
  // touch.
  bound.lastTouch = null;
  if (event.pointerType !== 'touch') return;
  const { pointers } = bound;
  // A tap whose frame hasn't come yet is given up when another finger follows at once.
  cancelAnimationFrame(bound.activationFrame);
  // A primary touch is the first of its gesture, so what is still entered is left over from an
  // earlier one.
  if (event.isPrimary) pointers.clear();
  const target = event.target instanceof Element ? event.target : null;
  const picture = target?.closest('[data-chart-control]') ? null : target?.closest('svg');
  // `contains(null)` is false, so a control or a place beside the picture counts as outside.
  const inPlot = chart.contains(picture ?? null);
  pointers.set(event.pointerId, { ...spotOf(event), inPlot, canceled: !inPlot || !event.isPrimary });
  // The second finger cancels the first too: a pinch must not end in a choice.
  if (pointers.size > 1) for (const touch of pointers.values()) touch.canceled = true;
}

/**
 * Takes the finger out and answers with what was known of it, or undefined for a pointer that was
 * never entered.
 */
function rememberEnd(bound: BoundChart, event: PointerEvent): Touch | undefined {
  const touch = bound.pointers.get(event.pointerId);
  bound.pointers.delete(event.pointerId);
  if (touch?.inPlot) bound.lastTouch = { start: touch, end: spotOf(event), at: performance.now() };
  return touch;
}

function lift(chart: Element, bound: BoundChart, event: PointerEvent): void {
  // Must come before the size is checked, or the finger would count itself as one that is still
  // down.
  const touch = rememberEnd(bound, event);
  const end = spotOf(event);
  if (!touch || touch.canceled || bound.pointers.size > 0 || distance(touch, end) > tapTolerance) return;
  event.preventDefault();
  // Selectors and dots are read in the frame, so a `bind` or a drawing in between is respected.
  // The spot is the one of the lifting.
  bound.activationFrame = requestAnimationFrame(() => {
    const nearest = nearestPoint(chart, bound, end);
    if (nearest) bound.activate(...nearest);
  });
}

/** Known to Chromium alone. */
interface WithSource {
  sourceCapabilities?: { firesTouchEvents: boolean } | null;
}

function swallowFollowUp(bound: BoundChart, event: PointerEvent & WithSource): void {
  const { lastTouch } = bound;
  // A click without a count comes from the keyboard.
  if (!lastTouch || event.detail === 0 || performance.now() - lastTouch.at > clickDelay) return;
  // Where the browser doesn't tell the source, nearness to the start or end of the touch decides.
  const isOfTouch = event.pointerType === 'touch' || event.sourceCapabilities?.firesTouchEvents === true;
  const spot = spotOf(event);
  const isNear = [lastTouch.start, lastTouch.end].some((touched) => distance(touched, spot) <= hitRadius);
  if (!isOfTouch && !isNear) return;
  // One touch swallows one click at most.
  bound.lastTouch = null;
  event.preventDefault();
  // Keeps the click from the chart's other listeners and from those further inside.
  event.stopImmediatePropagation();
}

/**
 * Answers null when no dot in sight lies within reach, or when the picture isn't laid out and has
 * no matrix.
 */
function nearestPoint(chart: Element, bound: BoundChart, spot: Spot): [point: Element, dot: Element] | null {
  const picture = chart.querySelector('svg');
  const toScreen = picture?.getScreenCTM();
  if (!picture || !toScreen) return null;
  const isInSight = plotTest(picture);
  let best: [Element, Element] | null = null;
  let least = hitRadius;
  for (const point of chart.querySelectorAll(bound.pointSelector)) {
    const dot = point.querySelector(bound.dotSelector);
    const place = dot && placeOf(dot);
    if (!place || !isInSight(place)) continue;
    // The dot is placed in units of the picture and the finger in pixels, so the dot is converted
    // before measuring.
    const away = distance(new DOMPoint(place.x, place.y).matrixTransform(toScreen), spot);
    // Of two dots equally far away the later one wins, which SVG paints on top.
    if (away > least) continue;
    best = [point, dot];
    least = away;
  }
  return best;
}

function numberOf(element: Element, name: string): number {
  // An absent or empty attribute must not become 0, as `Number` would make it.
  const text = element.getAttribute(name);
  return text ? Number(text) : Number.NaN;
}

function placeOf(dot: Element): Spot | null {
  const place = { x: numberOf(dot, 'cx'), y: numberOf(dot, 'cy') };
  return Number.isFinite(place.x) && Number.isFinite(place.y) ? place : null;
}

/** What was zoomed out of the plot can't be seen, and so not be meant. */
function plotTest(picture: Element): (place: Spot) => boolean {
  const plot = picture.querySelector('[data-chart-plot]');
  if (!plot) return () => true;
  // If one of the four is absent it is NaN, the comparisons with it fail, and no dot is in sight.
  const [x = 0, y = 0, width = 0, height = 0] = ['x', 'y', 'width', 'height'].map((name) => numberOf(plot, name));
  const slack = 0.01;
  return (place) =>
    place.x >= x - slack && place.x <= x + width + slack && place.y >= y - slack && place.y <= y + height + slack;
}

export const salesChartTouch: SalesChartTouch = Object.freeze({ bind });
