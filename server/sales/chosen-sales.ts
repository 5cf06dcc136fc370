import type { Database } from 'better-sqlite3';
import type { Fields } from '../requests/input';
import { Conditions } from '../store/conditions';
import { bitsOf } from '../store/sales/ways-of-paying';
import { type DayRange, readSalesRange, type SalesRange, type TimeRange } from './range';

/** A part of a statement with its values. */
export interface Sql {
  sql: string;
  values: (string | number)[];
}

const among = 'IN (SELECT value FROM json_each(?))';

/** Sums of whole days, and the same rows made of single receipts. */
interface Counted {
  days: string;
  receipts: string;
  /** Of those that were looked for. */
  listed: string;
}

const sales: Counted = {
  days: 'SELECT day, receipts, amount_cents, items FROM sales_by_day',
  receipts: 'SELECT substr(sold_at, 1, 10) AS day, 1 AS receipts, amount_cents, item_count AS items FROM sales',
  listed: 'SELECT day, 1, amount_cents, items FROM listed_receipts',
};

const paid = `method, pay.amount_cents, coalesce(pesos_cents, 0) AS pesos_cents,
  method = 'dollars' AND pesos_cents IS NULL AS without_rate`;
const payments: Counted = {
  days: 'SELECT method, amount_cents, pesos_cents, without_rate FROM payments_by_day',
  receipts: `SELECT ${paid} FROM sales JOIN sale_payments pay ON pay.sale_id = sales.id`,
  listed: `SELECT ${paid} FROM listed_receipts listed CROSS JOIN sale_payments pay ON pay.sale_id = listed.id`,
};

/**
 * The sales that a query is about. Whole days come from their sums; only what is left of others is counted anew. One that
 * looks for receipts holds until the next one does so on the same connection.
 */
export class ChosenSales {
  readonly range: SalesRange;
  /** Registers, cashiers and ways of paying, which the sums know too. */
  private readonly people: Sql[];
  /** One receipt or some, by number or amount. */
  private readonly looked: Looked | undefined;

  constructor(db: Database, query: Fields) {
    this.range = readSalesRange(query);
    this.people = [...readPeople(query), ...readMethods(query)];
    this.looked = listReceipts(db, query, this.receiptsBetween(this.range));
  }

  /** Else receipts are counted one by one. */
  get isFromSums(): boolean {
    return !this.looked;
  }

  /** Conditions on `sales`. */
  get receipts(): Conditions {
    const chosen = this.receiptsBetween(this.range);
    return this.looked ? chosen.where(this.looked.receipts.sql, ...this.looked.receipts.values) : chosen;
  }

  /** Conditions on the sums of days. */
  daysBetween({ first, last }: DayRange): Conditions {
    return where([between('day', first, last), ...this.people]);
  }

  /** A table of `day`, `receipts`, `amount_cents` and `items`. */
  get counted(): Sql {
    return this.rowsOf(sales);
  }

  /** A table of `method`, `amount_cents`, `pesos_cents` and `without_rate`. */
  get payments(): Sql {
    return this.rowsOf(payments);
  }

  private rowsOf({ days, receipts, listed }: Counted): Sql {
    const { whole, parts } = this.range;
    const sources = [
      ...(whole ? [{ rows: days, chosen: this.daysBetween(whole) }] : []),
      ...parts.map((part) => ({ rows: receipts, chosen: this.receiptsBetween(part) })),
    ];
    const { registers } = this.looked ?? {};
    if (registers) for (const { chosen } of sources) chosen.where(registers.sql, ...registers.values);
    return {
      sql: `(${[...sources.map(({ rows, chosen }) => `${rows} ${chosen.sql}`), ...(registers ? [listed] : [])].join(' UNION ALL ')})`,
      values: sources.flatMap(({ chosen }) => chosen.values),
    };
  }

  private receiptsBetween({ from, to }: TimeRange): Conditions {
    return where([between('sold_at', from, to), ...this.people]);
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

interface Looked {
  /** A condition on `sales`. */
  receipts: Sql;
  /** Those of which every receipt is meant: they are counted as if nothing were looked for. */
  registers: Sql;
}

/** More than this are found sooner by going through all receipts. */
const manyReceipts = 20_000;

/** Looks for a number or an amount once, and not for each figure: what it finds stands in a table of this connection. */
function listReceipts(db: Database, query: Fields, chosen: Conditions): Looked | undefined {
  const number = query.optionalText('receipt_query');
  const amount = query.optionalNumber('amount_query');
  if (!number && amount === undefined) return undefined;
  const whole = number && amount === undefined ? registersNumbered(db, number) : [];
  const registers = { sql: `register ${among}`, values: [JSON.stringify(whole)] };
  if (number) chosen.where('instr(receipt_no, ?) > 0', number);
  if (amount !== undefined) chosen.where('sales.amount_cents = ?', Math.round(amount * 100));
  if (whole.length > 0) chosen.where(`NOT ${registers.sql}`, ...registers.values);
  db.prepare(
    'CREATE TEMP TABLE IF NOT EXISTS listed_receipts (id INTEGER PRIMARY KEY, day TEXT, amount_cents INTEGER, items NUMERIC)',
  ).run();
  db.prepare('DELETE FROM listed_receipts').run();
  const { changes } = db
    .prepare(
      `INSERT INTO listed_receipts SELECT id, substr(sold_at, 1, 10), amount_cents, item_count FROM sales ${chosen.sql}`,
    )
    .run(...chosen.values);
  const isListed = `${changes > manyReceipts ? '+' : ''}sales.id IN (SELECT id FROM listed_receipts)`;
  return {
    receipts:
      whole.length > 0 ? { ...registers, sql: `${registers.sql} OR ${isListed}` } : { sql: isListed, values: [] },
    registers,
  };
}

/** "0001-" stands in all receipts of the first register: in what the lowest and the highest number begin with. */
function registersNumbered(db: Database, part: string): string[] {
  const registers = db
    .prepare<[], { register: string; least: string; most: string }>(
      `SELECT register, min(least_receipt) AS least, max(most_receipt) AS most FROM sales_by_day GROUP BY register`,
    )
    .all();
  return registers
    .filter(({ least, most }) => sameBeginning(least, most).includes(part))
    .map(({ register }) => register);
}

function sameBeginning(one: string, other: string): string {
  let length = 0;
  while (length < one.length && one[length] === other[length]) length += 1;
  return one.slice(0, length);
}
