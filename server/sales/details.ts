import type { Database } from 'better-sqlite3';
import { detailSortKeys, type SalesDetailLine, type SalesDetails, type SalesDetailTotals } from '../../contract/sales';
import type { Cents } from '../../contract/values';
import type { Fields } from '../requests/input';
import { Conditions } from '../store/conditions';
import { readProducts } from '../store/product-records';
import { readMethods, readPeople, type Sql } from './chosen-sales';
import { type ListPage, readOrder, readPage } from './pages';
import { inMonths, readSalesRange, type TimeRange } from './range';
import { searchedGoods } from './sold-goods';

const name = '(SELECT name FROM sold_goods WHERE id = goods_id) COLLATE NOCASE';
const columns = {
  sold_at: 'sold_at',
  barcode: '(SELECT barcode FROM sold_goods WHERE id = goods_id)',
  name,
  product_name: name,
  unit_price: 'unit_price_cents',
  quantity: 'quantity',
  line_amount: 'amount_cents',
} as const;
const newestFirst = 'sold_at DESC, id';

/** The lines sold, newest first: of one receipt when the query names it, else of the goods that it looks for. */
export function salesDetails(db: Database, query: Fields): SalesDetails {
  const page = readPage(query, 50);
  const chosen = chosenLines(db, query);
  const totals = totalsOf(db, chosen);
  const order = readOrder(query, detailSortKeys, columns, newestFirst);
  const ids = order === newestFirst && isCommon(db, page, totals) ? newestLines(db, chosen, page) : undefined;
  return {
    items: linesOf(db, ids ?? linesInOrder(db, chosen, order, page)),
    total: totals.line_count,
    page: page.page,
    page_size: page.page_size,
    totals,
  };
}

interface ChosenLines {
  range: TimeRange;
  /** Null: all. */
  goods: string | null;
  receipt: string | undefined;
  /** Registers, cashiers and ways of paying. */
  people: Sql[];
}

function chosenLines(db: Database, query: Fields): ChosenLines {
  const goods = searchedGoods(db, query);
  return {
    range: readSalesRange(query),
    goods: goods ? JSON.stringify(goods) : null,
    receipt: query.optionalText('receipt_no'),
    people: [
      ...readPeople(query),
      ...readMethods(query).map(({ sql, values }) => ({
        sql: `sale_id IN (SELECT id FROM sales WHERE ${sql})`,
        values,
      })),
    ],
  };
}

const ofGoods = 'goods_id IN (SELECT value FROM json_each(?))';

function conditions({ goods, receipt, people }: ChosenLines, { from, to }: TimeRange): Conditions {
  const filter = new Conditions();
  if (receipt) filter.where('sale_id IN (SELECT id FROM sales WHERE receipt_no = ?)', receipt);
  if (goods !== null) filter.where(ofGoods, goods);
  filter.where('sold_at BETWEEN ? AND ?', from, to);
  for (const { sql, values } of people) filter.where(sql, ...values);
  return filter;
}

function linesInOrder(db: Database, chosen: ChosenLines, order: string, { page_size, offset }: ListPage): number[] {
  const { sql, values } = conditions(chosen, chosen.range);
  return db
    .prepare<unknown[], number>(`SELECT id FROM sale_lines ${sql} ORDER BY ${order} LIMIT ? OFFSET ?`)
    .pluck()
    .all(...values, page_size, offset);
}

/** Whether the page is found sooner among all lines, from the newest on, than by going through those of each product. */
function isCommon(db: Database, { offset, page_size }: ListPage, { line_count }: SalesDetailTotals): boolean {
  const all = db.prepare<[], number>('SELECT max(id) FROM sale_lines').pluck().get() ?? 0;
  return line_count > 20_000 && (offset + page_size) * all < line_count ** 2 / 10;
}

function newestLines(db: Database, chosen: ChosenLines, { page_size, offset }: ListPage): number[] {
  const { range } = chosen;
  const { sql, values } = conditions(chosen, range);
  return db
    .prepare<unknown[], number>(
      `SELECT id FROM (SELECT id AS sale, sold_at AS at FROM sales WHERE sold_at BETWEEN ? AND ?)
       CROSS JOIN sale_lines ON sale_id = sale ${sql} ORDER BY at DESC, id LIMIT ? OFFSET ?`,
    )
    .pluck()
    .all(range.from, range.to, ...values, page_size, offset);
}

interface Totals {
  lines: number;
  products: number;
  amount: Cents;
  quantity: number;
}

function totalsOf(db: Database, chosen: ChosenLines): SalesDetailTotals {
  const sold = soldByGoods(chosen);
  const totals = db
    .prepare<unknown[], Totals>(
      `SELECT coalesce(sum(lines), 0) AS lines, count(DISTINCT iif(gid, gid, -id)) AS products,
         coalesce(sum(amount_cents), 0) AS amount, coalesce(round(sum(quantity), 3), 0) AS quantity
       FROM (SELECT goods_id, sum(lines) AS lines, sum(amount_cents) AS amount_cents, sum(quantity) AS quantity
             FROM (${sold.sql}) GROUP BY goods_id)
       JOIN sold_goods ON id = goods_id`,
    )
    .get(...sold.values) ?? { lines: 0, products: 0, amount: 0, quantity: 0 };
  return {
    line_count: totals.lines,
    product_count: totals.products,
    amount: totals.amount / 100,
    quantity: totals.quantity,
    receipt_amount: (chosen.receipt && totals.lines ? amountOfReceipt(db, chosen.receipt) : totals.amount) / 100,
  };
}

/** Whole months come from their sums, unless the lines of some people are asked for. */
function soldByGoods(chosen: ChosenLines): Sql {
  const hasSums = !chosen.receipt && chosen.people.length === 0;
  const { whole, parts } = hasSums ? inMonths(chosen.range) : { whole: undefined, parts: [chosen.range] };
  const months = new Conditions();
  if (chosen.goods !== null) months.where(ofGoods, chosen.goods);
  if (whole) months.where('month BETWEEN ? AND ?', whole.from, whole.to);
  const sources = [
    ...(whole ? [{ rows: 'SELECT goods_id, lines, amount_cents, quantity FROM goods_by_month', filter: months }] : []),
    ...parts.map((part) => ({
      rows: 'SELECT goods_id, 1 AS lines, amount_cents, quantity FROM sale_lines',
      filter: conditions(chosen, part),
    })),
  ];
  return {
    sql: sources.map(({ rows, filter }) => `${rows} ${filter.sql}`).join(' UNION ALL '),
    values: sources.flatMap(({ filter }) => filter.values),
  };
}

const amountOfReceipt = (db: Database, receipt: string): Cents =>
  db.prepare<[string], Cents>('SELECT sum(amount_cents) FROM sales WHERE receipt_no = ?').pluck().get(receipt) ?? 0;

type LineRow = Omit<
  SalesDetailLine,
  'current_product' | 'promotion_snapshot' | 'has_promotion' | 'is_gift' | 'expiration_date' | 'batch_expiry_verified'
> & { promotion: string | null; is_gift: 0 | 1 };

function linesOf(db: Database, ids: readonly number[]): SalesDetailLine[] {
  // A scale's label tells the amount, and the weight only to the gram: what that makes is no discount.
  const difference = 'round(l.original_price_cents * l.quantity) - l.amount_cents';
  const find = db.prepare<[number], LineRow>(
    `SELECT CAST(l.id AS TEXT) AS record_id, CAST(l.id AS TEXT) AS line_id, s.receipt_no, s.register,
       c.name AS operator_name, l.sold_at, l.barcode, l.name AS product_name, l.name AS full_product_name,
       coalesce(CAST(p.specification AS TEXT), '') AS specification, coalesce(p.unit_code, '') AS unit, l.entry_source,
       l.quantity, l.unit_price_cents / 100.0 AS unit_price, l.amount_cents / 100.0 AS line_amount,
       l.amount_cents / 100.0 AS amount, l.original_price_cents / 100.0 AS original_price,
       l.original_price_cents / 100.0 AS original_retail_price,
       iif(${difference} > l.quantity, ${difference}, 0) / 100.0 AS discount_amount,
       iif(${difference} < -l.quantity, -(${difference}), 0) / 100.0 AS surcharge_amount,
       (l.amount_cents - l.cost_cents) / 100.0 AS profit_amount,
       coalesce(k.code, '') AS category_code, coalesce(k.name, '') AS category_name,
       l.promotion, l.promotion_group AS promotion_group_id, l.gift_of IS NOT NULL AS is_gift,
       CAST(l.gift_of AS TEXT) AS gift_of_line_id
     FROM sale_lines l JOIN sales s ON s.id = l.sale_id JOIN cashiers c ON c.id = s.cashier_id
     LEFT JOIN products p ON p.gid = l.gid LEFT JOIN categories k ON k.id = l.category_id WHERE l.id = ?`,
  );
  const rows = ids.flatMap((id) => find.get(id) ?? []);
  const barcodes = [...new Set(rows.map((row) => row.barcode))];
  const products = new Map(readProducts(db, barcodes).map((product) => [product.barcode, product]));
  return rows.map(({ promotion, is_gift, ...row }) => ({
    ...row,
    has_promotion: promotion !== null,
    promotion_snapshot: promotion === null ? null : JSON.parse(promotion),
    is_gift: is_gift === 1,
    // Nobody writes down which batch was sold.
    expiration_date: null,
    batch_expiry_verified: false,
    current_product: products.get(row.barcode) ?? null,
  }));
}
