import type { Database } from 'better-sqlite3';
import type { Fields } from '../requests/input';
import { Conditions } from '../store/conditions';
import { bitsOf } from '../store/sales/ways-of-paying';
import { readSalesRange, type SalesRange } from './range';

/** A part of a statement with its values. */
export interface Sql {
  sql: string;
  values: (string | number)[];
}

/** Sums of whole days, and the same rows made of single receipts. */
interface Counted {
  days: string;
  receipts: string;
}

const sales: Counted = {
  days: 'SELECT day, receipts, amount_cents, items FROM sales_by_day',
  receipts: 'SELECT substr(sold_at, 1, 10) AS day, 1 AS receipts, amount_cents, item_count AS items FROM sales',
};

const payments: Counted = {
  days: 'SELECT method, amount_cents, pesos_cents, without_rate FROM payments_by_day',
  receipts: `SELECT method, pay.amount_cents, coalesce(pesos_cents, 0) AS pesos_cents,
      method = 'dollars' AND pesos_cents IS NULL AS without_rate
    FROM sales JOIN sale_payments pay ON pay.sale_id = sales.id`,
};

/** The sales that a query is about. Whole days come from their sums; only what is left of others is counted anew. */
export class ChosenSales {
  readonly range: SalesRange;
  /** Registers, cashiers and ways of paying, which the sums know too. */
  private readonly people: Sql[];
  /** One receipt or some, by number or amount. */
  private readonly looked: Sql[];

  constructor(db: Database, query: Fields) {
    this.range = readSalesRange(query);
    this.people = [...readPeople(query), ...readMethods(query)];
    this.looked = readReceipt(db, query);
  }

  /** Else each receipt is counted. */
  get isFromSums(): boolean {
    return this.looked.length === 0;
  }

  /** Conditions on `sales`. */
  get receipts(): Conditions {
    return this.receiptsBetween(this.range);
  }

  /** A table of `day`, `receipts`, `amount_cents` and `items`. */
  get counted(): Sql {
    return this.rowsOf(sales);
  }

  /** A table of `method`, `amount_cents`, `pesos_cents` and `without_rate`. */
  get payments(): Sql {
    return this.rowsOf(payments);
  }

  private rowsOf({ days, receipts }: Counted): Sql {
    const { whole, parts } = this.isFromSums ? this.range : { whole: undefined, parts: [this.range] };
    const sources = [
      ...(whole ? [{ rows: days, chosen: where([between('day', whole.first, whole.last), ...this.people]) }] : []),
      ...parts.map((part) => ({ rows: receipts, chosen: this.receiptsBetween(part) })),
    ];
    return {
      sql: `(${sources.map(({ rows, chosen }) => `${rows} ${chosen.sql}`).join(' UNION ALL ')})`,
      values: sources.flatMap(({ chosen }) => chosen.values),
    };
  }

  private receiptsBetween({ from, to }: { from: string; to: string }): Conditions {
    return where([between('sold_at', from, to), ...this.people, ...this.looked]);
  }
}

const between = (column: string, first: string, last: string): Sql => ({
  sql: `${column} BETWEEN ? AND ?`,
  values: [first, last],
});

function where(conditions: readonly Sql[]): Conditions {
  const all = new Conditions();
  for (const { sql, values } of conditions) all.where(sql, ...values);
  return all;
}

const among = 'IN (SELECT value FROM json_each(?))';

/** Registers and cashiers. */
export function readPeople(query: Fields): Sql[] {
  const registers = chosenCodes(query, 'register');
  const operators = chosenCodes(query, 'operator');
  return [
    ...(registers ? [{ sql: `register ${among}`, values: [JSON.stringify(registers)] }] : []),
    ...(operators
      ? [{ sql: `cashier_id IN (SELECT id FROM cashiers WHERE number ${among})`, values: [JSON.stringify(operators)] }]
      : []),
  ];
}

/** Sales that were paid in one of these ways, perhaps among others. */
export function readMethods(query: Fields): Sql[] {
  const methods = chosenCodes(query, 'payment_method');
  return methods ? [{ sql: 'methods & ? <> 0', values: [bitsOf(methods)] }] : [];
}

/** One code, or the JSON text of a list of codes. */
function chosenCodes(query: Fields, name: string): string[] | undefined {
  const text = query.optionalText(name, { max: 2000 });
  if (text === undefined) return undefined;
  try {
    const list: unknown = JSON.parse(text);
    if (Array.isArray(list)) return list.map(String);
  } catch {
    // A code that isn't JSON is a code.
  }
  return [text];
}

/** Numbers that fewer receipts have are looked up once, and not for each figure. */
const fewReceipts = 1000;

function readReceipt(db: Database, query: Fields): Sql[] {
  const number = query.optionalText('receipt_query');
  const amount = query.optionalNumber('amount_query');
  return [
    ...(number ? [hasNumber(db, number)] : []),
    ...(amount === undefined ? [] : [{ sql: 'sales.amount_cents = ?', values: [Math.round(amount * 100)] }]),
  ];
}

function hasNumber(db: Database, part: string): Sql {
  const having = 'SELECT id FROM sales WHERE instr(receipt_no, ?) > 0';
  const found = db.prepare<[string, number], number>(`${having} LIMIT ?`).pluck().all(part, fewReceipts);
  return found.length < fewReceipts
    ? { sql: `sales.id ${among}`, values: [JSON.stringify(found)] }
    : { sql: `sales.id IN (${having})`, values: [part] };
}
