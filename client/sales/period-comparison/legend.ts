/*
 * Lists the compared periods as buttons and keeps them in step with the curves. An entry and its
 * curve share the period's index in data-period, which is also what a click hands to the caller.
 * Entries are written unselected; marking comes afterwards and needs both legend and curves in the
 * page.
 */
import type { PeriodComparison, SalesPeriod } from '../../../contract/sales';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { periodColor } from './picture';
import { holidaysShown, holidayText, type Metric, periodRange, periodValue, valueText } from './series';

const legend = (): HTMLElement | null => $('#salesPeriodComparisonLegend');

export const emptyLegend = (): void => legend()?.replaceChildren();

/** The periods with what they came to; the chosen one's curve stands out. */
export function drawLegend(
  { granularity, periods }: PeriodComparison,
  metric: Metric,
  choose: (index: number) => void,
  signal: AbortSignal,
): void {
  const entries = periods.map((period, index) => {
    const holidays = holidaysShown(period.holidays, granularity);
    // False entries are dropped, leaving only the classes that apply.
    const classes = [
      period.is_current && 'current',
      isWeekend(period) && 'weekend',
      holidays.length > 0 && 'has-holiday',
    ].filter(Boolean);
    const range = periodRange(period);
    const color = periodColor(period, index);
    return html`<button class="sales-comparison-entry ${classes.join(' ')}" type="button" aria-pressed="false" data-period="${index}" aria-label="${period.label}，${range}" style="--series-color: ${color}; --selected-series-color: ${color}"><i></i><span class="sales-comparison-range">${range}</span><small>${period.detail_label}</small>${notes(holidays.map(holidayText))}<b>${valueText(periodValue(period, metric), metric)}</b></button>`;
  });
  setHtml(legend(), html`${entries}`);
  // One listener on the legend serves all entries and ends with the signal. A click between
  // entries finds none and chooses nothing.
  legend()?.addEventListener(
    'click',
    ({ target }) => {
      const entry = target instanceof Element && target.closest<HTMLElement>('.sales-comparison-entry');
      if (entry) choose(Number(entry.dataset.period));
    },
    { signal },
  );
}

/**
 * Only a period of a single day can be a weekend; a longer one that includes a Saturday is not
 * marked. Without points the answer is no.
 */
const isWeekend = ({ start_date, end_date, points }: SalesPeriod): boolean =>
  start_date === end_date && points[0]?.is_weekend === true;

const notes = (texts: readonly string[]): Markup =>
  html`${texts.map((text) => html`<small class="sales-comparison-holiday">${text}</small>`)}`;

/** The chosen curve is drawn over the others. */
export function markSelected(chart: Element, selected: number): void {
  for (const entry of legend()?.querySelectorAll<HTMLElement>('.sales-comparison-entry') ?? []) {
    const isSelected = Number(entry.dataset.period) === selected;
    entry.classList.toggle('selected', isSelected);
    entry.ariaPressed = String(isSelected);
  }
  // Looked up by data-period and not by place, since the order in the picture changes below.
  for (const series of [...chart.querySelectorAll<SVGGElement>('.sales-comparison-series')]) {
    const isSelected = Number(series.dataset.period) === selected;
    series.classList.toggle('selected', isSelected);
    for (const dot of series.querySelectorAll('.sales-comparison-dot')) dot.setAttribute('r', isSelected ? '5' : '3');
    // SVG paints in document order. Appending a series that is already there moves it to the end,
    // and so on top.
    if (isSelected) series.parentElement?.append(series);
  }
}
