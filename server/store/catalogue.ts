/*
 * Finds products in two steps: a search becomes an ordered list of gids, and gids become JSON
 * rows. Filters are gathered as Conditions, whose values are bound in the order of their
 * placeholders, and one query turns them into a page of gids. Keyword searches go to findByWords
 * instead. A search with an order of its own is first read whole and cut into pages afterwards.
 */
import type { Database } from 'better-sqlite3';
import type { CatalogOrder, CatalogSearchMode, InquiryRow } from '../../contract/inquiry';
import { Conditions } from './conditions';
import { type ChosenCategories, categoriesNaming, chosenCategories } from './named-categories';
import { fromProducts, inquiryRowJson, typedSupplier } from './product-records';
import { findByWords } from './search/keyword-search';
import { inOrder } from './search/order';
import { containing, startingWith } from './search/words';
import { productsOfItemCode } from './suppliers/item-codes';

export interface Page {
  limit: number;
  offset: number;
}

/**
 * LIMIT takes only whole numbers, so Infinity wouldn't do; this is the largest one that is still
 * exact.
 */
export const everything: Page = { limit: Number.MAX_SAFE_INTEGER, offset: 0 };

/** Without a text it finds every product. */
export interface CatalogueSearch extends ChosenCategories {
  text?: string;
  mode?: CatalogSearchMode;
  /** Else the newest change comes first. */
  order?: CatalogOrder;
}

/**
 * The order is written into the SQL text and not bound, so the type admits these two strings
 * alone.
 */
type Order = typeof newestFirst | typeof stable;
/**
 * The gid settles ties, so products changed at the same moment keep their places from page to
 * page.
 */
export const newestFirst = 'p.updated_at DESC, p.gid';
/** Pages in this order neither repeat nor skip a product that is saved while they are read. */
export const stable = 'p.gid';

/** The JSON list of these products as it goes to the client, in their order; those that are gone are left out. */
export function rowsJson(db: Database, gids: readonly number[], record = inquiryRowJson): string {
  const row = db.prepare<[number], string>(`SELECT ${record} ${fromProducts} WHERE p.gid = ?`).pluck();
  // The rows are JSON text already and are joined without parsing. If 9 is gone from 5, 9, 7, its
  // empty list vanishes in flatMap and the rows of 5 and 7 remain.
  return `[${gids.flatMap((gid) => row.get(gid) ?? []).join(',')}]`;
}

export const listProducts = (db: Database, filter: Conditions, order: Order, page: Page): InquiryRow[] =>
  JSON.parse(rowsJson(db, productNumbers(db, filter, order, page)));

/** The gids of all products of the categories. */
export const listedProducts = (db: Database, categories: ChosenCategories, page: Page): number[] =>
  productNumbers(db, inCategories(db, categories), stable, page);

/** The gids of what a search finds. */
export function findProducts(db: Database, { order, ...search }: CatalogueSearch, page: Page): number[] {
  if (!order) return findNewest(db, search, page);
  // Sorting needs all finds, since the first in this order may be the oldest change. Only then is
  // the page cut: offset 40 and limit 20 give places 40 to 59.
  return inOrder(db, findNewest(db, search, everything), order).slice(page.offset, page.offset + page.limit);
}

function findNewest(db: Database, search: CatalogueSearch, page: Page): number[] {
  const { text = '', mode = 'keyword' } = search;
  if (mode === 'keyword') return findByWords(db, text, search, page.limit, page.offset);
  return productNumbers(db, matching(db, text.trim(), mode, inCategories(db, search)), newestFirst, page);
}

/**
 * The filter's placeholders stand before LIMIT and OFFSET, so its values must be bound first.
 */
const productNumbers = (db: Database, filter: Conditions, order: Order, { limit, offset }: Page): number[] =>
  db
    .prepare<unknown[], number>(`SELECT p.gid FROM products p ${filter.sql} ORDER BY ${order} LIMIT ? OFFSET ?`)
    .pluck()
    .all(...filter.values, limit, offset);

/**
 * A whole list is bound as one JSON value, so the SQL stays the same however long the list is.
 */
const among = 'IN (SELECT value FROM json_each(?))';

function inCategories(db: Database, categories: ChosenCategories): Conditions {
  const { category, subcategory } = chosenCategories(db, categories);
  const filter = new Conditions();
  // A missing list adds no condition, whereas an empty one would let no product through.
  if (category) filter.where(`p.category_id ${among}`, JSON.stringify(category));
  if (subcategory) filter.where(`p.subcategory_id ${among}`, JSON.stringify(subcategory));
  return filter;
}

/**
 * Adds to the filter it is given and returns that same object, so the chosen categories go on
 * applying.
 */
function matching(
  db: Database,
  text: string,
  mode: Exclude<CatalogSearchMode, 'keyword'>,
  filter: Conditions,
): Conditions {
  switch (mode) {
    case 'barcode': {
      const code = text.replace(/\s/g, '');
      const known = db.prepare('SELECT 1 FROM products WHERE barcode = ?').get(code);
      // A barcode that exists is taken as complete: if 101 is one, 1012 isn't found with it.
      // Otherwise the text counts as the beginning of a code.
      return known
        ? filter.where('p.barcode = ?', code)
        : filter.where(`p.barcode LIKE ? ESCAPE '\\'`, startingWith(code));
    }
    case 'internal':
      // Up to 15 digits a number is exact; longer or other text asks for gid -1.
      return filter.where('p.gid = ?', /^\d{1,15}$/.test(text) ? Number(text) : -1);
    case 'similar':
      // Without the second condition, an empty text would find all products that have no such
      // code.
      return filter.where(`p.similar_code = ? AND p.similar_code <> ''`, text);
    case 'category': {
      const named = JSON.stringify(categoriesNaming(db, text));
      // The OR holds together because Conditions puts brackets around each part. The list is bound
      // twice, once for each placeholder.
      return filter.where(`p.category_id ${among} OR p.subcategory_id ${among}`, named, named);
    }
    case 'supplier':
      return filter.where(
        `${typedSupplier} LIKE ? ESCAPE '\\' OR p.gid ${among} OR p.gid IN (
           SELECT ps.gid FROM product_suppliers ps JOIN suppliers su ON su.id = ps.supplier_id
           WHERE su.name LIKE ? ESCAPE '\\' OR su.code = ?)`,
        containing(text),
        JSON.stringify(productsOfItemCode(db, text)),
        containing(text),
        text,
      );
  }
}
