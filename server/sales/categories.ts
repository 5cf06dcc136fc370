/*
 * Adds up amount and quantity by category in one statement: whole days from `categories_by_day`,
 * the rest of the range from the lines of its receipts. The summary is made from the finished
 * items, not by a second statement.
 */
import type { Database } from 'better-sqlite3';
import type { CategorySales } from '../../contract/sales';
import type { Fields } from '../requests/input';
import { readSalesRange } from './range';

/** What each category sold, the best first. */
export function salesByCategory(db: Database, query: Fields): CategorySales {
  const { whole, parts } = readSalesRange(query);
  const sources = [
    ...(whole
      ? [
          {
            rows: `SELECT category_id, amount_cents, quantity FROM categories_by_day WHERE day BETWEEN ? AND ?`,
            values: [whole.first, whole.last],
          },
        ]
      : []),
    ...parts.map(({ from, to }) => ({
      rows: `SELECT category_id, amount_cents, quantity FROM sale_lines
        WHERE sale_id IN (SELECT id FROM sales WHERE sold_at BETWEEN ? AND ?)`,
      values: [from, to],
    })),
  ];
  // Grouping by `k.id` puts lines without a category, and those whose category isn't in
  // `categories`, into one row, 未分类. The values follow the order of the sources.
  const items = db
    .prepare<unknown[], CategorySales['items'][number]>(
      `SELECT coalesce(k.code, '') AS category_code, coalesce(k.name, '未分类') AS category_name,
         sum(sold.amount_cents) / 100.0 AS amount, round(sum(sold.quantity), 3) AS quantity
       FROM (${sources.map(({ rows }) => rows).join(' UNION ALL ')}) sold LEFT JOIN categories k ON k.id = sold.category_id
       GROUP BY k.id ORDER BY amount DESC`,
    )
    .all(...sources.flatMap(({ values }) => values));
  // Rounded to thousandths, for sums of fractions drift: 0.1 + 0.2 becomes 0.3 again.
  const sum = (name: 'amount' | 'quantity'): number =>
    Math.round(items.reduce((total, item) => total + item[name], 0) * 1000) / 1000;
  return { items, summary: { amount: sum('amount'), quantity: sum('quantity'), category_count: items.length } };
}
