import type { Spot } from './zooming';

/** The selector of a point's visible dot, within the point. */
const dot = 'circle:last-child';

/** A point is chosen by the mouse, by the keyboard, or by a finger that comes near it; Escape leaves it. */
export function followPoints(
  chart: HTMLElement,
  selector: string,
  { select, dismiss }: { select: (point: Element) => void; dismiss: () => void },
  signal: AbortSignal,
): void {
  const pointOf = ({ target }: Event): Element | null => (target instanceof Element ? target.closest(selector) : null);
  chart.addEventListener(
    'click',
    (event) => {
      const point = pointOf(event);
      if (point) select(point);
    },
    { signal },
  );
  chart.addEventListener(
    'keydown',
    (event) => {
      if (event.key === 'Escape') dismiss();
      const point = pointOf(event);
      if (!point || (event.key !== 'Enter' && event.key !== ' ')) return;
      event.preventDefault();
      select(point);
    },
    { signal },
  );
  window.VarnoSalesChartTouch?.bind(chart, selector, dot, select);
}

export const dotOf = (point: Element): Element | null => point.querySelector(dot);

/** From the screen to the picture's own units; null while it isn't shown. */
export function spotInPicture(chart: Element, { x, y }: Spot): Spot | null {
  const toScreen = chart.querySelector('svg')?.getScreenCTM();
  return toScreen ? new DOMPoint(x, y).matrixTransform(toScreen.inverse()) : null;
}

/** The first of those that are least away. */
export function nearestOf<Item>(items: readonly Item[], away: (item: Item) => number): Item | undefined {
  const least = Math.min(...items.map(away));
  return items.find((item) => away(item) === least);
}
