/*
 * Shows the values of one chosen point in a box beside it, with a cursor line through the chart.
 * `select` reads the texts from the attributes of the point's group, so the picture must have been
 * drawn and placed before. Which point is chosen is kept in the page as the class `active`, and
 * whether the box is open as the class `hidden`; the only state of its own that changes is the
 * running animation. `hide` undoes all of it at once, `fadeOut` after a short fade.
 */
import type { SalesTrend } from '../../../contract/sales';
import { html, type Markup } from '../../core/dom';
import { prefersReducedMotion } from '../../ui/motion/preference';
import { dotOf } from '../charts/points';
import { placeTooltip } from '../charts/tooltip-place';
import { timeWord } from './picture';

/**
 * `#write` and its callers go by the order of the three children: time, amount, receipts.
 */
export const trendTooltip: Markup = html`<div class="sales-chart-tooltip sales-trend-tooltip hidden" data-chart-control role="status"><span data-sales-trend-time></span><b></b><span data-sales-trend-count></span></div>`;

/** By a press, which takes the same point back too, or by moving along the axis. */
export type Selection = 'press' | 'scrub';

/** What the chosen point says, above it or below. */
export class TrendTooltip {
  readonly #chart: HTMLElement;
  readonly #tooltip: HTMLElement;
  readonly #timeWord: string;
  /**
   * The last glide or fade begun. It is cancelled before another starts, so that two never work on
   * the box together.
   */
  #animation: Animation | null = null;

  constructor(chart: HTMLElement, tooltip: HTMLElement, { granularity }: SalesTrend) {
    this.#chart = chart;
    this.#tooltip = tooltip;
    this.#timeWord = timeWord(granularity);
  }

  /**
   * Choosing the point that is already shown closes the box on a press, but changes nothing on a
   * scrub, which may report the same point many times.
   */
  select(point: Element, selection: Selection): void {
    if (point.classList.contains('active') && this.#isShown()) {
      if (selection === 'press') this.hide();
      return;
    }
    const dot = dotOf(point);
    if (!dot) return;
    // Measured before the cancel and the new text, so a box still gliding goes on from where it is
    // seen.
    const before = selection === 'scrub' && this.#isShown() ? this.#tooltip.getBoundingClientRect() : null;
    // Cancelling a fade also keeps its `onfinish` from running, which would otherwise hide the
    // newly chosen point.
    this.#animation?.cancel();
    this.#mark(point);
    this.#moveCursor(dot.getAttribute('cx'));
    this.#write(point);
    // The order counts: the box is shown so that its lines can be measured, and the lines are
    // fitted before the box is placed, since their size decides its own.
    this.#tooltip.classList.remove('hidden');
    this.#fitLines();
    placeTooltip(this.#tooltip, dot, this.#chart, 15);
    if (selection === 'scrub') this.#glideFrom(before);
  }

  hide(): void {
    this.#animation?.cancel();
    this.#tooltip.classList.add('hidden');
    this.#moveCursor(null);
    this.#mark(null);
  }

  fadeOut(): void {
    if (prefersReducedMotion()) {
      this.hide();
      return;
    }
    this.#animation?.cancel();
    const { opacity } = getComputedStyle(this.#tooltip);
    this.#animation = this.#tooltip.animate([{ opacity }, { opacity: 0 }], { duration: 240, easing: 'ease-out' });
    // The box is hidden only at the end, so mark and cursor stay while it fades.
    this.#animation.onfinish = () => this.hide();
  }

  #isShown(): boolean {
    return !this.#tooltip.classList.contains('hidden');
  }

  #mark(point: Element | null): void {
    for (const active of this.#chart.querySelectorAll('.sales-trend-point.active')) active.classList.remove('active');
    point?.classList.add('active');
  }

  /**
   * The cursor path is drawn at x = 0, so the translation is the x of the dot itself. `null` hides
   * it.
   */
  #moveCursor(x: string | null): void {
    const cursor = this.#chart.querySelector('.sales-trend-cursor');
    cursor?.setAttribute('visibility', x === null ? 'hidden' : 'visible');
    if (x !== null) cursor?.setAttribute('transform', `translate(${x} 0)`);
  }

  #write(point: Element): void {
    const [time, amount, receipts] = this.#tooltip.children;
    const read = (name: string): string => point.getAttribute(`data-${name}`) ?? '';
    if (time) time.textContent = `${this.#timeWord}：${read('time')}`;
    if (amount) amount.textContent = `销售金额：${read('amount')}`;
    if (receipts) receipts.textContent = `单据数量：${read('count')} 张`;
  }

  /** Of two years' takings a line may be wider than the phone. */
  #fitLines(): void {
    for (const line of this.#tooltip.children) {
      if (!(line instanceof HTMLElement)) continue;
      // Clears the size set for an earlier point; otherwise a short text would stay as small as a
      // long one before it.
      line.style.fontSize = '';
      const { clientWidth: room, scrollWidth: needed } = line;
      if (needed <= room) continue;
      const size = Number.parseFloat(getComputedStyle(line).fontSize);
      // Scales by room over need, rounds down to a tenth and takes off a little more: 16px with
      // 200 of 250 available gives 12.8, then 12.6. It stops at 8px, even if the line is still too
      // wide.
      line.style.fontSize = `${Math.max(8, Math.floor(((size * room) / needed) * 10) / 10 - 0.2)}px`;
    }
  }

  #glideFrom(before: DOMRect | null): void {
    if (prefersReducedMotion()) return;
    const now = this.#tooltip.getBoundingClientRect();
    // The box already stands in its new place, so it starts displaced by the way back to the old
    // one. Without an old place it rises by 6px.
    const offset = before ? `${before.x - now.x}px ${before.y - now.y}px` : '0 6px';
    const [x = '0', y = '0'] = offset.split(' ');
    this.#animation = this.#tooltip.animate(
      [
        { transform: `translate(${x}, ${y})`, opacity: before ? 0.8 : 0 },
        { transform: 'none', opacity: 1 },
      ],
      { duration: 140, easing: 'ease-out' },
    );
  }
}
