import type { Database } from 'better-sqlite3';
import type { Cents } from '../../contract/values';
import { storeTime } from './store-time';

/** A sale as the reports and the stock know it. */
export interface BookedSale {
  /** Of the till; each counts its own receipts. */
  register: string;
  cashierId: number;
  soldAt: number;
  lines: readonly SoldLine[];
  /** Of dollars US cents, else what came in without the change. */
  payments: readonly { method: string; amountCents: Cents }[];
}

export interface SoldLine {
  /** Empty for what was typed as a price. */
  barcode: string;
  name: string;
  quantity: number;
  /** Of one piece, as the till knew it. */
  priceCents: Cents;
  amountCents: Cents;
  /** Priced by a scale's label, which tells what it costs and not what it weighs. */
  isScaleLabel: boolean;
}

interface SoldProduct {
  gid: number;
  category_id: number | null;
  /** What the shop asked at the time. */
  retail_price: number;
  cost_price: number | null;
}

interface BookedLine extends SoldLine {
  product: SoldProduct | undefined;
  /** Of one piece without offers. */
  originalCents: Cents;
}

/** Enters a sale and takes its products out of the stock; answers the number of its receipt. Within a transaction. */
export function bookSale(db: Database, { register, cashierId, soldAt, lines, payments }: BookedSale): string {
  const receiptNo = nextReceipt(db, register);
  const time = storeTime(soldAt);
  const booked = lines.map((line) => bookedLine(db, line, soldAt));
  const sum = (amountOf: (line: BookedLine) => number): number =>
    booked.reduce((total, line) => total + amountOf(line), 0);
  const { lastInsertRowid: saleId } = db
    .prepare(
      `INSERT INTO sales (receipt_no, register, cashier_id, sold_at, item_count, amount_cents, discount_cents)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      receiptNo,
      register,
      cashierId,
      time,
      booked.length,
      sum((line) => line.amountCents),
      sum(discountOf),
    );
  const addPayment = db.prepare('INSERT INTO sale_payments (sale_id, method, amount_cents) VALUES (?, ?, ?)');
  for (const { method, amountCents } of payments) addPayment.run(saleId, method, amountCents);
  for (const line of booked) addLine(db, saleId, time, line);
  return receiptNo;
}

/** "0098-00000123". */
function nextReceipt(db: Database, register: string): string {
  const start = `${register.padStart(4, '0')}-`;
  const last = db
    .prepare<[string, string], string>(
      'SELECT receipt_no FROM sales WHERE receipt_no BETWEEN ? AND ? ORDER BY receipt_no DESC LIMIT 1',
    )
    .pluck()
    .get(`${start}00000000`, `${start}99999999`);
  return start + String(Number(last?.slice(start.length) ?? 0) + 1).padStart(8, '0');
}

/**
 * The original price is the shop's own, whatever the till says: who sells for less, by an offer, an old price or his own
 * hand, shows in the reports.
 */
function bookedLine(db: Database, line: SoldLine, soldAt: number): BookedLine {
  const product = soldProduct(db, line.barcode, soldAt);
  if (!product) return { ...line, product, originalCents: line.priceCents };
  if (!line.isScaleLabel) return { ...line, product, originalCents: Math.round(product.retail_price * 100) };
  const quantity = weighed(line, product);
  return { ...line, product, quantity, originalCents: Math.round(line.amountCents / quantity) };
}

/** The history keeps each price with the moment at which it ended. */
const soldProduct = (db: Database, barcode: string, soldAt: number): SoldProduct | undefined =>
  db
    .prepare<[string, string], SoldProduct>(
      `SELECT gid, category_id, cost_price, coalesce((SELECT h.retail_price FROM price_history h
         WHERE h.gid = products.gid AND h.changed_at > ? ORDER BY h.changed_at LIMIT 1), retail_price) AS retail_price
       FROM products WHERE barcode = ?`,
    )
    .get(new Date(soldAt).toISOString(), barcode);

const discountOf = ({ originalCents, quantity, amountCents, isScaleLabel }: BookedLine): Cents =>
  isScaleLabel ? 0 : Math.max(0, Math.round(originalCents * quantity) - amountCents);

function addLine(db: Database, saleId: number | bigint, time: string, line: BookedLine): void {
  const { product, quantity, amountCents } = line;
  db.prepare(
    `INSERT INTO sale_lines (sale_id, gid, sold_at, barcode, name, quantity, unit_price_cents, original_price_cents,
       amount_cents, cost_cents, category_id, entry_source)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    saleId,
    product?.gid ?? null,
    time,
    line.barcode,
    line.name,
    quantity,
    Math.round(amountCents / quantity),
    line.originalCents,
    amountCents,
    product?.cost_price == null ? null : Math.round(product.cost_price * quantity * 100),
    product?.category_id ?? null,
    line.barcode ? 'scan' : 'no_barcode',
  );
  if (product) db.prepare('UPDATE products SET stock = round(stock - ?, 4) WHERE gid = ?').run(quantity, product.gid);
}

/** So much of it costs what the label says. */
const weighed = ({ amountCents, quantity }: SoldLine, { retail_price }: SoldProduct): number =>
  retail_price > 0 ? Math.max(0.001, Math.round((amountCents / retail_price) * 10) / 1000) : quantity;
