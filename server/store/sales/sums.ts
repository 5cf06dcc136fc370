import type { Database } from 'better-sqlite3';
import type { Cents, Day } from '../../../contract/values';
import { bitOfMethod } from './ways-of-paying';

/**
 * What came in on each day, and of each product in each month, added up when it is sold: two years have half a million
 * receipts, and an owner doesn't wait for them to be counted. Whoever enters a sale adds it here, in the same transaction.
 */

const dayOf = (table: string): string => `substr(${table}.sold_at, 1, 10)`;
const monthOf = (table: string): string => `substr(${table}.sold_at, 1, 7)`;

/** What lists are put in order by: the least and the most of it tell in which of the sums their first rows are. */
const ends = (values: Readonly<Record<string, string>>) => ({
  least: Object.keys(values).map((name) => `least_${name}`),
  most: Object.keys(values).map((name) => `most_${name}`),
  select: ['min', 'max'].flatMap((end) => Object.values(values).map((value) => `${end}(${value})`)).join(', '),
});
const ofReceipts = ends({
  amount: 's.amount_cents',
  discount: 's.discount_cents',
  items: 's.item_count',
  receipt: 's.receipt_no',
});
const ofLines = ends({ price: 'l.unit_price_cents', quantity: 'l.quantity', amount: 'l.amount_cents' });

/** A condition on a column with the ids of sales. */
type Which = (saleId: string) => string;
const all: Which = () => 'true';
const one: Which = (saleId) => `${saleId} = ?`;

interface Sum {
  table: string;
  key: readonly string[];
  added: readonly string[];
  ends?: typeof ofLines;
  /** How it comes out of the sales; of one of them, or of all. */
  select(which: Which): string;
}

const soldGoods = (key: readonly string[], which: Which): string => `
  SELECT ${key.join(', ')}, count(*), sum(l.amount_cents), sum(l.quantity), ${ofLines.select}
  FROM sale_lines l WHERE ${which('l.sale_id')} GROUP BY ${key.join(', ')}`;

const sums: readonly Sum[] = [
  {
    table: 'sales_by_day',
    key: ['day', 'register', 'cashier_id', 'methods'],
    added: ['receipts', 'amount_cents', 'items'],
    ends: ofReceipts,
    select: (which) => `
      SELECT ${dayOf('s')}, s.register, s.cashier_id, s.methods, count(*), sum(s.amount_cents), sum(s.item_count),
        ${ofReceipts.select}
      FROM sales s WHERE ${which('s.id')} GROUP BY 1, 2, 3, 4`,
  },
  {
    table: 'payments_by_day',
    key: ['day', 'register', 'cashier_id', 'methods', 'method'],
    added: ['amount_cents', 'pesos_cents', 'without_rate'],
    select: (which) => `
      SELECT ${dayOf('s')}, s.register, s.cashier_id, s.methods, pay.method, sum(pay.amount_cents),
        coalesce(sum(pay.pesos_cents), 0), sum(pay.method = 'dollars' AND pay.pesos_cents IS NULL)
      FROM sales s JOIN sale_payments pay ON pay.sale_id = s.id WHERE ${which('s.id')} GROUP BY 1, 2, 3, 4, 5`,
  },
  {
    table: 'categories_by_day',
    key: ['day', 'category_id', 'tax_rate_bp'],
    added: ['amount_cents', 'quantity'],
    select: (which) => `
      SELECT ${dayOf('l')}, coalesce(l.category_id, 0), l.tax_rate_bp, sum(l.amount_cents), sum(l.quantity)
      FROM sale_lines l WHERE ${which('l.sale_id')} GROUP BY 1, 2, 3`,
  },
  {
    table: 'goods_by_month',
    key: ['goods_id', 'month'],
    added: ['lines', 'amount_cents', 'quantity'],
    ends: ofLines,
    select: (which) => soldGoods(['l.goods_id', monthOf('l')], which),
  },
  {
    table: 'goods_by_month_and_cashier',
    key: ['register', 'cashier_id', 'goods_id', 'month'],
    added: ['lines', 'amount_cents', 'quantity'],
    ends: ofLines,
    select: (which) => soldGoods(['l.register', 'l.cashier_id', 'l.goods_id', monthOf('l')], which),
  },
];

/** What is made of the sales, and needn't be kept beside them. */
export const salesSums: readonly string[] = ['sold_goods', ...sums.map(({ table }) => table)];

function addition({ table, key, added, ends, select }: Sum, which: Which): string {
  const { least, most } = ends ?? { least: [], most: [] };
  const changes = [
    ...added.map((name) => `${name} = ${name} + excluded.${name}`),
    ...least.map((name) => `${name} = min(${name}, excluded.${name})`),
    ...most.map((name) => `${name} = max(${name}, excluded.${name})`),
  ];
  return `INSERT INTO ${table} (${[...key, ...added, ...least, ...most].join(', ')}) ${select(which)}
    ON CONFLICT DO UPDATE SET ${changes.join(', ')}`;
}

const ofOneSale = sums.map((sum) => addition(sum, one));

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
  db.transaction(() => {
    for (const sql of ['DELETE FROM sold_goods', ...completions]) db.exec(sql);
    fill(db, sums);
    db.exec('DROP TABLE IF EXISTS uncounted_sales; DROP TABLE IF EXISTS outdated_sums');
  })();
}

function fill(db: Database, some: readonly Sum[]): void {
  for (const sum of some) db.exec(`DELETE FROM ${sum.table}; ${addition(sum, all)}`);
}

/** Once, after an update of the program that brought sums, or other ones. */
export function countFormerSales(db: Database): void {
  // A damaged database still tells which tables it has, and can be restored once the server runs.
  const has = (table: string): boolean => !!db.prepare('SELECT 1 FROM sqlite_master WHERE name = ?').get(table);
  if (has('uncounted_sales')) countSalesAnew(db);
  else if (has('outdated_sums')) fillOutdated(db);
}

const fillOutdated = (db: Database): void =>
  db.transaction(() => {
    const outdated = db.prepare<[], string>('SELECT name FROM outdated_sums').pluck().all();
    fill(
      db,
      sums.filter(({ table }) => outdated.includes(table)),
    );
    db.exec('DROP TABLE outdated_sums');
  })();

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
