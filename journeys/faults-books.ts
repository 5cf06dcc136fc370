/*
 * Compares the shop's SQLite database with the sales the tills report, and describes every
 * difference found as a line of text. The constructor notes the stock and the highest sale id, so
 * it has to run before the first sale that is to be checked. A sale is recognised by the price of
 * its article without a barcode, so no two sales may share that price.
 */
import { join } from 'node:path';
import BetterSqlite3, { type Database } from 'better-sqlite3';
import type { ServerReceiptItem } from '../contract/checkout';
import type { Cents } from '../contract/values';
import { demoResource } from '../server/demo';
import type { TillSale } from './faults-till';

interface StoredReceipt {
  total_cents: Cents;
  posting_status: string;
  pos_receipt_number: string;
  /** In whose count its cash is. */
  shift_id: string | null;
  /**
   * A JSON array of receipt items, parsed in faultOfSale.
   */
  items: string;
}

interface BookedSale {
  receipt_no: string;
  amount_cents: Cents;
  /** Of the article without a barcode. */
  price: Cents;
}

/** The shop's books, compared with what was sold. */
export class Books {
  readonly #stockBefore: Map<string, number>;
  readonly #lastBefore: number;

  constructor(private readonly dataDir: string) {
    this.#stockBefore = this.#read(stocks);
    // On an empty table max(id) is null, which becomes 0, so that all later sales count as new.
    this.#lastBefore = this.#read((db) => db.prepare<[], number>('SELECT max(id) FROM sales').pluck().get() ?? 0);
  }

  /** How many of these are in the books. */
  count(sales: readonly TillSale[]): number {
    const booked = new Set(this.#read((db) => this.#booked(db)).map(({ price }) => price));
    return sales.filter(({ price }) => booked.has(price)).length;
  }

  /**
   * An empty list means that books and sales agree.
   */
  faults(sales: readonly TillSale[]): string[] {
    return this.#read((db) => {
      // The receipts are not limited to those after the start, unlike the booked sales, so the
      // table has to be empty when the first sale is made. The left join keeps a receipt whose
      // shift doesn't exist; its shift_id is then null, and faultOfSale reports it.
      const receipts = db
        .prepare<[], StoredReceipt>(
          `SELECT total_cents, posting_status, pos_receipt_number, items, s.id AS shift_id
           FROM till_receipts r LEFT JOIN till_shifts s ON s.id = r.shift_id`,
        )
        .all();
      const booked = this.#booked(db);
      const numbers = new Set(booked.map(({ receipt_no }) => receipt_no));
      return [
        ...(db.pragma('integrity_check', { simple: true }) === 'ok' ? [] : ['the database is damaged']),
        ...(receipts.length === sales.length ? [] : [`${receipts.length} receipts of ${sales.length} sales`]),
        ...(numbers.size === booked.length ? [] : ['two sales with one number']),
        ...sales.flatMap((sale) => faultOfSale(sale, receipts, booked)),
        ...this.#faultsOfStock(db, sales),
      ];
    });
  }

  #booked(db: Database): BookedSale[] {
    return db
      .prepare<[number], BookedSale>(
        `SELECT s.receipt_no, s.amount_cents, l.unit_price_cents AS price FROM sales s
         JOIN sale_lines l ON l.sale_id = s.id AND l.barcode = '' WHERE s.id > ?`,
      )
      .all(this.#lastBefore);
  }

  #faultsOfStock(db: Database, sales: readonly TillSale[]): string[] {
    const now = stocks(db);
    // A sale without a barcode yields an empty array, which flatMap drops. The set has each
    // barcode checked once.
    return [...new Set(sales.flatMap(({ barcode }) => barcode || []))].flatMap((barcode) => {
      const sold = sales.filter((sale) => sale.barcode === barcode).length;
      // Each sale counts as one piece: 10 before and 7 now makes 3 gone, which fits three sales.
      // The small tolerance below is for stocks that are not whole numbers.
      const gone = (this.#stockBefore.get(barcode) ?? 0) - (now.get(barcode) ?? 0);
      return Math.abs(gone - sold) < 0.001 ? [] : [`${sold} of ${barcode} sold, but ${gone} gone from the stock`];
    });
  }

  /**
   * The callback has to fetch all its rows before it returns, because the connection is closed
   * right after it, also when it throws.
   */
  #read<Result>(read: (db: Database) => Result): Result {
    const db = new BetterSqlite3(join(this.dataDir, 'stores', `${demoResource}.db`), { readonly: true });
    try {
      return read(db);
    } finally {
      db.close();
    }
  }
}

const stocks = (db: Database): Map<string, number> =>
  new Map(
    db
      .prepare<[], { barcode: string; stock: number }>('SELECT barcode, stock FROM products')
      .all()
      .map(({ barcode, stock }) => [barcode, stock]),
  );

function faultOfSale(sale: TillSale, receipts: readonly StoredReceipt[], booked: readonly BookedSale[]): string[] {
  const sent = receipts.filter(({ items }) =>
    (JSON.parse(items) as ServerReceiptItem[]).some((item) => !item.barcode && item.unit_price_cents === sale.price),
  );
  const entered = booked.filter(({ price }) => price === sale.price);
  // No match means that the sale was lost, two that it was entered twice. Both totals must be
  // right as well, and the cash must belong to a shift.
  const isWhole =
    sent.length === 1 &&
    entered.length === 1 &&
    sent[0]?.total_cents === sale.total &&
    entered[0]?.amount_cents === sale.total &&
    sent[0].shift_id !== null;
  return isWhole ? [] : [`${JSON.stringify(sale)} is ${JSON.stringify(sent)}, in the books ${JSON.stringify(entered)}`];
}
