/*
 * Maps the name of each sales question to a function that takes a store's database and plain
 * values, and hands them on to the report that works out the answer. Raw request queries go
 * through `fieldsOf` first, so the reports read them only as checked fields. Documents, details
 * and the period comparison come back as JSON bytes, which the routes send as they are; the other
 * answers come back as plain values.
 */
import type { Database } from 'better-sqlite3';
import type { CategorySales, SalesTrend, TaxOutput, TaxTrend } from '../../contract/sales';
import type { Day, Month } from '../../contract/values';
import { fieldsOf } from '../requests/input';
import { jsonBytes } from '../requests/json-reply';
import { salesByCategory } from './categories';
import { comparePeriods } from './comparison';
import { salesDetails } from './details';
import { salesDocuments } from './documents';
import type { CheckoutDevice } from './people';
import { salesOfProducts } from './product-sales';
import { taxOutput, taxTrend } from './tax/output';
import { salesTrend } from './trend';

/** `query` is the request's own. */
interface Asked {
  query: unknown;
  /**
   * Passed in by the asker, so that an answer depends on its arguments and not on a clock read
   * here.
   */
  now: number;
}

/** Answered in a reader thread. */
export const salesQuestions = {
  salesDocuments: (db: Database, { query, devices }: { query: unknown; devices: CheckoutDevice[] }): Uint8Array =>
    jsonBytes(salesDocuments(db, fieldsOf(query), devices)),

  salesDetails: (db: Database, query: unknown): Uint8Array => jsonBytes(salesDetails(db, fieldsOf(query))),

  salesByCategory: (db: Database, query: unknown): CategorySales => salesByCategory(db, fieldsOf(query)),

  salesTrend: (db: Database, { query, now }: Asked): SalesTrend => salesTrend(db, fieldsOf(query), now),

  comparePeriods: (db: Database, { query, now }: Asked): Uint8Array =>
    jsonBytes(comparePeriods(db, fieldsOf(query), now)),

  salesOfProducts: (db: Database, { barcodes, today }: { barcodes: readonly string[]; today: Day }) =>
    salesOfProducts(db, barcodes, today),

  taxOutput: (db: Database, asked: { month: Month; now: number }): TaxOutput => taxOutput(db, asked),

  taxTrend: (db: Database, now: number): TaxTrend => taxTrend(db, now),
};
