import type { Database } from 'better-sqlite3';
import type { InquiryRow, ProductCodeReply, SimilarProducts } from '../../contract/inquiry';
import type { PurchaseResultRow } from '../../contract/purchase';
import { jsonBytes } from '../requests/json-reply';
import {
  type CatalogueSearch,
  everything,
  findProducts,
  listedProducts,
  listProducts,
  newestFirst,
  type Page,
  rowsJson,
} from '../store/catalogue';
import { Conditions } from '../store/conditions';
import type { ChosenCategories } from '../store/named-categories';
import { productsOfItemCode } from '../store/suppliers/item-codes';
import { supplierOffers } from './supplier-offers';

const searchRows = (db: Database, search: CatalogueSearch, page: Page): InquiryRow[] =>
  JSON.parse(rowsJson(db, findProducts(db, search, page)));

function searchPage(db: Database, { search, page }: { search: CatalogueSearch; page: Page }): Uint8Array {
  return Buffer.from(rowsJson(db, findProducts(db, search, page)));
}

/** Answered in a reader thread. */
export const inquiryQuestions = {
  /** The rows of one page of a search. */
  productSearch: searchPage,

  /** The same in the order of a column, for which all that is found must be weighed: a hundred times the work. */
  productSearchInOrder: searchPage,

  /** The numbers of all that a search finds, for reading it page by page. */
  productsFound: (db: Database, search: CatalogueSearch): number[] => findProducts(db, search, everything),

  /** The numbers of a whole catalogue, for reading it piece by piece. */
  productsListed: (db: Database, { categories, page }: { categories: ChosenCategories; page: Page }): number[] =>
    listedProducts(db, categories, page),

  /** What `productsListed` or `productsFound` has found, a piece at a time. */
  productRows: (db: Database, gids: readonly number[]): Uint8Array => Buffer.from(rowsJson(db, gids)),

  /** The JSON of `SimilarProducts`: a code may stand for any number of them. */
  similarProducts(db: Database, code: string): Uint8Array {
    const rows = searchRows(db, { text: code, mode: 'similar' }, everything);
    const items = rows.map((row) => ({ ...row, id: String(row.gid) }));
    return jsonBytes({ items, total: rows.length } satisfies SimilarProducts);
  },

  productOfItemCode(db: Database, code: string): ProductCodeReply {
    const carrying = new Conditions().where(
      'p.gid IN (SELECT value FROM json_each(?))',
      JSON.stringify(productsOfItemCode(db, code)),
    );
    return { item: listProducts(db, carrying, newestFirst, { limit: 1, offset: 0 })[0] ?? null };
  },

  supplierOffers: (db: Database, { text, now }: { text: string; now: number }): PurchaseResultRow[] =>
    supplierOffers(searchRows(db, { text }, { limit: 70, offset: 0 }), now),
};
