/*
 * Lists the sale lines that a query means, a page at a time, with totals over all of them. The
 * query becomes `ChosenLines`, from which come both the conditions on single lines and, where
 * possible, those on monthly sums. The totals are made first, for their line count helps to choose
 * how the page is found: along the receipts by time, or through the goods and months that can hold
 * its lines. Either way yields only ids in their final order, and `linesOf` then reads the full
 * rows for them.
 */
import type { Database } from 'better-sqlite3';
import { detailSortKeys, type SalesDetailLine, type SalesDetails, type SalesDetailTotals } from '../../contract/sales';
import type { Cents } from '../../contract/values';
import type { Fields } from '../requests/input';
import { Conditions } from '../store/conditions';
import { readProducts } from '../store/product-records';
import { readMethods, readPeople, type Sql } from './chosen-sales';
import { groupsOfFirst, ofGroup, orderedBy, type SortColumn } from './first-rows';
import { type ListOrder, type ListPage, readOrder, readPage } from './pages';
import { inMonths, lastDayOf, readSalesRange, type TimeRange } from './range';
import { type SearchedGoods, searchedGoods } from './sold-goods';

/**
 * A line's own column, and the two columns of the monthly sums between which it lies:
 * `unit_price_cents` between `least_price` and `most_price`.
 */
const ends = (row: string, name: string): SortColumn => ({ row, least: `least_${name}`, most: `most_${name}` });
/** The same for all lines of the goods. */
const ofGoods = (column: string) => {
  // Lines are sorted by the name or barcode in `sold_goods`, looked up for each; `goods` is the
  // same column for statements that read `sold_goods` itself. Both need the same collation, or the
  // goods picked beforehand wouldn't be those that the sorted list begins with.
  const row = `(SELECT ${column} FROM sold_goods WHERE id = goods_id) COLLATE NOCASE`;
  return { ...ofGroup(row), goods: `${column} COLLATE NOCASE` };
};
const columns: Record<(typeof detailSortKeys)[number], SortColumn & { goods?: string }> = {
  sold_at: { row: 'sold_at', least: 'month', most: 'month' },
  barcode: ofGoods('barcode'),
  name: ofGoods('name'),
  product_name: ofGoods('name'),
  unit_price: ends('unit_price_cents', 'price'),
  quantity: ends('quantity', 'quantity'),
  line_amount: ends('amount_cents', 'amount'),
};
/**
 * The id settles the order of lines sold at the same moment, so that none is shown on two pages or
 * on neither.
 */
const newestFirst = 'sold_at DESC, id';

/** The lines sold, newest first: of one receipt when the query names it, else of the goods that it looks for. */
export function salesDetails(db: Database, query: Fields): SalesDetails {
  const page = readPage(query, 50);
  const chosen = chosenLines(db, query);
  const totals = totalsOf(db, chosen);
  const order = readOrder(query, detailSortKeys, columns);
  const isByTime = !order || order.column === columns.sold_at;
  // `linesByTime` can sort by nothing but time; every other order goes through `linesInOrder`, as
  // does a list by time that has few lines.
  const ids =
    isByTime && isCommon(db, page, totals)
      ? linesByTime(db, chosen, order, page)
      : linesInOrder(db, chosen, order, page);
  return {
    items: linesOf(db, ids),
    total: totals.line_count,
    page: page.page,
    page_size: page.page_size,
    totals,
  };
}

interface ChosenLines {
  range: TimeRange;
  /** Undefined: all. */
  goods: SearchedGoods | undefined;
  receipt: string | undefined;
  /** Registers and cashiers. */
  people: Sql[];
  methods: Sql[];
}

function chosenLines(db: Database, query: Fields): ChosenLines {
  return {
    range: inSoldMonths(db, readSalesRange(query)),
    goods: searchedGoods(db, query),
    receipt: query.optionalText('receipt_no'),
    people: readPeople(query),
    methods: readMethods(query).map(({ sql, values }) => ({
      sql: `sale_id IN (SELECT id FROM sales WHERE ${sql})`,
      values,
    })),
  };
}

/** Whole months come from their sums: one that ends before or begins after everything that was sold is whole too. */
function inSoldMonths(db: Database, { from, to }: TimeRange): TimeRange {
  // Without any sales the result is null, which becomes an empty text and compares as earlier than
  // every time.
  const sold = (end: 'min' | 'max'): string =>
    db.prepare<[], string>(`SELECT ${end}(sold_at) FROM sales`).pluck().get() ?? '';
  // If the first sale was on 5 March, a range from 3 March may as well begin on the 1st: no line
  // is added, and March can come from its sums. Likewise a range up to today reaches to the end of
  // the month.
  return {
    from: from <= sold('min') ? `${from.slice(0, 7)}-01 00:00:00` : from,
    to: to >= sold('max') ? `${lastDayOf(to.slice(0, 7))} 23:59:59` : to,
  };
}

const amongGoods = 'goods_id IN (SELECT value FROM json_each(?))';

/**
 * For `sale_lines`. Undefined goods set no condition, while an empty list of found goods matches
 * no line.
 */
function conditions({ goods, receipt, people, methods }: ChosenLines, { from, to }: TimeRange): Conditions {
  const filter = new Conditions();
  if (receipt) filter.where('sale_id IN (SELECT id FROM sales WHERE receipt_no = ?)', receipt);
  if (goods) filter.where(amongGoods, JSON.stringify(goods.found));
  filter.where('sold_at BETWEEN ? AND ?', from, to);
  for (const { sql, values } of [...people, ...methods]) filter.where(sql, ...values);
  return filter;
}

/** The sums that know which lines are meant, and conditions on them. */
function sumsOf({ goods, receipt, people, methods }: ChosenLines, months: TimeRange | undefined) {
  // The monthly sums know neither single receipts nor ways of paying; such queries must count the
  // lines themselves.
  if (receipt || methods.length > 0 || !months) return undefined;
  const filter = new Conditions().where('month BETWEEN ? AND ?', months.from, months.to);
  // The shorter list is sooner looked through for each sum.
  if (goods && goods.others.length < goods.found.length)
    filter.where(`NOT ${amongGoods}`, JSON.stringify(goods.others));
  else if (goods) filter.where(amongGoods, JSON.stringify(goods.found));
  for (const { sql, values } of people) filter.where(sql, ...values);
  if (people.length === 0) return { table: 'goods_by_month', key: 'goods_id', filter };
  // These sums are kept by both, and then by goods: where one is free, all of its values are named to find the goods.
  const isFree = (column: string): boolean => !people.some(({ sql }) => sql.startsWith(column));
  // `isFree` goes by how the text of a condition begins, so those from `readPeople` must go on
  // starting with their column.
  if (isFree('register')) filter.where('register IN (SELECT DISTINCT register FROM sales_by_day)');
  if (isFree('cashier_id')) filter.where('cashier_id IN (SELECT id FROM cashiers)');
  // Goods come once for each register and cashier here, so whoever reads these rows must add them
  // up by goods or take them as distinct.
  return { table: 'goods_by_month_and_cashier', key: 'register, cashier_id, goods_id', filter };
}

function linesInOrder(
  db: Database,
  chosen: ChosenLines,
  order: ListOrder<(typeof columns)['name']> | undefined,
  { page_size, offset }: ListPage,
): number[] {
  // To show the third page of 50, the first 150 lines must be known.
  const count = offset + page_size;
  const ofGoods = order?.column.goods;
  const months = order && !ofGoods ? monthsOfFirst(db, chosen, order, count) : undefined;
  // Months are texts like "2024-03", and "~" sorts after "-", so this spans every time in that
  // month. CROSS JOIN keeps SQLite from turning the loops round: it goes from the few goods and
  // months to their lines.
  const near = `CROSS JOIN sale_lines ON goods_id = goods AND sold_at BETWEEN near AND near || '~'`;
  const goods = ofGoods ? goodsOfFirst(db, chosen, ofGoods, order.isDescending, count) : chosen.goods;
  // The table of months already holds only chosen goods, so their list is left out then. The range
  // stays, for a month at its edge may have lines outside it. In the statement the table stands
  // before the conditions, and its values must come first too.
  const { sql, values } = conditions({ ...chosen, goods: months ? undefined : goods }, chosen.range);
  return db
    .prepare<unknown[], number>(
      `SELECT id FROM ${months ? `${months.sql} ${near}` : 'sale_lines'} ${sql}
       ORDER BY ${orderedBy(order, newestFirst)} LIMIT ? OFFSET ?`,
    )
    .pluck()
    .all(...(months?.values ?? []), ...values, page_size, offset);
}

/** Those that have the first lines: the sums tell how many each has. */
function goodsOfFirst(
  db: Database,
  chosen: ChosenLines,
  column: string,
  isDescending: boolean,
  count: number,
): SearchedGoods | undefined {
  // Only whole months are counted. Lines from the broken ones can but fill the page sooner, so the
  // goods found are at times more than needed, never too few.
  const sums = sumsOf(chosen, inMonths(chosen.range).whole);
  if (!sums || !chosen.goods) return chosen.goods;
  const { table, key, filter } = sums;
  const direction = isDescending ? 'DESC' : 'ASC';
  // Goods with 30, 15 and 10 lines give running sums of 30, 45 and 55: for 50 lines the third is
  // the last one needed. Goods of equal name share one running sum, so none of them is cut off.
  const last = db
    .prepare<unknown[], string>(
      `SELECT value FROM (
         SELECT ${column} AS value, sum(lines) OVER (ORDER BY ${column} ${direction}) AS lines_so_far
         FROM (SELECT goods_id, sum(lines) AS lines FROM ${table} ${filter.sql} GROUP BY ${key})
         JOIN sold_goods ON id = goods_id)
       WHERE lines_so_far >= ? ORDER BY lines_so_far LIMIT 1`,
    )
    .pluck()
    .get(...filter.values, count);
  // There are fewer lines than asked for, so all goods are needed.
  if (last === undefined) return chosen.goods;
  const first = db
    .prepare<[string], number>(`SELECT id FROM sold_goods WHERE ${column} ${isDescending ? '>=' : '<='} ?`)
    .pluck()
    .all(last);
  // The comparison runs over everything ever sold; what the search didn't find must go out again.
  const found = new Set(chosen.goods.found);
  return { ...chosen.goods, found: first.filter((id) => found.has(id)) };
}

/**
 * A table of the `goods` and months, `near`, of which the first lines of a list were sold; undefined when all must be looked
 * at.
 */
function monthsOfFirst(
  db: Database,
  chosen: ChosenLines,
  order: ListOrder<SortColumn>,
  count: number,
): Sql | undefined {
  const { from, to } = chosen.range;
  const whole = sumsOf(chosen, inMonths(chosen.range).whole);
  // Counts with whole months alone, since only there every line of a sum is meant.
  const first = whole && groupsOfFirst(db, { table: whole.table, time: 'month', whole: whole.filter }, order, count);
  // The condition found is then applied to all months that the range touches, the broken ones too,
  // for their lines may belong among the first as well.
  const months = first && sumsOf(chosen, { from: from.slice(0, 7), to: to.slice(0, 7) });
  if (!months) return undefined;
  const { sql, values } = months.filter.where(first.sql, ...first.values);
  return { sql: `(SELECT DISTINCT goods_id AS goods, month AS near FROM ${months.table} ${sql})`, values };
}

/** Whether the page is found sooner among all lines, one after the other, than by going through those of each product. */
function isCommon(db: Database, { offset, page_size }: ListPage, { line_count }: SalesDetailTotals): boolean {
  const all = db.prepare<[], number>('SELECT max(id) FROM sale_lines').pluck().get() ?? 0;
  // Along all lines, one in `all / line_count` fits. With 100,000 of 1,000,000, a first page of 50
  // takes about 500 steps, far below a tenth of the 100,000 that would otherwise be sorted. Late
  // pages and rare goods fail this test.
  return line_count > 20_000 && (offset + page_size) * all < line_count ** 2 / 10;
}

function linesByTime(
  db: Database,
  chosen: ChosenLines,
  order: ListOrder<SortColumn> | undefined,
  { page_size, offset }: ListPage,
): number[] {
  const { range, goods } = chosen;
  const { sql, values } = conditions(chosen, range);
  const sales = new Conditions().where('sold_at BETWEEN ? AND ?', range.from, range.to);
  if (goods) {
    // Months before the goods were first sold, or after the last time, would be gone through for nothing.
    const sold = (end: 'min' | 'max'): string =>
      `(SELECT ${end}((SELECT ${end}(month) FROM goods_by_month WHERE goods_id = value)) FROM json_each(?))`;
    // Bound twice, once for the first month and once for the last.
    const found = JSON.stringify(goods.found);
    sales.where(`sold_at BETWEEN ${sold('min')} AND ${sold('max')} || '~'`, found, found);
  }
  const direction = !order || order.isDescending ? 'DESC' : 'ASC';
  // Receipts lead and their lines follow, in the order of the receipts' time; `sale` and `at` keep
  // their columns apart from those of the lines, which the conditions name.
  return db
    .prepare<unknown[], number>(
      `SELECT id FROM (SELECT id AS sale, sold_at AS at FROM sales ${sales.sql})
       CROSS JOIN sale_lines ON sale_id = sale ${sql} ORDER BY at ${direction}, id LIMIT ? OFFSET ?`,
    )
    .pluck()
    .all(...sales.values, ...values, page_size, offset);
}

interface Totals {
  lines: number;
  products: number;
  amount: Cents;
  quantity: number;
}

function totalsOf(db: Database, chosen: ChosenLines): SalesDetailTotals {
  const sold = soldByGoods(chosen);
  // Goods with the same `gid` count as one product; those without count by their own id, negative
  // so that it can't equal a `gid`: 7, 7 and -12 are two products. Grouping by goods first joins
  // the sums with the lines of broken months.
  const totals = db
    .prepare<unknown[], Totals>(
      `SELECT coalesce(sum(lines), 0) AS lines, count(DISTINCT iif(gid, gid, -id)) AS products,
         coalesce(sum(amount_cents), 0) AS amount, coalesce(round(sum(quantity), 3), 0) AS quantity
       FROM (SELECT goods_id, sum(lines) AS lines, sum(amount_cents) AS amount_cents, sum(quantity) AS quantity
             FROM (${sold.sql}) GROUP BY goods_id)
       JOIN sold_goods ON id = goods_id`,
    )
    .get(...sold.values) ?? { lines: 0, products: 0, amount: 0, quantity: 0 };
  // For a named receipt `receipt_amount` is that of the whole receipt, even if the search leaves
  // only some of its lines; if no line is left, it is 0 like the other sums.
  return {
    line_count: totals.lines,
    product_count: totals.products,
    amount: totals.amount / 100,
    quantity: totals.quantity,
    receipt_amount: (chosen.receipt && totals.lines ? amountOfReceipt(db, chosen.receipt) : totals.amount) / 100,
  };
}

/** Whole months come from their sums. */
function soldByGoods(chosen: ChosenLines): Sql {
  const { whole, parts } = inMonths(chosen.range);
  const sums = sumsOf(chosen, whole);
  // Each line must be counted once. From 10 January to 31 March, February and March come from the
  // sums and the rest of January from its lines; without sums the whole range is counted from
  // lines in one go.
  const sources = [
    ...(sums ? [{ ...sums, lines: 'sum(lines)' }] : []),
    ...(sums ? parts : [chosen.range]).map((part) => ({
      ...{ table: 'sale_lines', key: 'goods_id', lines: 'count(*)' },
      filter: conditions(chosen, part),
    })),
  ];
  // Each by itself in its own order: to sort all of them together would take several times as long.
  const rows = sources.map(
    ({ table, key, lines, filter }) =>
      `SELECT goods_id, ${lines} AS lines, sum(amount_cents) AS amount_cents, sum(quantity) AS quantity
       FROM ${table} ${filter.sql} GROUP BY ${key}`,
  );
  return { sql: rows.join(' UNION ALL '), values: sources.flatMap(({ filter }) => filter.values) };
}

const amountOfReceipt = (db: Database, receipt: string): Cents =>
  db.prepare<[string], Cents>('SELECT sum(amount_cents) FROM sales WHERE receipt_no = ?').pluck().get(receipt) ?? 0;

/**
 * As SQLite gives it: no booleans, and the promotion as JSON text.
 */
type LineRow = Omit<
  SalesDetailLine,
  'current_product' | 'promotion_snapshot' | 'has_promotion' | 'is_gift' | 'expiration_date' | 'batch_expiry_verified'
> & { promotion: string | null; is_gift: 0 | 1 };

function linesOf(db: Database, ids: readonly number[]): SalesDetailLine[] {
  // A scale's label tells the amount, and the weight only to the gram: what that makes is no discount.
  const difference = 'round(l.original_price_cents * l.quantity) - l.amount_cents';
  // A difference counts only above one cent per unit: 3 pieces at 10.00 sold for 29.97 have no
  // discount, for 27.00 one of 3.00. Products and categories are joined loosely, so a line stays
  // in the list when its product is gone.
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
  // Asked one by one, which keeps the order of the ids; a single statement for all would need
  // sorting again.
  const rows = ids.flatMap((id) => find.get(id) ?? []);
  const barcodes = [...new Set(rows.map((row) => row.barcode))];
  const products = new Map(readProducts(db, barcodes).map((product) => [product.barcode, product]));
  // Name and prices are those of the sale; `current_product` is the product as it stands now, or
  // null if there is none with that barcode.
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
