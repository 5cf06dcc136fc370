/*
 * Reads category sales for the chosen days and for the compared periods, stores them in the shared
 * state and has them drawn. Both loads first clear the old data and show that reading is under
 * way. After the wait they check whether their answer is still wanted, so an outdated reply or
 * error changes neither state nor page. Other code reaches them through the services.
 */
import { type CategorySales, salesPaths } from '../../../contract/sales';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent, readFor } from '../../core/current';
import { $, html, setHtml, setOptionalTextContent } from '../../core/dom';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { showUnread } from '../../ui/look/unread';
import { salesQuery } from '../periods/query';
import { salesCount, salesReportMoney } from '../session/amounts';
import { salesScope } from '../session/scope';
import { salesStatCards } from '../session/stat-cards';
import { renderSalesCategoryChart } from './chart';
import { renderSalesCategoryComparison } from './comparison';
import { type PeriodUnit, salesCategoryComparisonRanges } from './periods';

/**
 * Looked up at each use rather than kept, so replaced markup is found; where the element is
 * lacking, the result is null.
 */
const stats = (): HTMLElement | null => $('#salesCategoriesStats');
const chart = (): HTMLElement | null => $('#salesCategoryChart');
const legend = (): HTMLElement | null => $('#salesCategoryComparisonLegend');
const showRange = (text: string): void => setOptionalTextContent('salesCategoryComparisonRange', text);

const readCategories = (query: URLSearchParams): Promise<CategorySales> =>
  services.api<CategorySales>(`${salesPaths.categories}?${query}`, { preserveDatabaseSessionOnForbidden: true });

function showStats(count: string, quantity: string, amount: string): void {
  const cards = salesStatCards(
    [
      ['$', '销售金额', amount, ''],
      ['类', '分类数量', count, '个'],
      ['件', '销售数量', quantity, '件'],
    ],
    { icons: false },
  );
  setHtml(stats(), cards);
}

function showLoading(): void {
  showStats('—', '—', '—');
  // The dashes just drawn give way to placeholders. This relies on the cards holding their figures
  // in strong elements.
  for (const figure of stats()?.querySelectorAll('strong') ?? []) setHtml(figure, html`<i class="bone"></i>`);
  // A redraw during the wait must not bring back the figures of the days chosen before.
  state.salesCategoriesData = null;
  setHtml(chart(), html`<p class="sales-category-reading" role="status">正在读取分类销售…</p>`);
}

async function loadSalesCategories(): Promise<void> {
  const query = window.VarnoReportQuery?.begin('categories', [], salesScope());
  // The same question is already being read: its promise is shared and no second request is sent.
  if (query?.duplicate) return query.promise;
  // Without the report query helper on the window, a load counts as the newest, and the scope
  // alone decides whether its reply is used.
  const isNewest = (): boolean => query?.isCurrent() ?? true;
  try {
    await readFor(salesScope, () => readChosenDays(isNewest), isNewest);
  } finally {
    query?.end();
  }
}

async function readChosenDays(isNewest: () => boolean): Promise<void> {
  // Taken before the request, so that the scope at the start is compared with the one at the
  // reply.
  const isSameScope = holdCurrent(salesScope);
  const isCurrent = (): boolean => isSameScope() && isNewest();
  showLoading();
  try {
    const sales = await readCategories(salesQuery('salesCategories'));
    if (!isCurrent()) return;
    state.salesCategoriesData = sales;
    const { category_count, quantity, amount } = sales.summary;
    showStats(salesCount(category_count), salesCount(quantity), salesReportMoney(amount));
    renderSalesCategoryChart();
    window.VarnoReportQuery?.reveal('categories');
  } catch (error) {
    // The failure of an outdated request is dropped silently; its successor reports for itself.
    if (!isCurrent()) return;
    state.salesCategoriesData = null;
    showUnread(chart(), '没能读取分类销售', error, loadSalesCategories);
    // The cards still hold the loading placeholders, which would otherwise stand beside the error
    // as if reading went on.
    stats()?.replaceChildren();
    services.notice(connectionErrorText(error), true);
  }
}

/**
 * Raised by each load that starts. A load whose number is no longer the present one has been
 * overtaken, and its reply is ignored.
 */
let comparisonRequest = 0;

const isComparisonOpen = (): boolean => $<HTMLDetailsElement>('#salesCategoryComparisonDetails')?.open === true;

/** What is chosen in a group of buttons. */
const pressed = (name: string): HTMLElement | null => $(`#salesCategoryComparison${name} [aria-pressed="true"]`);

async function loadSalesCategoryComparison(): Promise<void> {
  if (!isComparisonOpen()) return;
  comparisonRequest += 1;
  await readFor(
    salesScope,
    readPeriods,
    holdCurrent(() => comparisonRequest, isComparisonOpen),
  );
}

async function readPeriods(): Promise<void> {
  // Holds while the request number, the scope and the open details are all as they were at the
  // start; closing the details also makes a reply unwanted.
  const isCurrent = holdCurrent(() => comparisonRequest, salesScope, isComparisonOpen);
  // Two periods are compared when no button is pressed or it names no count.
  const count = Number(pressed('Periods')?.dataset.periodCount ?? 2);
  const ranges = salesCategoryComparisonRanges(count, unitOf(pressed('Unit')));
  state.salesCategoryComparisonData = null;
  setHtml(legend(), html`<p class="sales-category-reading" role="status">正在读取各周期的销售…</p>`);
  $('#salesCategoryComparison')?.replaceChildren();
  showRange('');
  try {
    // All requests start at once.
    const replies = ranges.map(async (range) => {
      const { start_date, end_date } = range;
      return { ...range, data: await readCategories(new URLSearchParams({ start_date, end_date })) };
    });
    // The replies keep the order of the ranges, whichever arrives first. One failure rejects the
    // whole, so a comparison with a missing period is never drawn.
    const periods = await Promise.all(replies);
    if (!isCurrent()) return;
    state.salesCategoryComparisonData = { periods };
    // The ranges run from the oldest to the present one, so the first start and the last end span
    // them all: four weeks up to 12 March 2025 read "2025-02-17 至 2025-03-12".
    showRange(`${ranges[0]?.start_date} 至 ${ranges.at(-1)?.end_date}`);
    renderSalesCategoryComparison();
  } catch (error) {
    if (!isCurrent()) return;
    showUnread(legend(), '没能读取分类对比', error, loadSalesCategoryComparison);
  }
}

function unitOf(button: HTMLElement | null): PeriodUnit {
  const unit = button?.dataset.comparisonUnit;
  // A missing button or an unknown unit falls back to days.
  return unit === 'week' || unit === 'month' ? unit : 'day';
}

export function provideCategoryLoading(): void {
  provide({ loadSalesCategories, loadSalesCategoryComparison });
}
