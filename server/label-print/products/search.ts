import type { Database } from 'better-sqlite3';
import type { CatalogSearchMode } from '../../../contract/inquiry';
import type { Instant } from '../../../contract/values';
import { everything, findProducts, newestFirst } from '../../store/catalogue';
import { Conditions } from '../../store/conditions';

export interface LabelSearch {
  text: string;
  mode?: CatalogSearchMode;
  /** Last changed from then on … */
  from: Instant;
  /** … and before this. */
  until: Instant;
  /** Only those that wait for a label. */
  waiting: boolean;
}

/** A person who looks for a product means the whole shop, whenever the product was changed. */
export function productsForLabels(db: Database, { text, mode, from, until, waiting }: LabelSearch): number[] {
  const filter = new Conditions();
  if (waiting) filter.where('p.gid IN (SELECT gid FROM waiting_labels)');
  if (text === '') filter.where('p.updated_at >= ? AND p.updated_at < ?', from, until);
  else filter.where('p.gid IN (SELECT value FROM json_each(?))', JSON.stringify(found(db, text, mode)));
  return db
    .prepare<unknown[], number>(`SELECT p.gid FROM products p ${filter.sql} ORDER BY ${newestFirst}`)
    .pluck()
    .all(...filter.values);
}

/** Narrow pages send a barcode and a category's code as any other text. */
function found(db: Database, text: string, mode?: CatalogSearchMode): number[] {
  const ofCategory = (): number[] => findProducts(db, { category: text }, everything);
  if (mode === 'category') return ofCategory();
  if (mode) return findProducts(db, { text, mode }, everything);
  const ofBarcode = db.prepare<[string], number>('SELECT gid FROM products WHERE barcode = ?').pluck().all(text);
  return [...ofBarcode, ...findProducts(db, { text }, everything), ...ofCategory()];
}
