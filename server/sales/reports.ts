/*
 * Builds the sales reports from the receipts themselves: the list of documents, the lines sold and
 * the amounts by category. Each report turns the request into one set of conditions through
 * `salesInRange`, and puts the same conditions into the query for its rows and into those for its
 * totals, so a page and its summary speak of the same sales. Amounts are added up in whole cents
 * in SQL and divided by 100 only at the end. The SQL text and its bound values have to stay in
 * step, since the placeholders are filled by position.
 */
import type { Database } from 'better-sqlite3';
import { catalogSearchModes } from '../../contract/inquiry';
import type {
  CategorySales,
  SalesAmounts,
  SalesDetailLine,
  SalesDetails,
  SalesDocument,
  SalesDocuments,
} from '../../contract/sales';
import type { Fields } from '../requests/input';
import { everything, findProducts } from '../store/catalogue';
import { Conditions } from '../store/conditions';
import { readProducts } from '../store/product-records';
import { readMinute, readReportDays } from './range';

/** Under which name each way of paying stands in the reports. */
const amountNames = {
  qr: 'qr_amount',
  transfer: 'transfer_amount',
  pvs: 'pvs_amount',
  mercado_pago: 'mercado_pago_amount',
  point: 'point_amount',
  cuenta_dni: 'cuenta_dni_amount',
  pesos: 'cash_amount',
  dollars: 'usd_amount',
  credit: 'card_amount',
  debit: 'debit_card_amount',
  fiado: 'on_account_amount',
  coupon: 'voucher_amount',
  f9: 'f9_amount',
  f10: 'f10_amount',
  f11: 'f11_amount',
} as const satisfies Record<string, keyof SalesAmounts>;

/**
 * One summing column for each way of paying, so the joined payment rows of a sale fold into a
 * single row. The method names go into the SQL as text, which works because they come from the
 * constant above and never from a request. `coalesce` turns the null sum of no rows at all into 0.
 */
const amountColumns = Object.entries(amountNames)
  .map(([method, name]) => `coalesce(sum(iif(pay.method = '${method}', pay.amount_cents, 0)), 0) / 100.0 AS ${name}`)
  .join(', ');

/**
 * Pages count from 1: page 3 of 20 rows skips (3 - 1) * 20 = 40. `size` is the report's own
 * default and holds only when the query names no `page_size`.
 */
const pageOf = (query: Fields, size: number): { page: number; page_size: number; offset: number } => {
  const page = query.optionalWhole('page', { min: 1 }) ?? 1;
  const page_size = query.optionalWhole('page_size', { min: 1, max: 500 }) ?? size;
  return { page, page_size, offset: (page - 1) * page_size };
};

/** One code, or the JSON text of a list of codes. */
function chosenCodes(query: Fields, name: string): string | undefined {
  const text = query.optionalText(name, { max: 2000 });
  if (text === undefined) return undefined;
  // A bare `1` is valid JSON too, but no list, so it falls through to the last line and becomes
  // `["1"]`. The list `[1,2]` becomes `["1","2"]`, as codes are compared as text. An empty list
  // stays `[]`, which is still a filter, and one that no sale passes.
  try {
    const list: unknown = JSON.parse(text);
    if (Array.isArray(list)) return JSON.stringify(list.map(String));
  } catch {
    // A code that isn't JSON is a code.
  }
  return JSON.stringify([text]);
}

/** The range and the people of a sales query, over `sales s` and `cashiers c`. */
export function salesInRange(query: Fields): Conditions {
  const { first, last } = readReportDays(query);
  // Dates are compared as text. A bare day sorts before every time of that day, and `~` sorts
  // after digits, spaces and colons, so `2026-03-12~` still takes in `2026-03-12 23:59:59`, and a
  // last minute takes in all its seconds.
  const filter = new Conditions().where(
    's.sold_at BETWEEN ? AND ?',
    readMinute(query, 'start_at') ?? first,
    `${readMinute(query, 'end_at') ?? last}~`,
  );
  const registers = chosenCodes(query, 'register');
  const operators = chosenCodes(query, 'operator');
  const methods = chosenCodes(query, 'payment_method');
  if (registers) filter.where('s.register IN (SELECT value FROM json_each(?))', registers);
  if (operators) filter.where('c.number IN (SELECT value FROM json_each(?))', operators);
  // Asks whether a sale has a payment of a chosen kind instead of joining the payments, which
  // would repeat a sale that was paid in two ways and count it twice.
  if (methods)
    filter.where(
      `s.id IN (SELECT sale_id FROM sale_payments WHERE method IN (SELECT value FROM json_each(?)))`,
      methods,
    );
  return filter;
}

/**
 * What the SQL yields; the two dollar fields are added to each row afterwards.
 */
type DocumentRow = Omit<SalesDocument, 'usd_equivalent_amount' | 'usd_rate_verified'>;

export function salesDocuments(db: Database, query: Fields): SalesDocuments {
  const { page, page_size, offset } = pageOf(query, 20);
  const filter = salesInRange(query);
  const receipt = query.optionalText('receipt_query');
  const amount = query.optionalNumber('amount_query');
  if (receipt) filter.where('instr(s.receipt_no, ?) > 0', receipt);
  // Rounded because a decimal amount times 100 may miss the whole cent: 19.99 * 100 gives
  // 1998.9999999999998, which would equal no stored amount.
  if (amount !== undefined) filter.where('s.amount_cents = ?', Math.round(amount * 100));
  const from = `FROM sales s JOIN cashiers c ON c.id = s.cashier_id ${filter.sql}`;
  // The inner query picks the page before the payments are joined, so LIMIT counts sales and not
  // payment rows. The order is given again outside because grouping doesn't promise to keep it.
  // The id settles sales of the same second; without it a sale could show on two pages or on none.
  const rows = db
    .prepare<unknown[], DocumentRow>(
      `SELECT CAST(s.id AS TEXT) AS id, s.receipt_no, s.register, c.number AS operator, c.name AS operator_name,
         c.name AS operator_short_name, s.sold_at, s.item_count, s.amount_cents / 100.0 AS sale_amount,
         s.discount_cents / 100.0 AS discount_amount, ${amountColumns}
       FROM (SELECT s.id ${from} ORDER BY s.sold_at DESC, s.id DESC LIMIT ? OFFSET ?) chosen
       JOIN sales s ON s.id = chosen.id JOIN cashiers c ON c.id = s.cashier_id
       LEFT JOIN sale_payments pay ON pay.sale_id = s.id
       GROUP BY s.id ORDER BY s.sold_at DESC, s.id DESC`,
    )
    .all(...filter.values, page_size, offset);
  // Counted without the payments, since a sale with two payments would add its amount twice. The
  // payments are added up on their own in the next query, over the same sales.
  const totals = oneRow<{ receipt_count: number; sale_amount: number; item_count: number }>(
    db,
    `SELECT count(*) AS receipt_count, coalesce(sum(s.amount_cents), 0) / 100.0 AS sale_amount,
       coalesce(sum(s.item_count), 0) AS item_count ${from}`,
    filter,
  );
  const amounts = oneRow<Omit<SalesAmounts, 'usd_equivalent_amount' | 'usd_rate_verified'>>(
    db,
    `SELECT ${amountColumns} FROM sale_payments pay WHERE pay.sale_id IN (SELECT s.id ${from})`,
    filter,
  );
  // This report works out no peso value for dollars, so it says null and unverified rather than 0,
  // which would read as a sum.
  const dollars = { usd_equivalent_amount: null, usd_rate_verified: false };
  return {
    items: rows.map((row) => ({ ...row, ...dollars })),
    total: totals.receipt_count,
    page,
    page_size,
    has_more: offset + rows.length < totals.receipt_count,
    summary: {
      ...amounts,
      ...dollars,
      ...totals,
      average_amount: totals.receipt_count ? Math.round((totals.sale_amount / totals.receipt_count) * 100) / 100 : 0,
    },
    multi_select: 1,
    applied_filters: {
      register: query.optionalText('register', { max: 2000 }) ?? '',
      operator: query.optionalText('operator', { max: 2000 }) ?? '',
      payment_method: query.optionalText('payment_method', { max: 2000 }) ?? '',
    },
    payment_method: query.optionalText('payment_method', { max: 2000 }) ?? '',
    ...(query.has('start_at') ? { start_at: query.text('start_at') } : {}),
    ...(query.has('end_at') ? { end_at: query.text('end_at') } : {}),
    ...salesPeople(db),
  };
}

/** The one row of a query that only adds up. */
function oneRow<Row>(db: Database, sql: string, { values }: Pick<Conditions, 'values'>): Row {
  // An aggregate without GROUP BY gives exactly one row even when nothing matches, so the error
  // below can only mean that the SQL handed in is of another kind.
  const row = db.prepare<unknown[], Row>(sql).get(...values);
  if (!row) throw new Error('A sum without a row.');
  return row;
}

/**
 * The choices for the filters, whatever range was asked for: all cashiers, even those without a
 * sale, but only registers that appear in some sale.
 */
function salesPeople(db: Database) {
  const cashiers = db
    .prepare<[], { number: string; name: string }>('SELECT number, name FROM cashiers ORDER BY id')
    .all();
  const registers = db.prepare<[], string>('SELECT DISTINCT register FROM sales ORDER BY register').pluck().all();
  return {
    operators: cashiers.map(({ number }) => number),
    operator_labels: Object.fromEntries(cashiers.map(({ number, name }) => [number, name])),
    operator_filter_enabled: true,
    operator_roster_available: true,
    register_roster_verified: true,
    registers,
    register_options: registers.map((code) => ({
      ...{ code, name: `收银台 ${code}`, note: '' },
      ...{ selectable: true, checkout_permitted: true },
    })),
  };
}

/**
 * Leaves out what the code adds to each row: the product as it is now and the constant fields of
 * `plainSale`. That constant stands further down, which is fine because it is read only when a
 * report runs.
 */
type LineRow = Omit<SalesDetailLine, 'current_product' | keyof typeof plainSale>;

/** The lines sold, newest first: of one receipt when the query names it, else of the products that it looks for. */
export function salesDetails(db: Database, query: Fields): SalesDetails {
  const { page, page_size, offset } = pageOf(query, 50);
  const filter = salesInRange(query);
  const receipt = query.optionalText('receipt_no');
  if (receipt) filter.where('s.receipt_no = ?', receipt);
  const barcode = query.optionalText('barcode');
  // A barcode wins over a name when both are sent. An empty text sets no filter at all.
  const searched = barcode ?? query.optionalText('product_name');
  if (searched) {
    const mode = query.has('search_mode')
      ? query.oneOf('search_mode', catalogSearchModes)
      : barcode
        ? 'barcode'
        : 'keyword';
    // The search runs first and its ids travel as one JSON value, so the SQL needs a single
    // placeholder however many products match. A search that finds nothing gives `[]` and
    // therefore no lines, not all of them.
    const products = findProducts(db, { text: searched, mode }, everything);
    filter.where('l.gid IN (SELECT value FROM json_each(?))', JSON.stringify(products));
  }
  // Products and categories are LEFT JOINs, so a line stays in the report when its product or
  // category is gone; its name and price come from the line itself.
  const from = `FROM sale_lines l JOIN sales s ON s.id = l.sale_id JOIN cashiers c ON c.id = s.cashier_id
    LEFT JOIN products p ON p.gid = l.gid LEFT JOIN categories k ON k.id = l.category_id ${filter.sql}`;
  const rows = db
    .prepare<unknown[], LineRow>(
      `SELECT CAST(l.id AS TEXT) AS record_id, CAST(l.id AS TEXT) AS line_id, s.receipt_no, s.register,
         c.name AS operator_name, s.sold_at, l.barcode, l.name AS product_name, l.name AS full_product_name,
         coalesce(CAST(p.specification AS TEXT), '') AS specification, coalesce(p.unit_code, '') AS unit, l.entry_source,
         l.quantity, l.unit_price_cents / 100.0 AS unit_price, l.amount_cents / 100.0 AS line_amount,
         l.amount_cents / 100.0 AS amount, l.original_price_cents / 100.0 AS original_price,
         l.original_price_cents / 100.0 AS original_retail_price,
         max(0, round(l.original_price_cents * l.quantity) - l.amount_cents) / 100.0 AS discount_amount,
         0 AS surcharge_amount, (l.amount_cents - l.cost_cents) / 100.0 AS profit_amount,
         coalesce(k.code, '') AS category_code, coalesce(k.name, '') AS category_name
       ${from} ORDER BY s.sold_at DESC, l.id LIMIT ? OFFSET ?`,
    )
    .all(...filter.values, page_size, offset);
  // Looks up each barcode of the page once, however many lines carry it. A line whose barcode has
  // no product gets null for `current_product`.
  const products = new Map(
    readProducts(db, [...new Set(rows.map((row) => row.barcode))]).map((product) => [product.barcode, product]),
  );
  // `from` stands in this SQL twice, hence the doubled values. `amount` adds the matching lines,
  // while `receipt_amount` adds the whole receipts they belong to, each once: if one line of 10.00
  // matches on a receipt of 30.00, they are 10 and 30.
  const totals = oneRow<SalesDetails['totals']>(
    db,
    `SELECT count(*) AS line_count, count(DISTINCT l.barcode) AS product_count,
       coalesce(sum(l.amount_cents), 0) / 100.0 AS amount, coalesce(round(sum(l.quantity), 3), 0) AS quantity,
       (SELECT coalesce(sum(amount_cents), 0) / 100.0 FROM sales WHERE id IN (SELECT l.sale_id ${from})) AS receipt_amount
     ${from}`,
    { values: [...filter.values, ...filter.values] },
  );
  return {
    items: rows.map((row) => ({ ...row, ...plainSale, current_product: products.get(row.barcode) ?? null })),
    total: totals.line_count,
    page,
    page_size,
    totals,
  };
}

/** The demonstration's tickets have neither batches nor promotions. */
const plainSale = {
  expiration_date: null,
  batch_expiry_verified: false,
  promotion_group_id: null,
  promotion_snapshot: null,
  is_gift: false,
  gift_of_line_id: null,
};

export function salesByCategory(db: Database, query: Fields): CategorySales {
  const filter = salesInRange(query);
  const items = db
    .prepare<unknown[], CategorySales['items'][number]>(
      `SELECT coalesce(k.code, '') AS category_code, coalesce(k.name, '未分类') AS category_name,
         sum(l.amount_cents) / 100.0 AS amount, round(sum(l.quantity), 3) AS quantity
       FROM sale_lines l JOIN sales s ON s.id = l.sale_id JOIN cashiers c ON c.id = s.cashier_id
       LEFT JOIN categories k ON k.id = l.category_id ${filter.sql} GROUP BY l.category_id ORDER BY amount DESC`,
    )
    .all(...filter.values);
  // Rounded to three decimals, as quantities are, to drop what adding fractions leaves behind: 0.1
  // + 0.2 gives 0.30000000000000004 and becomes 0.3.
  const sum = (name: 'amount' | 'quantity'): number =>
    Math.round(items.reduce((total, item) => total + item[name], 0) * 1000) / 1000;
  return { items, summary: { amount: sum('amount'), quantity: sum('quantity'), category_count: items.length } };
}
