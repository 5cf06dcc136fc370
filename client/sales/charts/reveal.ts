import { prefersReducedMotion } from '../../ui/motion/preference';

/** The curves of a new chart are drawn from left to right, once they can be seen. */

const observers = new WeakMap<Element, IntersectionObserver>();
const awaiting = 'sales-trend-awaiting-view';
const revealed = 'sales-trend-line-reveal';

function stopSalesTrendReveal(chart: Element): void {
  observers.get(chart)?.disconnect();
  observers.delete(chart);
}

export function playSalesTrendReveal(chart: Element): void {
  chart.querySelector('.sales-chart-curves')?.classList.add(revealed);
  const picture = chart.querySelector('svg');
  if (!picture || !('IntersectionObserver' in window) || prefersReducedMotion()) return;
  picture.classList.add(awaiting);
  const observer = new IntersectionObserver(
    (entries) => {
      const isSeen = entries.some(
        ({ isIntersecting, intersectionRatio }) => isIntersecting && intersectionRatio >= 0.2,
      );
      if (!isSeen || observers.get(chart) !== observer) return;
      stopSalesTrendReveal(chart);
      picture.classList.remove(awaiting);
    },
    { threshold: 0.2 },
  );
  stopSalesTrendReveal(chart);
  observers.set(chart, observer);
  observer.observe(picture);
}

/** A chart that is moved shows its curves whole, whether they had come in or not. */
export function endReveal(chart: Element): void {
  stopSalesTrendReveal(chart);
  chart.querySelector(`.${awaiting}`)?.classList.remove(awaiting);
  chart.querySelector(`.${revealed}`)?.classList.remove(revealed);
}
