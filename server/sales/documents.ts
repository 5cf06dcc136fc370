/*
 * Puts together one page of receipts and the figures for the whole choice. A single choice, built
 * from the query, feeds two separate readings: the ids of the page, found in sorted order, and the
 * summary, which ignores paging. Each id is then loaded with its payments, and the same conversion
 * from payments to amounts serves a receipt and the summary. When a sort column is asked for, the
 * sums by day first narrow down the days in which the page can lie.
 */
import type { Database } from 'better-sqlite3';
import {
  amountNames,
  documentSortKeys,
  type SalesAmounts,
  type SalesDocument,
  type SalesDocuments,
  type SalesSummary,
} from '../../contract/sales';
import type { Cents } from '../../contract/values';
import type { Fields } from '../requests/input';
import { ChosenSales, type Sql } from './chosen-sales';
import { groupsOfFirst, ofGroup, orderedBy, type SortColumn } from './first-rows';
import { type ListOrder, type ListPage, readOrder, readPage } from './pages';
import { type CheckoutDevice, salesPeople } from './people';

/**
 * The row name is a column of sales, the other two are columns of sales_by_day: 'amount' gives
 * least_amount and most_amount.
 */
const ends = (row: string, name: string): SortColumn => ({ row, least: `least_${name}`, most: `most_${name}` });
/**
 * An ofGroup expression is run against sales and sales_by_day alike, so the columns it names must
 * exist in both. The cast puts register 9 before 10, which as text would stand the other way
 * round.
 */
const columns = {
  sold_at: { row: 'sold_at', least: 'day', most: 'day' },
  register: ofGroup('CAST(register AS INTEGER)'),
  receipt_no: ends('receipt_no', 'receipt'),
  operator: ofGroup('(SELECT name FROM cashiers WHERE id = cashier_id) COLLATE NOCASE'),
  sale_amount: ends('amount_cents', 'amount'),
  discount_amount: ends('discount_cents', 'discount'),
  item_count: ends('item_count', 'items'),
  // Those that were paid in the same ways stand together.
  payments: ofGroup('methods'),
} as const;
/**
 * The id settles receipts of the same moment; without it, LIMIT and OFFSET could repeat or skip
 * one between pages.
 */
const newestFirst = 'sold_at DESC, id DESC';

/** The receipts of a page, with the figures and the people of all that were chosen. */
export function salesDocuments(db: Database, query: Fields, devices: readonly CheckoutDevice[]): SalesDocuments {
  const listPage = readPage(query, 20);
  const { page, page_size, offset } = listPage;
  const chosen = new ChosenSales(db, query);
  const ids = receiptsOfPage(db, chosen, readOrder(query, documentSortKeys, columns), listPage);
  // Its count also decides has_more: with 47 receipts, page 3 of 20 has offset 40 and 7 ids, and
  // 47 < 47 ends the list.
  const summary = summaryOf(db, chosen);
  const sent = (name: string): string => query.optionalText(name, { max: 2000 }) ?? '';
  return {
    items: ids.flatMap((id) => documentOf(db, id) ?? []),
    total: summary.receipt_count,
    page,
    page_size,
    has_more: offset + ids.length < summary.receipt_count,
    summary,
    multi_select: 1,
    applied_filters: {
      register: sent('register'),
      operator: sent('operator'),
      payment_method: sent('payment_method'),
    },
    payment_method: sent('payment_method'),
    ...sentMinutes(query),
    ...salesPeople(db, devices),
  };
}

function receiptsOfPage(
  db: Database,
  chosen: ChosenSales,
  order: ListOrder<SortColumn> | undefined,
  { offset, page_size }: ListPage,
): number[] {
  // Page 3 of 20 needs the days of the first 60 rows, not just of its own 20, because OFFSET still
  // counts the rows before it.
  const days = order && daysOfFirst(db, chosen, order, offset + page_size);
  const { sql, values } = chosen.receipts;
  // CROSS JOIN makes SQLite walk the days first and look up the sales of each. The tilde sorts
  // after the space before the time, so a whole day falls between near and near~. Values are bound
  // in the order of their question marks: days, conditions, size, offset.
  return db
    .prepare<unknown[], number>(
      `SELECT id FROM ${days ? `${days.sql} CROSS JOIN sales ON sold_at BETWEEN near AND near || '~'` : 'sales'} ${sql}
       ORDER BY ${orderedBy(order, newestFirst)} LIMIT ? OFFSET ?`,
    )
    .pluck()
    .all(...(days?.values ?? []), ...values, page_size, offset);
}

/** A table of the days, `near`, on which the first receipts of a list were sold; undefined when all must be looked at. */
function daysOfFirst(db: Database, chosen: ChosenSales, order: ListOrder<SortColumn>, count: number): Sql | undefined {
  const whole = chosen.wholeSums;
  if (!whole) return undefined;
  const groups = { table: 'sales_by_day', time: 'day', whole } as const;
  const first = groupsOfFirst(db, groups, order, count);
  if (!first) return undefined;
  // Groups only partly in the list must be included, as their rows may come first too. Days too
  // many do no harm: the receipt conditions are applied again afterwards.
  const { sql, values } = chosen.daysBetween(chosen.range).where(first.sql, ...first.values);
  // A day can have several groups; without DISTINCT the join would return its receipts once for
  // each.
  return { sql: `(SELECT DISTINCT day AS near FROM sales_by_day ${sql})`, values };
}

/** The page compares them with what it asked for. */
export const sentMinutes = (query: Fields): { start_at?: string; end_at?: string } => ({
  ...(query.has('start_at') ? { start_at: query.text('start_at') } : {}),
  ...(query.has('end_at') ? { end_at: query.text('end_at') } : {}),
});

interface Payment {
  method: string;
  amount_cents: Cents;
  pesos_cents: Cents;
  /**
   * 1 or 0 for a single payment, a sum in the summary; amountsOf only asks whether it is zero.
   */
  without_rate: number;
}

/**
 * Undefined when the sale or its cashier is not found, and the page then leaves the id out.
 */
function documentOf(db: Database, id: number): SalesDocument | undefined {
  // Dividing by 100.0 keeps the cents; SQLite would cut 1999 / 100 down to 19.
  const sale = db
    .prepare<[number], Omit<SalesDocument, keyof SalesAmounts>>(
      `SELECT CAST(s.id AS TEXT) AS id, s.receipt_no, s.register, c.number AS operator, c.name AS operator_name,
         c.name AS operator_short_name, s.sold_at, s.item_count, s.amount_cents / 100.0 AS sale_amount,
         s.discount_cents / 100.0 AS discount_amount
       FROM sales s JOIN cashiers c ON c.id = s.cashier_id WHERE s.id = ?`,
    )
    .get(id);
  // The null test reads the stored column, not the coalesced alias, so a missing peso value still
  // shows after it has become 0.
  const payments = db.prepare<[number], Payment>(
    `SELECT method, amount_cents, coalesce(pesos_cents, 0) AS pesos_cents,
       method = 'dollars' AND pesos_cents IS NULL AS without_rate
     FROM sale_payments WHERE sale_id = ?`,
  );
  return sale && { ...sale, ...amountsOf(payments.all(id)) };
}

function summaryOf(db: Database, chosen: ChosenSales): SalesSummary {
  const { counted } = chosen;
  // A sum over no rows is null, hence the zeros. Rounding to three decimals removes the noise of
  // adding fractions.
  const totals = db
    .prepare<unknown[], { receipts: number; amount: Cents; items: number }>(
      `SELECT coalesce(sum(receipts), 0) AS receipts, coalesce(sum(amount_cents), 0) AS amount,
         coalesce(round(sum(items), 3), 0) AS items FROM ${counted.sql}`,
    )
    .get(...counted.values) ?? { receipts: 0, amount: 0, items: 0 };
  // The average is rounded in cents: 10000 over 3 receipts gives 3333, shown as 33.33. No receipts
  // give 0 instead of a division by zero.
  return {
    ...amountsOf(paymentsOf(db, chosen)),
    sale_amount: totals.amount / 100,
    receipt_count: totals.receipts,
    item_count: totals.items,
    average_amount: totals.receipts ? Math.round(totals.amount / totals.receipts) / 100 : 0,
  };
}

const paymentsOf = (db: Database, { payments: { sql, values } }: ChosenSales): Payment[] =>
  db
    .prepare<unknown[], Payment>(
      `SELECT method, sum(amount_cents) AS amount_cents, sum(pesos_cents) AS pesos_cents, sum(without_rate) AS without_rate
       FROM ${sql} GROUP BY method`,
    )
    .all(...values);

function amountsOf(payments: readonly Payment[]): SalesAmounts {
  const amountOf = (method: string): number => payments.find((payment) => payment.method === method)?.amount_cents ?? 0;
  const amounts = Object.entries(amountNames).map(([method, name]) => [name, amountOf(method) / 100]);
  const dollars = payments.find(({ method }) => method === 'dollars');
  // No dollars at all count as sure, with an equivalent of 0. One dollar payment without a peso
  // value makes the whole equivalent null, since a partial sum would look complete.
  const isSure = !dollars?.without_rate;
  return {
    ...(Object.fromEntries(amounts) as Omit<SalesAmounts, 'usd_equivalent_amount' | 'usd_rate_verified'>),
    usd_equivalent_amount: isSure ? (dollars?.pesos_cents ?? 0) / 100 : null,
    usd_rate_verified: isSure,
  };
}
