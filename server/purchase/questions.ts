import type { Database } from 'better-sqlite3';
import type { SupplierRelations } from '../../contract/inquiry';
import { jsonBytes } from '../requests/json-reply';
import { supplierRelations } from '../store/suppliers/links';
import { bindingQuestions } from './bindings/questions';
import { pdfListQuestions } from './pdf-lists/questions';
import { runQuestions } from './runs/questions';
import { sharingQuestions } from './sharing/shelf-prices';

/** Answered in a reader thread. */
export const purchaseQuestions = {
  ...runQuestions,
  ...pdfListQuestions,
  ...bindingQuestions,
  ...sharingQuestions,

  /** The JSON of `SupplierRelations`. */
  supplierRelations: (db: Database): Uint8Array =>
    jsonBytes({ relations: supplierRelations(db) } satisfies SupplierRelations),
};
