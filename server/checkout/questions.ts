import type { Database } from 'better-sqlite3';
import type { Id } from '../../contract/values';
import { jsonBytes } from '../requests/json-reply';
import { type CatalogueInput, checkoutCatalogue } from './catalogue';
import { receiptsOfShift } from './receipts';

/** Answered in a reader thread. */
export const checkoutQuestions = {
  /** The JSON of a `CheckoutCatalog`. */
  checkoutCatalogue: (db: Database, input: CatalogueInput): Uint8Array => jsonBytes(checkoutCatalogue(db, input)),

  /** The JSON of a list of `ServerReceipt`. */
  shiftReceipts: (db: Database, shift: { id: Id; storeId: Id }): Uint8Array => jsonBytes(receiptsOfShift(db, shift)),
};
