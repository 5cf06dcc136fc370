/*
 * Answers how much of a product was sold and in which receipts. Quantities for today, thirty days
 * and a chosen span go through one sum over the receipt lines, each with its first and last day
 * included. A product is found by its gid, which may stand for several sold goods; barcodes are
 * translated to it first.
 */
import type { Database } from 'better-sqlite3';
import { type ProductSales, type RecentSales, type SalesRangeKey, salesRangeKeys } from '../../contract/editor';
import type { Day } from '../../contract/values';
import type { Fields } from '../requests/input';
import { addDays } from '../store/store-time';
import { type DayRange, readDays } from './range';

/**
 * Today is one of the sixty, so the list begins 59 days back.
 */
const recentDays = 60;
const mostRecentSales = 60;

/** Under all names that it had on receipts. */
const ofProduct = 'goods_id IN (SELECT id FROM sold_goods WHERE gid = ?)';

/** Times are texts that sort: "2026-03-05 23:59:59" stands before "2026-03-05~". */
function quantitySold(db: Database, gid: number, { first, last }: DayRange): number {
  const sum = db
    .prepare<[number, string, string], number>(
      `SELECT coalesce(sum(quantity), 0) FROM sale_lines WHERE ${ofProduct} AND sold_at BETWEEN ? AND ?`,
    )
    .pluck()
    .get(gid, first, `${last}~`);
  // Quantities may be fractions; three decimals remove the noise of adding, as in
  // 0.30000000000000004.
  return Math.round((sum ?? 0) * 1000) / 1000;
}

/**
 * Both ends count: thirty days up to 2026-03-30 begin on 2026-03-01, 29 days earlier.
 */
const lastDays = (today: Day, days: number): DayRange => ({ first: addDays(today, 1 - days), last: today });

export function productSales(db: Database, gid: number, today: Day, query: Fields): ProductSales {
  const key = query.has('range_key') ? query.oneOf('range_key', salesRangeKeys) : '30';
  // The label is split off, leaving just the two days for the sum.
  const { label, ...span } = chosenSpan(key, today, query);
  return {
    today: { quantity: quantitySold(db, gid, { first: today, last: today }) },
    last_30_days: { quantity: quantitySold(db, gid, lastDays(today, 30)) },
    selected: { label, quantity: quantitySold(db, gid, span) },
  };
}

function chosenSpan(key: SalesRangeKey, today: Day, query: Fields): DayRange & { label: string } {
  if (key === 'yesterday') return { first: addDays(today, -1), last: addDays(today, -1), label: '昨日' };
  // Any key besides 'yesterday' and 'custom' must be a number of days written as text, or Number
  // gives NaN.
  if (key !== 'custom') return { ...lastDays(today, Number(key)), label: `近${key}天` };
  const { first, last } = readDays(query);
  return { first, last, label: `${shownDay(first)} 至 ${shownDay(last)}` };
}

/**
 * "2026-03-05" becomes "05/03/2026".
 */
const shownDay = (day: Day): string => day.split('-').reverse().join('/');

export function recentSales(db: Database, gid: number, barcode: string, today: Day): RecentSales {
  // The shared condition begins with goods_id, so the "l." before it lands on that column. The
  // start is a bare day, which sorts before every time on it; newest lines come first, so the
  // limit cuts off the oldest.
  const rows = db
    .prepare<[number, string, number], RecentSales['items'][number]>(
      `SELECT replace(l.sold_at, ' ', 'T') AS sold_at, s.receipt_no, s.register, c.number AS operator,
         c.name AS operator_name, l.quantity
       FROM sale_lines l JOIN sales s ON s.id = l.sale_id JOIN cashiers c ON c.id = s.cashier_id
       WHERE l.${ofProduct} AND l.sold_at >= ? ORDER BY l.sold_at DESC LIMIT ?`,
    )
    .all(gid, addDays(today, 1 - recentDays), mostRecentSales);
  return { barcode, limit: mostRecentSales, end_date: today, items: rows };
}

/** What the products sold in thirty days; unknown codes are left out. */
export function salesOfProducts(
  db: Database,
  barcodes: readonly string[],
  today: Day,
): { [barcode: string]: { sales_30_days: number } } {
  const find = db.prepare<[string], number>('SELECT gid FROM products WHERE barcode = ?').pluck();
  const span = lastDays(today, 30);
  return Object.fromEntries(
    barcodes.flatMap((barcode) => {
      const gid = find.get(barcode);
      // A known product without sales is listed with 0, which sets it apart from an unknown code.
      return gid === undefined ? [] : [[barcode, { sales_30_days: quantitySold(db, gid, span) }]];
    }),
  );
}
