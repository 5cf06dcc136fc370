import type { Database } from 'better-sqlite3';
import type { CategorySales, SalesDetails, SalesDocuments, SalesTrend } from '../../contract/sales';
import type { Day } from '../../contract/values';
import { fieldsOf } from '../requests/input';
import { salesOfProducts } from './product-sales';
import { salesByCategory, salesDetails, salesDocuments } from './reports';
import { salesTrend } from './trend';

/** Answered in a reader thread; `query` is the request's own. */
export const salesQuestions = {
  salesDocuments: (db: Database, query: unknown): SalesDocuments => salesDocuments(db, fieldsOf(query)),

  salesDetails: (db: Database, query: unknown): SalesDetails => salesDetails(db, fieldsOf(query)),

  salesByCategory: (db: Database, query: unknown): CategorySales => salesByCategory(db, fieldsOf(query)),

  salesTrend: (db: Database, { query, now }: { query: unknown; now: number }): SalesTrend =>
    salesTrend(db, fieldsOf(query), now),

  salesOfProducts: (db: Database, { barcodes, today }: { barcodes: readonly string[]; today: Day }) =>
    salesOfProducts(db, barcodes, today),
};
