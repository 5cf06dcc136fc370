/*
 * Connects the filters, folds and option keys of the sales categories with loading and drawing.
 * Changes that need other figures go through `services`; those that show the same figures
 * differently are drawn from `state`. `startCategoryControls` looks the elements up once, so they
 * must be on the page by then.
 */
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { renderSalesCategoryChart } from '../categories/chart';
import { renderSalesCategoryComparison } from '../categories/comparison';
import { salesValue } from '../periods/panels';
import { chooseOption, followFold, onSubmit } from './pressing';

const load = (): void => void services.loadSalesCategories();
const compare = (): void => void services.loadSalesCategoryComparison();

/**
 * Loads without a submit once both dates are there and in order. Half a range or a reversed one is
 * left alone while it is being typed.
 */
function datesChanged(): void {
  const [start, end] = [salesValue('salesCategories', 'Start'), salesValue('salesCategories', 'End')];
  if (start && end && start <= end) load();
}

function sort(event: Event): void {
  const button = event.target instanceof Element && event.target.closest<HTMLElement>('[data-sales-category-sort]');
  // Whatever isn't `quantity` counts as `amount`.
  const key = button && button.dataset.salesCategorySort === 'quantity' ? 'quantity' : 'amount';
  // Pressing the order already in use draws nothing.
  if (!button || key === state.salesCategorySort) return;
  state.salesCategorySort = key;
  renderSalesCategoryChart();
}

export function startCategoryControls(): void {
  onSubmit('#salesCategoriesFilters', load);
  $('#salesCategoriesFilters')?.addEventListener('change', datesChanged);
  followFold('#salesCategoryChartDetails', '#salesCategoryChartToggleText');
  followFold('#salesCategoryComparisonDetails', '#salesCategoryComparisonToggleText', compare);
  for (const name of ['Unit', 'Periods']) {
    $(`#salesCategoryComparison${name}`)?.addEventListener('click', (event) => {
      // Another unit or number of periods needs a new request, but not when `chooseOption` answers
      // that nothing was chosen.
      if (chooseOption(event)) compare();
    });
  }
  $('#salesCategoryComparisonMetric')?.addEventListener('click', (event) => {
    // The metric is drawn from the answer at hand. Before there is one, the choice alone is kept.
    if (chooseOption(event) && state.salesCategoryComparisonData) renderSalesCategoryComparison();
  });
  $('#salesCategorySortControls')?.addEventListener('click', sort);
}
