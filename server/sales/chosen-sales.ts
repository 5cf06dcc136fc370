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
  groups: string;
}

const sales: Counted = {
  days: 'SELECT day, receipts, amount_cents, items FROM sales_by_day',
  receipts: 'SELECT substr(sold_at, 1, 10) AS day, 1 AS receipts, amount_cents, item_count AS items FROM sales',
  listed: 'SELECT day, 1 AS receipts, amount_cents, items FROM listed_receipts',
  groups: '',
};

const paid = `method, sum(pay.amount_cents) AS amount_cents, coalesce(sum(pesos_cents), 0) AS pesos_cents,
  sum(method = 'dollars' AND pesos_cents IS NULL) AS without_rate`;
const payments: Counted = {
  days: `SELECT method, sum(amount_cents) AS amount_cents, sum(pesos_cents) AS pesos_cents,
    sum(without_rate) AS without_rate FROM payments_by_day`,
  receipts: `SELECT ${paid} FROM sales JOIN sale_payments pay ON pay.sale_id = sales.id`,
  listed: `SELECT ${paid} FROM listed_receipts listed CROSS JOIN sale_payments pay ON pay.sale_id = listed.id`,
  // Each by itself in its own order: to sort all of them together would take several times as long.
  groups: 'GROUP BY method',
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
    this.looked = this.lookFor(db, query);
  }

  /** Conditions on `sales`. */
  get receipts(): Conditions {
    return this.receiptsBetween(this.range, this.looked?.receipts);
  }

  /** Conditions on the sums of days of which every receipt is meant; undefined when there are none, or few. */
  get wholeSums(): Conditions | undefined {
    const { whole } = this.range;
    if (!whole || (this.looked && !this.looked.sums)) return undefined;
    return this.daysBetween(whole, this.looked?.sums);
  }

  /** Conditions on the sums of days. */
  daysBetween({ first, last }: DayRange, looked: readonly Sql[] = []): Conditions {
    return where([between('day', first, last), ...this.people, ...looked]);
  }

  private receiptsBetween({ from, to }: TimeRange, looked: readonly Sql[] = []): Conditions {
    return where([between('sold_at', from, to), ...this.people, ...looked]);
  }

  /** A table of `day`, `receipts`, `amount_cents` and `items`. */
  get counted(): Sql {
    return this.rowsOf(sales);
  }

  /** A table of `method`, `amount_cents`, `pesos_cents` and `without_rate`. */
  get payments(): Sql {
    return this.rowsOf(payments);
  }

  private rowsOf({ days, receipts, listed, groups }: Counted): Sql {
    const { whole, parts } = this.range;
    const inWholeDays = this.looked && [{ sql: '(day, register) IN whole_days', values: [] }];
    const sources = [
      ...(whole ? [{ rows: days, chosen: this.daysBetween(whole, inWholeDays) }] : []),
      ...(this.looked
        ? [{ rows: listed, chosen: new Conditions() }]
        : parts.map((part) => ({ rows: receipts, chosen: this.receiptsBetween(part) }))),
    ];
    return {
      sql: `(${sources.map(({ rows, chosen }) => `${rows} ${chosen.sql} ${groups}`).join(' UNION ALL ')})`,
      values: sources.flatMap(({ chosen }) => chosen.values),
    };
  }

  /** Looks for a number or an amount once, and not for each figure: what it finds stands in tables of this connection. */
  private lookFor(db: Database, query: Fields): Looked | undefined {
    const number = query.optionalText('receipt_query');
    const amount = query.optionalNumber('amount_query');
    if (!number && amount === undefined) return undefined;
    const receipts: Sql[] = [
      ...(number ? [{ sql: 'instr(receipt_no, ?) > 0', values: [number] }] : []),
      ...(amount === undefined ? [] : [{ sql: 'sales.amount_cents = ?', values: [Math.round(amount * 100)] }]),
    ];
    const sums = number && amount === undefined ? [allNumbered(number)] : undefined;
    const { whole } = this.range;
    db.exec(lookedTables);
    const wholeDays = whole && sums ? listWholeDays(db, this.daysBetween(whole), sums) : 0;
    const listed = listReceipts(db, this.receiptsBetween(this.range, receipts));
    return wholeDays > 0 || listed > manyReceipts
      ? { receipts, sums }
      : { receipts: [{ sql: 'sales.id IN (SELECT id FROM listed_receipts)', values: [] }], sums: undefined };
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
  /** Conditions on `sales`. */
  receipts: Sql[];
  /** Conditions on the sums of days of which every receipt is meant; undefined when there are few. */
  sums: Sql[] | undefined;
}

/** More than this are found sooner by going through all receipts. */
const manyReceipts = 20_000;
/** Fewer aren't worth counting apart from the others. */
const manyDays = 100;

/** The days on which all receipts of a register are meant, which are counted from their sums, and the receipts of others. */
const lookedTables = `
  CREATE TEMP TABLE IF NOT EXISTS whole_days (day TEXT, register TEXT, PRIMARY KEY (day, register)) WITHOUT ROWID;
  CREATE TEMP TABLE IF NOT EXISTS listed_receipts (id INTEGER, day TEXT, amount_cents INTEGER, items NUMERIC);
  DELETE FROM whole_days;
  DELETE FROM listed_receipts;`;

/** "0001-" stands in all receipts of the first register, "12" in all of a day that went from 1203 to 1288. */
function listWholeDays(db: Database, days: Conditions, numbered: readonly Sql[]): number {
  const isWhole = where(numbered);
  const { changes } = db
    .prepare(
      `INSERT INTO whole_days SELECT day, register FROM (
         SELECT day, register, min(least_receipt) AS least_receipt, max(most_receipt) AS most_receipt
         FROM sales_by_day ${days.sql} GROUP BY day, register)
       ${isWhole.sql}`,
    )
    .run(...days.values, ...isWhole.values);
  if (changes >= manyDays) return changes;
  db.prepare('DELETE FROM whole_days').run();
  return 0;
}

const listReceipts = (db: Database, { sql, values }: Conditions): number =>
  db
    .prepare(
      `INSERT INTO listed_receipts SELECT id, substr(sold_at, 1, 10), amount_cents, item_count FROM sales ${sql}
       AND NOT EXISTS (SELECT 1 FROM whole_days w WHERE w.day = substr(sold_at, 1, 10) AND w.register = sales.register)`,
    )
    .run(...values).changes;

/** Numbers between two that begin alike begin so too: a part that stands there stands in all of them. */
function allNumbered(part: string): Sql {
  const beginning = (number: string): string => `substr(${number}, 1, instr(least_receipt, ?) + ?)`;
  return {
    sql: `instr(least_receipt, ?) > 0 AND ${beginning('least_receipt')} = ${beginning('most_receipt')}`,
    values: [part, part, part.length - 1, part, part.length - 1],
  };
}
