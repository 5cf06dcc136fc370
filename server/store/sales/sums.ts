import type { Database } from 'better-sqlite3';
import type { Cents, Day } from '../../../contract/values';
import { bitOfMethod } from './ways-of-paying';

/**
 * What came in on each day, and of each product in each month, added up when it is sold: two years have half a million
 * receipts, and an owner doesn't wait for them to be counted. Whoever enters a sale adds it here, in the same transaction.
 */

const dayOf = (table: string): string => `substr(${table}.sold_at, 1, 10)`;

/** Each sum, and how it comes out of the sales `s`; a condition chooses which of them. */
const sums = [
  {
    table: 'sales_by_day',
    key: ['day', 'register', 'cashier_id', 'methods'],
    added: ['receipts', 'amount_cents', 'items'],
    select: (which: string) => `
      SELECT ${dayOf('s')}, s.register, s.cashier_id, s.methods, count(*), sum(s.amount_cents), sum(s.item_count)
      FROM sales s WHERE ${which} GROUP BY 1, 2, 3, 4`,
  },
  {
    table: 'payments_by_day',
    key: ['day', 'register', 'cashier_id', 'methods', 'method'],
    added: ['amount_cents', 'pesos_cents', 'without_rate'],
    select: (which: string) => `
      SELECT ${dayOf('s')}, s.register, s.cashier_id, s.methods, pay.method, sum(pay.amount_cents),
        coalesce(sum(pay.pesos_cents), 0), sum(pay.method = 'dollars' AND pay.pesos_cents IS NULL)
      FROM sales s JOIN sale_payments pay ON pay.sale_id = s.id WHERE ${which} GROUP BY 1, 2, 3, 4, 5`,
  },
  {
    table: 'categories_by_day',
    key: ['day', 'category_id', 'tax_rate_bp'],
    added: ['amount_cents', 'quantity'],
    select: (which: string) => `
      SELECT ${dayOf('l')}, coalesce(l.category_id, 0), l.tax_rate_bp, sum(l.amount_cents), sum(l.quantity)
      FROM sales s JOIN sale_lines l ON l.sale_id = s.id WHERE ${which} GROUP BY 1, 2, 3`,
  },
  {
    table: 'goods_by_month',
    key: ['goods_id', 'month'],
    added: ['lines', 'amount_cents', 'quantity'],
    select: (which: string) => `
      SELECT l.goods_id, substr(l.sold_at, 1, 7), count(*), sum(l.amount_cents), sum(l.quantity)
      FROM sales s JOIN sale_lines l ON l.sale_id = s.id WHERE ${which} GROUP BY 1, 2`,
  },
] as const;

/** What is made of the sales, and needn't be kept beside them. */
export const salesSums: readonly string[] = ['sold_goods', ...sums.map(({ table }) => table)];

const additions = (which: string): string[] =>
  sums.map(
    ({ table, key, added, select }) => `
    INSERT INTO ${table} (${[...key, ...added].join(', ')}) ${select(which)}
    ON CONFLICT DO UPDATE SET ${added.map((name) => `${name} = ${name} + excluded.${name}`).join(', ')}`,
  );

const ofOneSale = additions('s.id = ?');

export function addToSums(db: Database, saleId: number | bigint): void {
  for (const sql of ofOneSale) db.prepare(sql).run(saleId);
}

/** Of products without a category, as for most goods. */
export const usualTaxRate = 2100;

/** What sales of an earlier version don't say themselves. Within a transaction. */
const completions = [
  `UPDATE sales SET
     methods = (SELECT coalesce(sum(${bitOfMethod}), 0) FROM sale_payments WHERE sale_id = sales.id),
     item_count = (SELECT coalesce(round(sum(quantity), 3), 0) FROM sale_lines WHERE sale_id = sales.id)`,
  `WITH paid AS MATERIALIZED (
     SELECT s.id AS sale, till.equivalent_cents FROM till_payments till
     CROSS JOIN till_receipts r ON r.id = till.receipt_id CROSS JOIN sales s ON s.receipt_no = r.pos_receipt_number
     WHERE till.method = 'dollars')
   UPDATE sale_payments SET pesos_cents = paid.equivalent_cents FROM paid
   WHERE sale_id = paid.sale AND method = 'dollars' AND pesos_cents IS NULL`,
  `UPDATE sale_lines SET tax_rate_bp = coalesce((
     SELECT coalesce(sub.tax_rate_bp, main.tax_rate_bp) FROM products p
     LEFT JOIN categories main ON main.id = p.category_id LEFT JOIN categories sub ON sub.id = p.subcategory_id
     WHERE p.gid = sale_lines.gid), ${usualTaxRate})
   WHERE tax_rate_bp IS NULL`,
  `INSERT INTO sold_goods (gid, barcode, name) SELECT DISTINCT coalesce(gid, 0), barcode, name FROM sale_lines`,
  `UPDATE sale_lines SET (register, cashier_id) = (SELECT register, cashier_id FROM sales s WHERE s.id = sale_id),
     goods_id = (
       SELECT id FROM sold_goods g
       WHERE g.gid = coalesce(sale_lines.gid, 0) AND g.barcode = sale_lines.barcode AND g.name = sale_lines.name)`,
];

/** For sales that came in many at once, perhaps out of an older database. */
export function countSalesAnew(db: Database): void {
  const all = [
    ...salesSums.map((table) => `DELETE FROM ${table}`),
    ...completions,
    ...additions('true'),
    'DROP TABLE IF EXISTS uncounted_sales',
  ];
  db.transaction(() => {
    for (const sql of all) db.exec(sql);
  })();
}

/** Once, after the update of the program that brought the sums. */
export function countFormerSales(db: Database): void {
  // A damaged database still tells which tables it has, and can be restored once the server runs.
  if (db.prepare(`SELECT 1 FROM sqlite_master WHERE name = 'uncounted_sales'`).get()) countSalesAnew(db);
}

export interface TaxedSales {
  day: Day;
  /** Hundredths of a percent. */
  tax_rate_bp: number;
  /** With the tax. */
  amount_cents: Cents;
}

/** What was sold on each day under each rate of IVA: that of its day, whatever its category says since. */
export const taxedSales = (db: Database, first: Day, last: Day): TaxedSales[] =>
  db
    .prepare<[Day, Day], TaxedSales>(
      `SELECT day, tax_rate_bp, sum(amount_cents) AS amount_cents FROM categories_by_day
       WHERE day BETWEEN ? AND ? GROUP BY day, tax_rate_bp`,
    )
    .all(first, last);
