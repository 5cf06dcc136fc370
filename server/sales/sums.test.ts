/*
 * Checks the sales reports and the sums kept beside the sales against a plain count of every
 * receipt. A store in memory is filled with demonstration sales and forty late ones, then asked
 * random but repeatable queries whose answers `readSales` and `isChosen` work out on their own.
 * Further tests cover recounting, tax rates, goods that were deleted, paging, sorting and the
 * comparison of periods. All tests share the one database and some of them write to it, so they
 * take their starting figures when they run, not at the top.
 */
import BetterSqlite3 from 'better-sqlite3';
import { expect, test } from 'vitest';
import { amountNames, type SalesDetailLine, type SalesDocument, type SalesDocuments } from '../../contract/sales';
import { fieldsOf } from '../requests/input';
import { prepareStore } from '../store/content';
import { Random } from '../store/demo/random';
import { bookSale } from '../store/sales/book';
import { countSalesAnew, taxedSales } from '../store/sales/sums';
import { bitsOf } from '../store/sales/ways-of-paying';
import { addDays, instantOf, storeDay } from '../store/store-time';
import { salesByCategory } from './categories';
import { comparePeriods } from './comparison';
import { salesDetails } from './details';
import { salesDocuments } from './documents';
import { salesTrend } from './trend';

/**
 * A fixed moment, because the expected weekdays, labels and future days further down are written
 * for 12 March 2026, a Thursday.
 */
const now = Date.parse('2026-03-12T18:42:00Z');
const today = storeDay(now);
const db = new BetterSqlite3(':memory:');
prepareStore(db, 150, now, 6000);

const cashierId = 2;
/**
 * Sells two pieces and pays half in dollars, half by `f9`. At a price of 12,345 the line comes to
 * 24,690 cents; the dollar payment is 100 cents of a dollar that count as 12,345 in pesos, and
 * `f9` brings the other 12,345. Without a barcode the goods count as typed in by hand.
 */
const book = (day: string, minute: number, price: number, barcode = '') =>
  bookSale(db, {
    register: '98',
    cashierId,
    soldAt: instantOf(day, minute),
    lines: [{ barcode, name: 'PAN', quantity: 2, priceCents: price, amountCents: 2 * price, scaleBarcode: '' }],
    payments: [
      { method: 'dollars', amountCents: 100, pesosCents: price },
      { method: 'f9', amountCents: price, pesosCents: price },
    ],
  });
// These arrive late, some of them years.
for (let count = 0; count < 40; count++) book(addDays(today, -count * 17), 9 * 60 + count * 7, 12_345 + count);

interface Sale {
  id: number;
  receipt_no: string;
  register: string;
  operator: string;
  sold_at: string;
  amount_cents: number;
  /**
   * By way of paying, in cents of the money that was handed over, so `dollars` holds dollar cents.
   * A way that wasn't used has no key, which `isChosen` relies on.
   */
  payments: Record<string, number>;
  /** Null: nobody is sure of the rate. */
  dollars_in_pesos: number | null;
  lines: { name: string; amount_cents: number; quantity: number; category: string; tax_rate_bp: number }[];
}

/** Everything, one by one, as the tills wrote it down. */
function readSales(): Sale[] {
  // Reads the lines themselves and none of the kept sums, or the test would compare the sums with
  // themselves. Lines without a category get the same name that the report gives them.
  const lines = db.prepare<[number], Sale['lines'][number]>(
    `SELECT l.name, l.amount_cents, l.quantity, coalesce(k.name, '未分类') AS category, l.tax_rate_bp
     FROM sale_lines l LEFT JOIN categories k ON k.id = l.category_id WHERE sale_id = ?`,
  );
  const payments = db.prepare<[number], [string, number]>(
    'SELECT method, amount_cents FROM sale_payments WHERE sale_id = ?',
  );
  // Tells two cases apart: a sale without dollars counts as 0 pesos, while a dollar payment whose
  // value in pesos was never settled stays null and makes the whole sum unsure.
  return db
    .prepare<[], Omit<Sale, 'payments' | 'lines'>>(
      `SELECT s.*, c.number AS operator, iif(pay.sale_id IS NULL, 0, pay.pesos_cents) AS dollars_in_pesos
       FROM sales s JOIN cashiers c ON c.id = s.cashier_id
       LEFT JOIN sale_payments pay ON pay.sale_id = s.id AND pay.method = 'dollars'`,
    )
    .all()
    .map((sale) => ({
      ...sale,
      payments: Object.fromEntries(payments.raw().all(sale.id)),
      lines: lines.all(sale.id),
    }));
}

/**
 * Seeded, so every run asks the same queries. One more draw anywhere changes all the queries after
 * it.
 */
const random = new Random(7);
/**
 * Rounds to whole cents at the end, so that the results can be compared with `toBe`.
 */
const sum = <Item>(items: readonly Item[], of: (item: Item) => number): number =>
  Math.round(items.reduce((total, item) => total + of(item), 0) * 100) / 100;

/** A morning or two years, by the minute or by the day, of everybody or of some. */
function randomQuery(sales: readonly Sale[]) {
  // The range may well run past today or hold a single day; both have to add up like any other.
  const first = addDays(today, -random.whole(0, 729));
  const last = random.chance(0.2) ? first : addDays(first, random.whole(0, 729));
  // Minutes of the day as a clock shows them: 547 is 9 * 60 + 7 and gives `09:07`.
  const minute = (from: number, to: number) => {
    const at = random.whole(from, to);
    return `${String(Math.floor(at / 60)).padStart(2, '0')}:${String(at % 60).padStart(2, '0')}`;
  };
  // May choose no code at all. The empty list is still sent as a filter, and `isChosen` agrees
  // with it by letting no sale through.
  const some = (codes: readonly string[]) => codes.filter(() => random.chance(0.5));
  // One code goes bare and several go as a JSON list, so both ways of writing a filter are tried.
  const listed = (codes: readonly string[]) => (codes.length === 1 ? codes[0] : JSON.stringify(codes));
  const registers = random.chance(0.5) ? some(['1', '2', '3', '98']) : undefined;
  const operators = random.chance(0.3) ? some(['1', '2', '3', '4']) : undefined;
  const methods = random.chance(0.4) ? some(Object.keys(amountNames)) : undefined;
  // The start is drawn from minutes up to 700 and the end from 701 on, so the start comes first
  // even when both fall on one day.
  const times = random.chance(0.6)
    ? { start_at: `${first}T${minute(0, 700)}`, end_at: `${last}T${minute(701, 1439)}` }
    : undefined;
  const number = random.chance(0.25) ? random.of([String(random.whole(0, 999)), '1', '0001-', '02-0', '0']) : undefined;
  // Taken from a sale that exists, as a random amount would hardly ever match one.
  const amount = random.chance(0.1) ? random.of(sales).amount_cents : undefined;
  const query = {
    ...{ start_date: first, end_date: last, ...times },
    ...(number && { receipt_query: number }),
    ...(amount !== undefined && { amount_query: amount / 100 }),
    ...(registers && { register: listed(registers) }),
    ...(operators && { operator: listed(operators) }),
    ...(methods && { payment_method: listed(methods) }),
  };
  // A bare day sorts before all its times, and `~` after any digit, so an end of `2026-03-10
  // 11:41~` still includes 11:41:59.
  const from = times?.start_at.replace('T', ' ') ?? first;
  const to = `${times?.end_at.replace('T', ' ') ?? last}~`;
  const isChosen = (sale: Sale): boolean =>
    sale.sold_at >= from &&
    sale.sold_at <= to &&
    (!registers || registers.includes(sale.register)) &&
    (!operators || operators.includes(sale.operator)) &&
    (!methods || methods.some((method) => method in sale.payments)) &&
    (!number || sale.receipt_no.includes(number)) &&
    (amount === undefined || sale.amount_cents === amount);
  // `hasLines` is false when the query looks for a receipt number or an amount, which the reports
  // of lines and categories don't filter by. `isOfAll` marks queries without people or ways of
  // paying, the ones that the category report is checked with.
  return { query, isChosen, hasLines: !number && amount === undefined, isOfAll: !registers && !operators && !methods };
}

const amounts = ({ summary }: SalesDocuments) =>
  Object.fromEntries(Object.entries(amountNames).map(([method, name]) => [method, summary[name]]));

test('every report comes to what a plain count of the receipts gives', () => {
  const sales = readSales();
  for (let round = 0; round < 130; round++) {
    const { query, isChosen, hasLines, isOfAll } = randomQuery(sales);
    const chosen = sales.filter(isChosen);
    const total = sum(chosen, (sale) => sale.amount_cents / 100);
    const documents = salesDocuments(db, fieldsOf(query), []);
    // With no sale chosen this is true, so an empty range has to report a sure 0 and not null.
    const isSure = chosen.every((sale) => sale.dollars_in_pesos !== null);
    // The query goes into the message, so a failing round can be repeated by itself.
    expect(documents.summary, JSON.stringify(query)).toMatchObject({
      sale_amount: total,
      receipt_count: chosen.length,
      item_count: expect.closeTo(
        chosen.flatMap((sale) => sale.lines).reduce((quantity, line) => quantity + line.quantity, 0),
        3,
      ),
      usd_rate_verified: isSure,
      usd_equivalent_amount: isSure ? sum(chosen, (sale) => (sale.dollars_in_pesos ?? 0) / 100) : null,
    });
    expect(amounts(documents), JSON.stringify(query)).toEqual(
      Object.fromEntries(
        Object.keys(amountNames).map((method) => [method, sum(chosen, (sale) => (sale.payments[method] ?? 0) / 100)]),
      ),
    );
    const trend = salesTrend(db, fieldsOf(query), now);
    expect(trend.sale_amount, JSON.stringify(query)).toBe(total);
    // The points have to hold every receipt exactly once; one that fell between two points or into
    // both would show here. A point may have no count, which adds nothing.
    expect(sum(trend.points, (point) => point.receipt_count ?? 0)).toBe(chosen.length);
    // Lines and categories aren't looked for by receipts.
    if (!hasLines) continue;

    const word = random.of(['leche', 'de', 'PAN', 'queso', 'a']);
    // The search word is sent as written, but the names are compared in capitals, as they stand on
    // the lines.
    const lines = chosen.flatMap((sale) => sale.lines).filter(({ name }) => name.includes(word.toUpperCase()));
    const details = salesDetails(db, fieldsOf({ ...query, product_name: word }));
    expect(details.totals, JSON.stringify({ query, word })).toMatchObject({
      line_count: lines.length,
      amount: sum(lines, (line) => line.amount_cents / 100),
    });
    // Quantities have fractions and are added in a different order here, so only a tiny difference
    // is allowed.
    expect(details.totals.quantity).toBeCloseTo(
      lines.reduce((quantity, line) => quantity + line.quantity, 0),
      2,
    );
    if (isOfAll) expectCategories(chosen, query);
  }
});

function expectCategories(chosen: readonly Sale[], query: { start_date: string; end_date: string }): void {
  const lines = chosen.flatMap((sale) => sale.lines);
  const amountOf = (category: string): number =>
    sum(
      lines.filter((line) => line.category === category),
      (line) => line.amount_cents / 100,
    );
  const { items, summary } = salesByCategory(db, fieldsOf(query));
  for (const { category_name, amount } of items) expect(amount, category_name).toBe(amountOf(category_name));
  // The loop above sees only categories that the report lists. This sum notices one that was left
  // out.
  expect(summary.amount, JSON.stringify(query)).toBe(sum(lines, (line) => line.amount_cents / 100));
}

// The 40 late sales were booked one at a time, onto days that already had their sums. Counting
// everything again from the sales must give the very same rows, or booking and recounting have
// drifted apart.
test('sales that were entered one by one, late ones too, add up as if they were counted together', () => {
  const tables = ['sales_by_day', 'payments_by_day', 'categories_by_day', 'goods_by_month_and_cashier'] as const;
  const read = () => tables.map((table) => db.prepare(`SELECT * FROM ${table}`).all());
  const before = read();
  countSalesAnew(db);
  expect(read()).toEqual(before);
});

test('what was sold before the update that brought the sums is counted when the store is opened', () => {
  const query = { start_date: addDays(today, -300), end_date: today };
  const read = () => [
    salesDocuments(db, fieldsOf(query), []).summary,
    salesDetails(db, fieldsOf({ ...query, product_name: 'leche' })).totals,
  ];
  const before = read();
  // Puts the store into the state from before the sums: a table that marks sales as uncounted, two
  // emptied tables of sums, and sales and lines without the columns derived from them.
  // `prepareStore` then has to fill in all of it.
  db.exec(`CREATE TABLE uncounted_sales (since TEXT); DELETE FROM sales_by_day; DELETE FROM payments_by_day;
    UPDATE sales SET methods = 0; UPDATE sale_lines SET goods_id = NULL, tax_rate_bp = NULL`);
  prepareStore(db, 150, now);
  expect(read()).toEqual(before);
});

test('a sale keeps the tax of its day, whatever its category says since', () => {
  const day = addDays(today, -3);
  const product = db
    .prepare<[], { barcode: string; category_id: number; subcategory_id: number }>('SELECT * FROM products LIMIT 1')
    .get();
  if (!product) throw new Error('The shop has no products.');
  // The cents sold on that day under one rate, given in hundredths of a percent: 1050 is 10.5 %.
  const taxed = (rate: number): number =>
    sum(
      taxedSales(db, day, day).filter(({ tax_rate_bp }) => tax_rate_bp === rate),
      ({ amount_cents }) => amount_cents,
    );
  const setRate = (rate: number) =>
    db.prepare('UPDATE categories SET tax_rate_bp = ? WHERE id = ?').run(rate, product.subcategory_id);
  setRate(1050);
  // Cleared after the rate is set, so nothing recorded about earlier rates can decide what the
  // sales below are taxed with.
  db.exec('DELETE FROM tax_rate_history');
  // The day has demonstration sales of its own, perhaps at this rate, so only the increase is
  // compared.
  const before = taxed(1050);
  book(day, 600, 1000, product.barcode);
  setRate(2700);
  // This one was sold under the former rate too, and arrives now.
  book(day, 610, 1000, product.barcode);
  // Each sale is 2 * 1000 cents, so the two make 4000 under the old rate and none under the new
  // one, although the second was booked after the change. The same must hold after a recount,
  // which would go wrong if it took the category's rate of today.
  expect([taxed(1050) - before, taxed(2700)]).toEqual([4000, 0]);
  countSalesAnew(db);
  expect([taxed(1050) - before, taxed(2700)]).toEqual([4000, 0]);
});

test('goods that left the catalogue are found by their name on the receipt, as are those that were typed', () => {
  const range = { start_date: addDays(today, -729), end_date: today };
  const name = 'GALLETITAS DE OTRA ÉPOCA';
  const find = (product_name: string) => salesDetails(db, fieldsOf({ ...range, product_name })).totals.line_count;
  db.prepare(`INSERT INTO products (barcode, name, updated_at) VALUES ('779000', ?, '2026-01-01T00:00:00Z')`).run(name);
  bookSale(db, {
    ...{ register: '1', cashierId, soldAt: now, payments: [] },
    lines: [{ barcode: '779000', name, quantity: 1, priceCents: 100, amountCents: 100, scaleBarcode: '' }],
  });
  // Found without its accent and in small letters, though the receipt says `ÉPOCA`.
  expect(find('otra epoca')).toBe(1);
  db.prepare(`DELETE FROM products WHERE barcode = '779000'`).run();
  // The product is deleted by now, so only what was kept from its sale can answer. The count must
  // not change.
  expect(find('otra epoca')).toBe(1);
  expect(find('verduleria')).toBeGreaterThan(0);
});

// Three pages of 40 must equal one page of 120. Sorting by operator is the hard case: many sales
// share a value, and without a fixed order among equals a row could be repeated or lost between
// pages.
test('each page of a list goes on where the last one ended, whatever it is sorted by', () => {
  const range = { start_date: addDays(today, -100), end_date: today };
  for (const sort of [{}, { sort_key: 'sale_amount', sort_direction: 'desc' }, { sort_key: 'operator' }]) {
    const pages = [1, 2, 3].map((page) => salesDocuments(db, fieldsOf({ ...range, ...sort, page, page_size: 40 }), []));
    const together = salesDocuments(db, fieldsOf({ ...range, ...sort, page_size: 120 }), []);
    expect(pages.flatMap(({ items }) => items)).toEqual(together.items);
  }
  // No direction is given here, and the list is expected to ascend.
  const amounts = salesDocuments(db, fieldsOf({ ...range, sort_key: 'sale_amount' }), []).items;
  expect(amounts.map(({ sale_amount }) => sale_amount)).toEqual(
    amounts.map(({ sale_amount }) => sale_amount).sort((one, other) => one - other),
  );
});

/** All rows of a list, newest first. */
function readAll<Item>(read: (page: object) => { items: Item[]; total: number }): Item[] {
  const items: Item[] = [];
  // `total` starts at 1 only to let the first page be read; after that the reply sets it. For 1200
  // rows the pages start at 0, 500 and 1000, and the loop ends at 1500.
  for (let page = 1, total = 1; (page - 1) * 500 < total; page++) {
    const read500 = read({ page, page_size: 500 });
    total = read500.total;
    items.push(...read500.items);
  }
  return items;
}

function expectPages<Item>(
  values: Readonly<Record<string, (item: Item) => string | number>>,
  read: (page: object) => { items: Item[]; total: number },
): void {
  const all = readAll(read);
  for (const [sort_key, readValue] of Object.entries(values)) {
    for (const sort_direction of ['asc', 'desc']) {
      const sign = sort_direction === 'asc' ? 1 : -1;
      // `toSorted` is stable and `all` is newest first, so rows with equal values stay newest
      // first in both directions. The sign turns only unequal rows around; reversing the whole
      // list would turn the ties around as well.
      const sorted = all.toSorted((one, other) => {
        const [first, second] = [readValue(one), readValue(other)];
        return first === second ? 0 : first < second ? -sign : sign;
      });
      // The second page of 20, rows 20 to 39, because a first page alone wouldn't show a wrong
      // offset.
      expect(read({ sort_key, sort_direction, page: 2, page_size: 20 }).items, `${sort_key} ${sort_direction}`).toEqual(
        sorted.slice(20, 40),
      );
    }
  }
}

test('the pages of a list in any order have what sorting all of its rows puts there', () => {
  const last = addDays(today, -9);
  const range = { start_date: addDays(today, -500), end_date: last };
  // Begins in the afternoon and ends before noon, so the first and last day are cut and only the
  // days between are whole.
  const minutes = { ...range, start_at: `${range.start_date}T15:00`, end_at: `${last}T11:00` };
  // Turns the ways a receipt was paid into one number, by which the list is expected to sort. A
  // way counts when its amount isn't 0.
  const waysOfPaying = (document: SalesDocument): number =>
    bitsOf(Object.entries(amountNames).flatMap(([method, name]) => (document[name] ? method : [])));
  for (const query of [
    range,
    { ...minutes, register: '1', payment_method: 'pesos' },
    { ...minutes, receipt_query: '1' },
  ])
    expectPages<SalesDocument>(
      {
        sold_at: ({ sold_at }) => sold_at,
        // Compared as numbers: as text, `10` would come before `2`.
        register: ({ register }) => Number(register),
        receipt_no: ({ receipt_no }) => receipt_no,
        // In small letters, as the order must not depend on capitals.
        operator: ({ operator_name }) => operator_name.toLowerCase(),
        sale_amount: ({ sale_amount }) => sale_amount,
        discount_amount: ({ discount_amount }) => discount_amount,
        item_count: ({ item_count }) => item_count ?? 0,
        payments: waysOfPaying,
      },
      (page) => salesDocuments(db, fieldsOf({ ...query, ...page }), []),
    );
  const everything = { start_date: addDays(today, -729), end_date: today };
  for (const query of [
    { ...minutes, product_name: 'de' },
    { ...range, operator: '2', product_name: 'de' },
    { ...everything, product_name: 'a' },
  ])
    expectPages<SalesDetailLine>(
      {
        sold_at: ({ sold_at }) => sold_at,
        barcode: ({ barcode }) => barcode,
        name: ({ product_name }) => product_name.toLowerCase(),
        unit_price: ({ unit_price }) => unit_price,
        quantity: ({ quantity }) => quantity,
        line_amount: ({ line_amount }) => line_amount,
      },
      (page) => salesDetails(db, fieldsOf({ ...query, ...page })),
    );
});

test('periods are compared hour by hour, day by day and month by month, each beside the same time before', () => {
  // The count is text, as it would arrive in an address, and a query may replace it.
  const compare = (query: object) => comparePeriods(db, fieldsOf({ period_count: '3', ...query }), now);
  const latestDays = { start_date: today, end_date: today, unit: 'day' };
  const days = compare(latestDays);
  expect(days.periods.map(({ start_date, label, detail_label }) => [start_date, label, detail_label])).toEqual([
    ['2026-03-10', '前2天', '星期二'],
    ['2026-03-11', '昨天', '星期三'],
    ['2026-03-12', '今天', '星期四'],
  ]);
  // No unit is sent: Monday to Sunday is recognised as a week, and the two periods before it are
  // whole weeks too.
  const weeks = compare({ start_date: '2026-03-09', end_date: '2026-03-15' });
  expect(weeks).toMatchObject({ unit: 'week', granularity: 'day' });
  expect(weeks.periods.map(({ start_date, end_date, is_current }) => [start_date, end_date, is_current])).toEqual([
    ['2026-02-23', '2026-03-01', false],
    ['2026-03-02', '2026-03-08', false],
    ['2026-03-09', '2026-03-15', true],
  ]);
  // Today is the Thursday, so Monday to Thursday have begun and the last three days lie ahead.
  expect(weeks.periods[2]?.points.map(({ is_future }) => is_future)).toEqual([
    ...Array(4).fill(false),
    true,
    true,
    true,
  ]);
  // Twelve whole months are set beside the same months of the years before, not beside the twelve
  // months that precede them by some other step.
  const years = compare({ start_date: '2026-01-01', end_date: '2026-12-31', unit: 'month' });
  expect(years).toMatchObject({ unit: 'month', granularity: 'month' });
  expect(years.periods.map(({ detail_label, points }) => [detail_label, points.length])).toEqual([
    ['2024年', 12],
    ['2025年', 12],
    ['2026年', 12],
  ]);
  // A period must come to what the list of documents says for the same days, whatever unit it was
  // compared by.
  for (const { start_date, end_date, sale_amount } of [...days.periods, ...weeks.periods, ...years.periods])
    expect(sale_amount).toBe(salesDocuments(db, fieldsOf({ start_date, end_date }), []).summary.sale_amount);
  const receipt_query = '17';
  for (const { start_date, end_date, sale_amount } of compare({ ...latestDays, receipt_query }).periods)
    expect(sale_amount).toBe(
      salesDocuments(db, fieldsOf({ start_date, end_date, receipt_query }), []).summary.sale_amount,
    );
  // The last period is the one that was asked for, here three years long, so a yearly holiday has
  // to appear once for each year. Other holidays may stand in the list as well.
  const [threeYears] = compare({ start_date: '2023-03-12', end_date: today }).periods.slice(-1);
  expect(threeYears?.holidays.map(({ date }) => date)).toEqual(
    expect.arrayContaining(['2023-05-25', '2024-05-25', '2025-05-25', '2026-01-01']),
  );
});

test('the hours of a day reach to where the last half hour ends', () => {
  const { points, half_hour_points = [] } = salesTrend(db, fieldsOf({ start_date: today, end_date: today }), now);
  // The last point only closes the scale and has no sales. With 17 points it stands at 16, and the
  // half hour that leads up to it at 15.5.
  expect(points.at(-1)).toMatchObject({ position: points.length - 1, is_boundary: true, sale_amount: 0 });
  expect(half_hour_points.at(-2)?.position).toBe(points.length - 1.5);
});
