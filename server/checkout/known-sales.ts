import type { Database } from 'better-sqlite3';
import { booksRestored, type KnownSales, mostAskedSales } from '../../contract/checkout';
import type { Id } from '../../contract/values';
import { conflict } from '../requests/errors';
import type { Fields } from '../requests/input';
import { isInBooks, placeInBooks } from '../store/chapters';

/** Refuses a till that was told of sales which have since been lost, with last night's copy put back. */
export function requireSameBooks(db: Database, places: string): void {
  if (!places.split(',').every((place) => isInBooks(db, place)))
    throw conflict('店里的数据恢复过，请核对这台设备的收银。', booksRestored);
}

/** Whoever took a sale out of the books on purpose has left its receipt: it needn't come back. */
export function knownSales(db: Database, fields: Fields): KnownSales {
  const asked = fields.texts('client_receipt_ids', mostAskedSales);
  const rows = db
    .prepare<[string], { id: Id; posted: 0 | 1 }>(
      `SELECT client_receipt_id AS id, posting_status = 'posted' AS posted FROM till_receipts
       WHERE client_receipt_id IN (SELECT value FROM json_each(?))`,
    )
    .all(JSON.stringify(asked));
  const known = new Map(rows.map(({ id, posted }) => [id, posted === 1]));
  return {
    unknown: asked.filter((id) => !known.has(id)),
    not_posted: asked.filter((id) => known.get(id) === false),
    books_place: placeInBooks(db),
  };
}
