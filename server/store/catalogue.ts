import type { Database } from 'better-sqlite3';
import type { CatalogSearchMode, InquiryRow } from '../../contract/inquiry';
import { Conditions } from './conditions';
import { fromProducts, inquiryRowJson } from './product-records';
import { containing, searchable, searchWords, startingWith } from './search-words';

export interface Page {
  limit: number;
  offset: number;
}

type Order = typeof newestFirst | typeof stable;
export const newestFirst = 'p.updated_at DESC, p.gid';
/** Pages in this order neither repeat nor skip a product that is saved while they are read. */
export const stable = 'p.gid';

/**
 * A JSON list of `InquiryRow`s as it goes to the client: put together by SQLite, so that a whole catalogue of 25,000
 * products takes a tenth of a second.
 */
export function catalogueJson(db: Database, filter: Conditions, order: Order, { limit, offset }: Page): Buffer {
  const list = db
    .prepare<unknown[], Buffer>(
      `SELECT CAST('[' || coalesce(group_concat(row, ','), '') || ']' AS BLOB) FROM (
         SELECT ${inquiryRowJson} AS row ${fromProducts} ${filter.sql} ORDER BY ${order} LIMIT ? OFFSET ?)`,
    )
    .pluck()
    .get(...filter.values, limit, offset);
  return list ?? Buffer.from('[]');
}

export function listProducts(db: Database, filter: Conditions, order: Order, page: Page): InquiryRow[] {
  return JSON.parse(catalogueJson(db, filter, order, page).toString());
}

/** The `gid`s alone, newest first. */
export const productNumbers = (db: Database, filter: Conditions): number[] =>
  db
    .prepare<unknown[], number>(`SELECT p.gid ${fromProducts} ${filter.sql} ORDER BY ${newestFirst}`)
    .pluck()
    .all(...filter.values);

/** A category is named by its name or its code. */
export function inCategory(filter: Conditions, category?: string, subcategory?: string): Conditions {
  const named = 'IN (SELECT id FROM categories WHERE parent_id IS';
  if (category) filter.where(`p.category_id ${named} NULL AND (name = ? OR code = ?))`, category, category);
  if (subcategory)
    filter.where(`p.subcategory_id ${named} NOT NULL AND (name = ? OR code = ?))`, subcategory, subcategory);
  return filter;
}

export function matching(db: Database, query: string, mode: CatalogSearchMode): Conditions {
  const text = query.trim();
  const filter = new Conditions();
  switch (mode) {
    case 'barcode': {
      const code = text.replace(/\s/g, '');
      const known = db.prepare('SELECT 1 FROM products WHERE barcode = ?').get(code);
      return known
        ? filter.where('p.barcode = ?', code)
        : filter.where(`p.barcode LIKE ? ESCAPE '\\'`, startingWith(code));
    }
    case 'internal':
      return filter.where('p.gid = ?', /^\d{1,15}$/.test(text) ? Number(text) : -1);
    case 'similar':
      return filter.where(`p.similar_code = ? AND p.similar_code <> ''`, text);
    case 'category':
      return filter.where(
        'p.category_id IN (SELECT value FROM json_each(?)) OR p.subcategory_id IN (SELECT value FROM json_each(?))',
        ...twice(categoriesNamed(db, text)),
      );
    case 'supplier':
      return filter.where(
        `p.custom_supplier LIKE ? ESCAPE '\\' OR p.gid IN (
           SELECT ps.gid FROM product_suppliers ps JOIN suppliers su ON su.id = ps.supplier_id
           WHERE su.name LIKE ? ESCAPE '\\' OR su.code = ? OR ps.item_code = ? COLLATE NOCASE)`,
        containing(text),
        containing(text),
        text,
        text,
      );
    case 'keyword':
      return withAllWords(db, filter, searchWords(text));
  }
}

/** Each word stands in the product's own texts, or in the name of its category or unit. */
function withAllWords(db: Database, filter: Conditions, words: string[]): Conditions {
  for (const word of words) {
    const inTexts = `SELECT gid FROM product_texts WHERE words LIKE ? ESCAPE '\\'`;
    const categories = categoriesNamed(db, word);
    const units = unitsNamed(db, word);
    if (categories === '[]' && units === '[]') filter.where(`p.gid IN (${inTexts})`, containing(word));
    else
      filter.where(
        `p.gid IN (${inTexts}) OR p.category_id IN (SELECT value FROM json_each(?))
         OR p.subcategory_id IN (SELECT value FROM json_each(?)) OR p.unit_code IN (SELECT value FROM json_each(?))`,
        containing(word),
        categories,
        categories,
        units,
      );
  }
  return filter;
}

const twice = (text: string): [string, string] => [text, text];

function categoriesNamed(db: Database, text: string): string {
  const word = searchable(text);
  return JSON.stringify(
    db
      .prepare<[], { id: number; code: string; name: string }>('SELECT id, code, name FROM categories')
      .all()
      .filter(({ code, name }) => code === text || searchable(name).includes(word))
      .map(({ id }) => id),
  );
}

function unitsNamed(db: Database, word: string): string {
  return JSON.stringify(
    db
      .prepare<[], { code: string; name: string }>('SELECT code, name FROM units')
      .all()
      .filter(({ name }) => searchable(name).includes(word))
      .map(({ code }) => code),
  );
}
