/*
 * Gathers the questions about labels that are put to a store's database by name, as in
 * `access.ask('labelRows', …)`. Each takes the database first and then what the asker passed.
 */
import type { Database } from 'better-sqlite3';
import type { LabelSelection } from '../../contract/label-print';
import { rowsJson } from '../store/catalogue';
import { labelRowJson } from '../store/product-records';
import { type LabelledProduct, labelledProducts } from './products/labelled-products';
import { productsForLabels } from './products/search';

const selection = `SELECT barcode, gid, updated_at AS expected_version FROM products`;

/** Answered in a reader thread. */
export const labelQuestions = {
  productsForLabels,

  // Encoded here, so the asker gets bytes and needn't build the rows as objects.
  labelRows: (db: Database, gids: readonly number[]): Uint8Array => Buffer.from(rowsJson(db, gids, labelRowJson)),

  /** In the order asked for; those that are gone are left out. */
  labelSelection(
    db: Database,
    chosen: { barcodes: readonly string[] } | { gids: readonly number[] },
  ): LabelSelection[] {
    // The column is one of two fixed words; the values themselves are bound.
    const [column, values] = 'gids' in chosen ? ['gid', chosen.gids] : ['barcode', chosen.barcodes];
    const find = db.prepare<[string | number], LabelSelection>(`${selection} WHERE ${column} = ?`);
    // A missing row becomes an empty list, which `flatMap` drops.
    return values.flatMap((value) => find.get(value) ?? []);
  },

  productsOnLabels: (db: Database, barcodes: readonly string[]): LabelledProduct[] => labelledProducts(db, barcodes),
};
