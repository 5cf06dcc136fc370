/*
 * Runs the loading and drawing of category sales on the real chart markup, with a stubbed api in
 * place of the server. The tests go through the provided services and then read the page's text,
 * so they cover the way from a reply through the shared state to the drawn rows. State, services
 * and markup are set anew before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { CategorySales } from '../../../contract/sales';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { element } from '../../ui/page-under-test';
import { salesState } from '../state';
import { renderSalesCategoryChart } from './chart';
import charts from './charts.html?raw';
import { startCategories } from './start';

/**
 * Every category gets the same quantity, and the summary is added up from the items: 250 and 750
 * give an amount of 1000, a quantity of 6 and a count of 2.
 */
const sales = (amounts: Record<string, number>, quantity = 3): CategorySales => {
  const items = Object.entries(amounts).map(([category_name, amount]) => ({
    ...{ category_code: '', category_name, amount, quantity },
  }));
  const amount = items.reduce((sum, item) => sum + item.amount, 0);
  return { items, summary: { amount, quantity: quantity * items.length, category_count: items.length } };
};

/**
 * Handed out by the provided cache key function, so a test can change the shop while a request is
 * under way.
 */
let scope = 'shop';
const api = vi.fn<(path: string) => Promise<unknown>>();
const notice = vi.fn();
/**
 * The text of a row runs together without separators: "Carnes$ 75075%3 件" is the name, $ 750, 75%
 * and 3 件. Non-breaking spaces become plain ones so that the expected strings can be typed.
 */
const rows = (selector = '#salesCategoryChart li'): string[] =>
  [...document.querySelectorAll(selector)].map(({ textContent }) => textContent.replaceAll('\u00a0', ' '));

startCategories();
beforeEach(() => {
  scope = 'shop';
  api.mockReset();
  notice.mockReset();
  Object.assign(state, salesState);
  provide({ api: api as typeof services.api, notice, posProductMetadataCacheKey: () => scope });
  document.body.innerHTML = `<div id="salesCategoriesStats"></div>${charts}`;
});

test('the categories stand by what they took or by how much was sold, with their share', async () => {
  api.mockResolvedValue({ ...sales({ Almacén: 250, Carnes: 750 }) });
  await services.loadSalesCategories();
  expect(rows()).toEqual(['Carnes$ 75075%3 件', 'Almacén$ 25025%3 件']);
  state.salesCategorySort = 'quantity';
  renderSalesCategoryChart();
  // Both sold 3 of 6, hence 50%, and the two figures have changed places. The single api call
  // shows that sorting redraws from what is already held.
  expect(rows()).toEqual(['Almacén3 件50%$ 250', 'Carnes3 件50%$ 750']);
  expect(api).toHaveBeenCalledOnce();
});

test('where something is weighed, all quantities have two decimals', async () => {
  api.mockResolvedValue(sales({ 肉: 100 }, 2.5));
  await services.loadSalesCategories();
  expect(rows()).toEqual(['肉$ 100100%2,50 件']);
});

test('what was asked for another shop is not shown, but read for the present one', async () => {
  // The shop changes before the first reply arrives, so that reply is dropped and the second one
  // is drawn.
  api.mockImplementationOnce(async () => {
    scope = 'other shop';
    return sales({ Almacén: 250 });
  });
  api.mockResolvedValue(sales({ Carnes: 100 }));
  await services.loadSalesCategories();
  expect(rows()).toEqual(['Carnes$ 100100%3 件']);
});

test('a failure says what happened', async () => {
  api.mockRejectedValue(new Error('<b>店里的电脑没有回答'));
  await services.loadSalesCategories();
  // The tag appears in the text content, which proves that the message was not parsed as markup.
  expect(element('#salesCategoryChart').textContent).toContain('<b>店里的电脑没有回答');
  expect(notice).toHaveBeenCalledWith('<b>店里的电脑没有回答', true);
});

test('of two comparisons the later one is shown, whichever answers last', async () => {
  // While the details are closed, the loader returns without asking for anything.
  element<HTMLDetailsElement>('#salesCategoryComparisonDetails').open = true;
  let answerFirst = (_: CategorySales): void => {};
  const first = new Promise<CategorySales>((resolve) => {
    answerFirst = resolve;
  });
  // A load asks once per period, here yesterday and today. The first two calls, those of the first
  // load, stay pending; the second load is answered at once.
  api
    .mockReturnValueOnce(first)
    .mockReturnValueOnce(first)
    .mockResolvedValue(sales({ Almacén: 9 }));
  const loads = [services.loadSalesCategoryComparison(), services.loadSalesCategoryComparison()];
  // The second load is finished before the first gets its answer, so the late Carnes reply would
  // overwrite Almacén if it were still accepted.
  await loads[1];
  answerFirst(sales({ Carnes: 5 }));
  await Promise.all(loads);
  expect(rows('#salesCategoryComparison h3')).toEqual(['Almacén']);
  expect(rows('#salesCategoryComparison li')).toEqual(['昨天$ 9100%', '今天$ 9100%']);
});
