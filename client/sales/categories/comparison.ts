/*
 * Draws the compared periods from the shared state: a legend with the total of each period, and
 * below it a group per category with a bar for each period. A period's place in the list ties
 * everything together, since totals, category values and colours are all looked up by the same
 * index. The figure to compare is read from the pressed button on the page.
 */
import { $, html, type Markup, setHtml } from '../../core/dom';
import { state } from '../../core/state';
import { blank } from '../../ui/look/blank';
import { comparedColor } from '../charts/palette';
import { salesCount, salesReportMoney } from '../session/amounts';
import { salesCategorySummaryDate } from './periods';
import { type CategoryMetric, type ComparedCategory, comparedCategories, share } from './ranking';

/**
 * The choice lives in aria-pressed, so a button must be marked before the drawing is called.
 * Without a pressed one the amount is used.
 */
const chosenMetric = (): CategoryMetric =>
  $('#salesCategoryComparisonMetric [aria-pressed="true"]')?.dataset.comparisonMetric === 'quantity'
    ? 'quantity'
    : 'amount';

/** Draws the known periods anew, by the figure that is chosen. */
export function renderSalesCategoryComparison(): void {
  const [legend, body] = [$('#salesCategoryComparisonLegend'), $('#salesCategoryComparison')];
  const metric = chosenMetric();
  const periods = state.salesCategoryComparisonData?.periods ?? [];
  const categories = comparedCategories(periods, metric);
  if (body) body.ariaLabel = `各分类的销售${metric === 'amount' ? '金额' : '数量'}对比`;
  const text = (value: number): string => (metric === 'amount' ? salesReportMoney(value) : `${salesCount(value)} 件`);
  const totals = periods.map(({ data }) => Number(data.summary[metric]) || 0);
  // Sizes are compared without their sign, so a negative total has a bar as well. If all totals
  // are 0, the 1 avoids dividing 0 by 0.
  const largestTotal = Math.max(...totals.map(Math.abs)) || 1;
  // One scale for all categories and periods, so that bars can be compared across the groups too.
  const largest = Math.max(1, ...categories.flatMap(({ values }) => values));
  setHtml(legend, periods.length > 0 ? html`<ol class="sales-category-periods">${periods.map(entry)}</ol>` : html``);
  setHtml(
    body,
    categories.length > 0 ? html`${categories.map(group)}` : blank('blank', '这些周期没有销售', '可以换一种周期再看'),
  );

  function entry(period: (typeof periods)[number], index: number): Markup {
    const total = totals[index] ?? 0;
    // Totals of -50 and 200 give lengths of 25.0 and 100.0.
    const length = ((Math.abs(total) / largestTotal) * 100).toFixed(1);
    return html`<li style="--series-color: ${comparedColor(index)}; --length: ${length}%" title="${period.range_text}"><b>${period.label}</b><small>${salesCategorySummaryDate(period)}</small><strong>${text(total)}</strong><i class="sales-category-bar" aria-hidden="true"></i></li>`;
  }

  function group({ category_code, category_name, values }: ComparedCategory): Markup {
    return html`<section class="sales-category-group"><h3>${category_name}${category_code && html` <small>${category_code}</small>`}</h3><ol>${values.map(cell)}</ol></section>`;
  }

  function cell(value: number, index: number): Markup {
    const period = periods[index];
    // A zero has no bar at all, while any other value gets at least 2%: with a largest of 400, a 1
    // would be 0.25 and becomes 2.0.
    const length = value === 0 ? 0 : Math.max(2, (value / largest) * 100);
    // The share is the category's part of its own period's total, whereas the bar is measured
    // against the largest value of all periods.
    return html`<li style="--series-color: ${comparedColor(index)}; --length: ${length.toFixed(1)}%" title="${period?.range_text}"><span>${period?.label}</span><i class="sales-category-bar" aria-hidden="true"></i><b>${text(value)}</b><small>${share(value, totals[index] ?? 0)}</small></li>`;
  }
}
