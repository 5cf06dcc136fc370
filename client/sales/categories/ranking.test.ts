/*
 * Checks the order of categories within one period and the merging of several periods into one row
 * per category. The helpers fill in what the ranking doesn't read, so that a case shows only
 * names, amounts and quantities.
 */
import { expect, test } from 'vitest';
import type { CategoryPeriod } from '../services';
import { comparedCategories, rankedCategories } from './ranking';

const category = (category_name: string, amount: number, quantity = 1) => ({
  ...{ category_code: '', category_name, amount, quantity },
});
const period = (...items: ReturnType<typeof category>[]): CategoryPeriod => ({
  ...{ offset: 0, label: '', start_date: '2026-03-09', end_date: '2026-03-09', range_text: '' },
  data: { items, summary: { amount: 0, quantity: 0, category_count: items.length } },
});

test('categories stand by what is looked at, equal ones by name', () => {
  const items = [category('Bebidas', 5, 2.5), category('Almacén', 5, 9), category('Carnes', 80, 1)];
  expect(rankedCategories(items, 'amount').map(({ category_name }) => category_name)).toEqual([
    'Carnes',
    'Almacén',
    'Bebidas',
  ]);
  // Quantities of 9, 2.5 and 1 turn the order round, though Carnes has the largest amount.
  expect(rankedCategories(items, 'quantity').map(({ category_name }) => category_name)).toEqual([
    'Almacén',
    'Bebidas',
    'Carnes',
  ]);
});

test('a category that sold in one of the periods has a place in all of them', () => {
  const periods = [
    period(category('', 7), category('Carnes', 3)),
    period(category('Carnes', 9), category('Almacén', 5)),
  ];
  // The sums over both periods, 12, 7 and 5, decide the order, and a period without the category
  // holds a 0.
  expect(comparedCategories(periods, 'amount')).toEqual([
    { category_code: '', category_name: 'Carnes', values: [3, 9] },
    { category_code: '', category_name: '未命名分类', values: [7, 0] },
    { category_code: '', category_name: 'Almacén', values: [0, 5] },
  ]);
});
