/*
 * Scrolls the calculator's table to a position that is first limited to what it can reach. The
 * request under way is remembered until the scroll ends, the time runs out or stop is called, so
 * that repeating it doesn't start the movement afresh. scrollTo returns false only when there is
 * no table or isOurs says no, and the caller then has to scroll.
 */
import { $ } from '../../core/dom';

const sameRequestMs = 700;

interface Wanted {
  left: number;
  until: number;
}

/** Scrolls the calculator's table sideways, gently, and lets go of it when the user takes it. */
export function startTableScroll(
  isOurs: () => boolean,
  isMotionOff: () => boolean,
): { scrollTo(left: number): boolean; stop(): void } {
  const scroller = $('#boxCalculator .box-calculator-table-scroll');
  let wanted: Wanted | null = null;
  scroller?.addEventListener('scrollend', () => {
    wanted = null;
  });

  function scrollTo(asked: number): boolean {
    if (!scroller || !isOurs()) return false;
    const left = Math.min(Math.max(0, asked), scroller.scrollWidth - scroller.clientWidth);
    const isUnderWay = wanted !== null && Math.abs(wanted.left - left) <= 1 && performance.now() < wanted.until;
    if (isUnderWay || Math.abs(scroller.scrollLeft - left) <= 1) return true;
    wanted = { left, until: performance.now() + sameRequestMs };
    scroller.scrollTo({ left, behavior: isMotionOff() ? 'instant' : 'smooth' });
    return true;
  }

  function stop(): void {
    // An instant scroll to where the table stands now breaks off the smooth one.
    if (wanted && scroller) scroller.scrollTo({ left: scroller.scrollLeft, behavior: 'instant' });
    wanted = null;
  }

  return { scrollTo, stop };
}
