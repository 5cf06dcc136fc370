import type { Database } from 'better-sqlite3';
import type { Cents } from '../../../contract/values';
import { promotionTypeOf } from '../promotions';
import { settleLabels } from '../scale-labels/settling';
import { storeTime } from '../store-time';
import { addToSums, usualTaxRate } from './sums';
import { bitsOf } from './ways-of-paying';

/** A sale as the reports and the stock know it. */
export interface BookedSale {
  /** Of the till; each counts its own receipts. */
  register: string;
  cashierId: number;
  soldAt: number;
  /** Now; a till may have kept the sale for days. */
  bookedAt?: number;
  lines: readonly SoldLine[];
  payments: readonly BookedPayment[];
}

export interface BookedPayment {
  method: string;
  /** Of dollars US cents, else what came in without the change. */
  amountCents: Cents;
  /** What dollars were worth. */
  pesosCents: Cents | null;
}

interface SoldLine {
  /** Empty for what was typed as a price. */
  barcode: string;
  name: string;
  quantity: number;
  /** Of one piece, as the till knew it. */
  priceCents: Cents;
  amountCents: Cents;
  /** The scale's label that priced it, which tells what it costs and not what it weighs; empty for all else. */
  scaleBarcode: string;
  /** The offer that it was priced by. */
  promotion?: { id: string; description: string } | undefined;
}

interface SoldProduct {
  gid: number;
  category_id: number | null;
  /** What the shop asked at the time. */
  retail_price: number;
  cost_price: number | null;
  tax_rate_bp: number;
}

interface BookedLine extends SoldLine {
  product: SoldProduct | undefined;
  /** Of one piece without offers. */
  originalCents: Cents;
}

/** Enters a sale and takes its products out of the stock; answers the number of its receipt. Within a transaction. */
export function bookSale(db: Database, sale: BookedSale): string {
  const { register, cashierId, soldAt, bookedAt = soldAt, lines, payments } = sale;
  const receiptNo = nextReceipt(db, register);
  const time = storeTime(soldAt);
  const booked = lines.map((line) => bookedLine(db, line, soldAt));
  const sum = (amountOf: (line: BookedLine) => number): number =>
    booked.reduce((total, line) => total + amountOf(line), 0);
  const { lastInsertRowid: saleId } = db
    .prepare(
      `INSERT INTO sales (receipt_no, register, cashier_id, sold_at, item_count, amount_cents, discount_cents, methods)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      receiptNo,
      register,
      cashierId,
      time,
      Math.round(sum((line) => line.quantity) * 1000) / 1000,
      sum((line) => line.amountCents),
      sum(discountOf),
      bitsOf(payments.map(({ method }) => method)),
    );
  const addPayment = db.prepare(
    'INSERT INTO sale_payments (sale_id, method, amount_cents, pesos_cents) VALUES (?, ?, ?, ?)',
  );
  for (const { method, amountCents, pesosCents } of payments)
    addPayment.run(saleId, method, amountCents, method === 'dollars' ? pesosCents : null);
  for (const line of booked) addLine(db, { saleId, time, register, cashierId }, line);
  addToSums(db, saleId);
  settleLabels(db, { saleId: Number(saleId), receiptNo, soldAt, bookedAt, lines });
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
  if (line.scaleBarcode === '') return { ...line, product, originalCents: Math.round(product.retail_price * 100) };
  const quantity = weighed(line, product);
  return { ...line, product, quantity, originalCents: Math.round(line.amountCents / quantity) };
}

/** The histories keep each price and rate with the moment at which it ended. */
const soldProduct = (db: Database, barcode: string, soldAt: number): SoldProduct | undefined =>
  db
    .prepare<{ barcode: string; at: string }, SoldProduct>(
      `SELECT gid, category_id, cost_price, coalesce((SELECT h.retail_price FROM price_history h
         WHERE h.gid = p.gid AND h.changed_at > @at ORDER BY h.changed_at LIMIT 1), retail_price) AS retail_price,
         coalesce(${taxRateThen('p.subcategory_id')}, ${taxRateThen('p.category_id')}, ${usualTaxRate}) AS tax_rate_bp
       FROM products p WHERE barcode = @barcode`,
    )
    .get({ barcode, at: new Date(soldAt).toISOString() });

const taxRateThen = (category: string): string => `coalesce(
  (SELECT h.tax_rate_bp FROM tax_rate_history h
   WHERE h.category_id = ${category} AND h.changed_at > @at ORDER BY h.changed_at LIMIT 1),
  (SELECT c.tax_rate_bp FROM categories c WHERE c.id = ${category}))`;

const discountOf = ({ originalCents, quantity, amountCents, scaleBarcode }: BookedLine): Cents =>
  scaleBarcode ? 0 : Math.max(0, Math.round(originalCents * quantity) - amountCents);

interface Receipt {
  saleId: number | bigint;
  time: string;
  register: string;
  cashierId: number;
}

function addLine(db: Database, { saleId, time, register, cashierId }: Receipt, line: BookedLine): void {
  const { product, quantity, amountCents, promotion } = line;
  db.prepare(
    `INSERT INTO sale_lines (sale_id, gid, sold_at, barcode, name, quantity, unit_price_cents, original_price_cents,
       amount_cents, cost_cents, category_id, entry_source, goods_id, register, cashier_id, tax_rate_bp,
       promotion, promotion_group)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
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
    goodsId(db, line),
    register,
    cashierId,
    product?.tax_rate_bp ?? usualTaxRate,
    promotion ? JSON.stringify({ type: promotionTypeOf(db, promotion.id), description: promotion.description }) : null,
    promotion?.id ?? null,
  );
  if (product) db.prepare('UPDATE products SET stock = round(stock - ?, 4) WHERE gid = ?').run(quantity, product.gid);
}

function goodsId(db: Database, { product, barcode, name }: BookedLine): number | undefined {
  const goods: [gid: number, barcode: string, name: string] = [product?.gid ?? 0, barcode, name];
  db.prepare('INSERT OR IGNORE INTO sold_goods (gid, barcode, name) VALUES (?, ?, ?)').run(...goods);
  return db
    .prepare<typeof goods, number>('SELECT id FROM sold_goods WHERE gid = ? AND barcode = ? AND name = ?')
    .pluck()
    .get(...goods);
}

/** So much of it costs what the label says. */
const weighed = ({ amountCents, quantity }: SoldLine, { retail_price }: SoldProduct): number =>
  retail_price > 0 ? Math.max(0.001, Math.round((amountCents / retail_price) * 10) / 1000) : quantity;
