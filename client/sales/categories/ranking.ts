/*
 * Orders categories by amount or quantity, and lines up the same category across periods for
 * comparison. The comparison first collects one row per code and name, with its values in the
 * order of the periods, and then sorts the rows by their sums. Equal values fall back to the name
 * in both orders.
 */
import type { CategorySales } from '../../../contract/sales';
import type { CategoryPeriod } from '../services';

export type CategoryMetric = 'amount' | 'quantity';

type Category = CategorySales['items'][number];

const byName = (one: { category_name: string }, other: { category_name: string }): number =>
  one.category_name.localeCompare(other.category_name);

/** The best first. */
export const rankedCategories = (items: readonly Category[], metric: CategoryMetric): Category[] =>
  items.toSorted((one, other) => (other[metric] || 0) - (one[metric] || 0) || byName(one, other));

/** "12%" */
export const share = (value: number, total: number): string => `${total ? Math.round((value / total) * 100) : 0}%`;

export interface ComparedCategory {
  readonly category_code: string;
  readonly category_name: string;
  /** One for each period. */
  readonly values: readonly number[];
}

const unnamed = '未命名分类';

/** Every category that sold in any of the periods, the best over all of them first. */
export function comparedCategories(periods: readonly CategoryPeriod[], metric: CategoryMetric): ComparedCategory[] {
  const found = new Map<string, ComparedCategory & { values: number[] }>();
  for (const [index, { data }] of periods.entries()) {
    for (const item of data.items) {
      const { category_code = '', category_name } = item;
      const name = category_name || unnamed;
      // The separator keeps code "1" with name "23" apart from code "12" with name "3".
      const key = `${category_code}\0${name}`;
      // Zeros for all periods come first, so that a value's index matches its period even where
      // the category is missing.
      const category = found.get(key) ?? { category_code, category_name: name, values: periods.map(() => 0) };
      // What isn't a number counts as 0, or the sum used for sorting would be NaN.
      category.values[index] = Number(item[metric]) || 0;
      found.set(key, category);
    }
  }
  const sum = ({ values }: ComparedCategory): number => values.reduce((total, value) => total + value, 0);
  return [...found.values()].sort((one, other) => sum(other) - sum(one) || byName(one, other));
}
