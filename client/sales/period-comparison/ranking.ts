/*
 * Fills, shows and hides the list that sets the periods side by side, together with the cursor
 * line in the same chart. Everything is looked up beneath the given chart element, and the state
 * lives in the page: the hidden class and the data-shown key, which shownRanking reads back.
 * Showing runs in a fixed order, rows first, then revealing, font size and position, because the
 * last two steps measure the list as it is laid out.
 */
import type { PeriodComparison } from '../../../contract/sales';
import { html, type Markup, setHtml } from '../../core/dom';
import { periodColor } from './picture';
import { type Metric, type RankRow, valueText } from './series';

/** The list that compares all periods at one place of the time axis, by date. */
export const rankingMarkup: Markup = html`<div class="sales-comparison-rank hidden" data-chart-control role="status"></div>`;

const listOf = (chart: Element): HTMLElement | null => chart.querySelector<HTMLElement>('.sales-comparison-rank');
const cursorOf = (chart: Element): Element | null => chart.querySelector('[data-sales-comparison-time-cursor]');

export function hideRanking(chart: Element): void {
  const list = listOf(chart);
  list?.classList.add('hidden');
  delete list?.dataset.shown;
  cursorOf(chart)?.setAttribute('visibility', 'hidden');
}

export const shownRanking = (chart: Element): string | undefined => listOf(chart)?.dataset.shown;

interface Ranking {
  /**
   * Stored on the list as it comes and not interpreted here.
   */
  readonly key: string;
  readonly rows: readonly RankRow[];
  /** Null when the list is about whole periods. */
  readonly cursorX: number | null;
}

export function showRanking(
  chart: Element,
  { key, rows, cursorX }: Ranking,
  comparison: PeriodComparison,
  metric: Metric,
) {
  const list = listOf(chart);
  if (!list) return;
  list.dataset.shown = key;
  setHtml(
    list,
    rows.length > 0 ? html`${rows.map(row)}` : html`<p class="sales-comparison-rank-empty">这里还没有销售</p>`,
  );
  list.classList.remove('hidden');
  fitSalesComparisonRanking(list);
  // Comes after the fitting, since a smaller font also changes the height that is measured.
  keepAxisFree(chart, list);
  const cursor = cursorOf(chart);
  cursor?.setAttribute('visibility', cursorX === null ? 'hidden' : 'visible');
  if (cursorX !== null) cursor?.setAttribute('transform', `translate(${cursorX} 0)`);

  function row({ text, value, period }: RankRow, index: number): Markup {
    // period is the index in the comparison and decides the colour, while the number shown follows
    // the order of the rows.
    const shown = comparison.periods[period];
    const color = shown && periodColor(shown, period);
    return html`<p class="sales-comparison-rank-row" style="--series-color: ${color}"><span class="sales-comparison-rank-number">${index + 1}</span><span>${text}</span><b>${valueText(value, metric)}</b></p>`;
  }
}

/** A long list reaches up beyond a phone's chart, so that the finger can go on along the axis. */
function keepAxisFree(chart: Element, list: HTMLElement): void {
  const axis = chart.querySelector('[data-sales-comparison-time-axis]');
  if (!axis) return;
  // With the axis 200px below the chart's top, a list 260px high gets a top of -60px; one of 150px
  // stays at 0.
  const room = axis.getBoundingClientRect().top - chart.getBoundingClientRect().top;
  list.style.top = `${Math.min(0, room - list.offsetHeight)}px`;
}

const fullSize = 12;

/** All lines get the size at which the longest fits. */
export function fitSalesComparisonRanking(list: HTMLElement | null | undefined): void {
  if (!list) return;
  // The earlier size has to go first, or the text would be measured already shrunk and could not
  // grow again.
  list.style.removeProperty('--comparison-rank-font-size');
  const range = document.createRange();
  const ratios = [...list.querySelectorAll('.sales-comparison-rank-row > *')].map((cell) => {
    range.selectNodeContents(cell);
    const needed = range.getBoundingClientRect().width;
    // Half a pixel is held back against rounding. An empty cell measures 0 and counts as fitting,
    // which avoids a division by zero.
    return needed > 0 ? (cell.getBoundingClientRect().width - 0.5) / needed : 1;
  });
  const ratio = Math.min(1, ...ratios);
  if (ratio >= 1) return;
  // Rounded down to quarter pixels: a ratio of 0.9 gives 12 × 0.9 × 4 = 43.2, cut to 43, which is
  // 10.75px.
  const size = Math.max(1, Math.floor(fullSize * ratio * 4) / 4);
  list.style.setProperty('--comparison-rank-font-size', `${size}px`);
}
