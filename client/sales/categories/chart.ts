/*
 * Draws the category sales held in the shared state as a list of bars, sorted by amount or by
 * quantity. It requests nothing itself: the loader stores a reply and then calls the drawing, and
 * a changed order needs just another call. The largest value sets the scale of the bars, while the
 * shares refer to the total in the reply's summary.
 */
import type { CategorySales } from '../../../contract/sales';
import { $, html, type Markup, setHtml } from '../../core/dom';
import { state } from '../../core/state';
import { blank } from '../../ui/look/blank';
import { quantity } from '../../ui/numbers/amounts';
import { salesCount, salesReportMoney } from '../session/amounts';
import { type CategoryMetric, rankedCategories, share } from './ranking';

type Category = CategorySales['items'][number];

/** Draws what is known anew, in the order that is chosen. */
export function renderSalesCategoryChart(): void {
  const chart = $('#salesCategoryChart');
  // Anything but "quantity" counts as the amount, including an order not yet chosen.
  const metric: CategoryMetric = state.salesCategorySort === 'quantity' ? 'quantity' : 'amount';
  markOrder(metric);
  if (chart) chart.ariaLabel = `按销售${metric === 'amount' ? '金额' : '数量'}排序的分类水平条形图`;
  // Data that is null, as during loading, leads to the same empty notice as a reply without items.
  const { items = [], summary } = state.salesCategoriesData ?? {};
  if (items.length === 0) {
    setHtml(chart, blank('blank', '这段时间没有销售', '可以换一个日期再看'));
    return;
  }
  const categories = rankedCategories(items, metric);
  // The floor of 1 keeps the divisor above zero when no category has a positive value.
  const largest = Math.max(1, ...categories.map((category) => Number(category[metric]) || 0));
  const pieces = pieceFormat(items);
  const total = Number(summary?.[metric]) || 0;
  setHtml(
    chart,
    html`<ol class="sales-category-bars">${categories.map((category, index) => bar(category, index))}</ol>`,
  );

  function bar(category: Category, index: number): Markup {
    const value = Number(category[metric]) || 0;
    const figures = [salesReportMoney(category.amount), `${pieces(category.quantity)} 件`];
    // The chosen figure comes first and is set in bold; the other follows in small print.
    const [primary, secondary] = metric === 'amount' ? figures : figures.reverse();
    // At least 2%, so that a tiny value still shows a bar: 250 beside a largest of 750 gives 33.3,
    // but 5 beside 1000 would be 0.5 and becomes 2.0.
    const length = Math.max(2, (value / largest) * 100).toFixed(1);
    return html`<li style="--position: ${index}; --length: ${length}%"><span class="sales-category-code">${category.category_code}</span><span class="sales-category-name">${category.category_name}</span><b>${primary}</b><i class="sales-category-bar" aria-hidden="true"></i><span class="sales-category-share">${share(value, total)}</span><small>${secondary}</small></li>`;
  }
}

function markOrder(metric: CategoryMetric): void {
  for (const button of document.querySelectorAll<HTMLElement>('[data-sales-category-sort]')) {
    const isActive = button.dataset.salesCategorySort === metric;
    button.classList.toggle('active', isActive);
    button.setAttribute('aria-pressed', String(isActive));
  }
}

/** Where something is sold by weight, all have two decimals, so that they can be compared. */
function pieceFormat(items: readonly Category[]): (value: number) => string {
  // One fractional quantity is enough: beside 2.5, a 3 is written with two decimals too. The
  // finite check is needed because NaN is not an integer either and would pass as weighed.
  const isWeighed = items.some((item) => Number.isFinite(item.quantity) && !Number.isInteger(item.quantity));
  return isWeighed ? (value) => quantity(Number(value) || 0, { atLeast: 2, atMost: 2 }) : salesCount;
}
