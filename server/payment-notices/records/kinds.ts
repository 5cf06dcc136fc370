/*
 * Gives each combination of account, direction, status and the like a number, so that payments and
 * their sums can be grouped and filtered by that number alone. numberOfKind finds or adds a
 * combination when a movement is saved; storedKinds reads them all back for choosing.
 */
import type { Database } from 'better-sqlite3';
import type { FundingSource, PaymentChannel, PaymentDirection, PaymentStatus } from '../../../contract/payment-notices';
import type { Id } from '../../../contract/values';

/** What movements are chosen by. Each combination stands once in the store's database. */
export interface PaymentKind {
  merchant_id: Id;
  direction: PaymentDirection;
  status: PaymentStatus;
  currency: string;
  channel: PaymentChannel;
  funding_source: FundingSource;
  store_id: string;
  pos_id: string;
}

export interface StoredKind extends PaymentKind {
  id: number;
}

export const storedKinds = (db: Database): StoredKind[] =>
  db.prepare<[], StoredKind>('SELECT * FROM payment_kinds').all();

const columns = [
  'merchant_id',
  'direction',
  'status',
  'currency',
  'channel',
  'funding_source',
  'store_id',
  'pos_id',
] as const satisfies readonly (keyof PaymentKind)[];

/** Its number, which it is given now if it has none. */
export function numberOfKind(db: Database, kind: PaymentKind): number {
  // Picks the listed fields only, since whole movements are passed in too. Both statements below
  // take the values in this order.
  const values = columns.map((column) => kind[column]);
  const find = db.prepare<string[], number>(
    `SELECT id FROM payment_kinds WHERE ${columns.map((column) => `${column} = ?`).join(' AND ')}`,
  );
  const add = db.prepare<string[]>(
    `INSERT INTO payment_kinds (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
  );
  // get gives undefined when there is no such row, and then the row just added tells its number.
  return find.pluck().get(...values) ?? Number(add.run(...values).lastInsertRowid);
}
