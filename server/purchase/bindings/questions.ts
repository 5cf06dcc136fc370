/*
 * Reads bindings grouped by article, finds products that could be bound, and scores chosen
 * products against an article's name. Nothing here writes. The routes ask for the functions of
 * `bindingQuestions` by name and pass them plain values. Likeness gives only a `gid` and a score,
 * and `productsOf` turns these into products in the same order.
 */
import type { Database } from 'better-sqlite3';
import type { BindingProduct, SkuBinding, SkuGroup } from '../../../contract/price-lists';
import { searchable, searchWords, startingWith } from '../../store/search/words';
import { mostAlike } from './likeness';

const mostProducts = 30;

interface Search {
  supplier: string;
  text: string;
  offset: number;
  limit: number;
}

/**
 * A row as the database gives it; `skuGroups` makes the id a string and the 0 or 1 a boolean.
 */
type BindingRow = Omit<SkuBinding, 'id' | 'is_primary'> & { id: number; is_primary: 0 | 1; sku: string };

/** What the newest list calls the article. */
const nameOf = (db: Database, supplier: string, sku: string): string =>
  db
    .prepare<[string, string], string>(
      `SELECT i.name FROM pdf_items i JOIN pdf_lists l ON l.id = i.list WHERE i.code = ? AND l.supplier = ?
       ORDER BY l.id DESC LIMIT 1`,
    )
    .pluck()
    .get(sku, supplier) ?? '';

/** The article bound last comes first. */
function skuGroups(db: Database, { supplier, text, offset, limit }: Search): SkuGroup[] {
  // The left joins keep a binding whose product is gone, with an empty name, so that it can still
  // be seen and unbound.
  const rows = db
    .prepare<[string], BindingRow>(
      `SELECT b.id, b.sku, b.barcode, b.is_primary, b.origin, b.score, coalesce(p.name, '') AS name,
         coalesce(CAST(p.specification AS TEXT), '') AS specification, coalesce(u.name, p.unit_code, '') AS unit
       FROM sku_bindings b LEFT JOIN products p ON p.barcode = b.barcode LEFT JOIN units u ON u.code = p.unit_code
       WHERE b.supplier = ? ORDER BY b.is_primary DESC, b.id DESC`,
    )
    .all(supplier);
  const groups = new Map<string, BindingRow[]>();
  // A `Map` keeps the order in which its keys were first set, so an article stands where its first
  // row does, and its primary barcode leads its `bindings`.
  for (const row of rows) groups.set(row.sku, [...(groups.get(row.sku) ?? []), row]);
  const words = searchWords(text);
  const isWanted = ([sku, bindings]: [string, BindingRow[]]): boolean => {
    // Code, barcodes and names are joined, so the words of one search may be found in different
    // ones. Without words every article is wanted.
    const found = searchable([sku, ...bindings.flatMap(({ barcode, name }) => [barcode, name])].join(' '));
    return words.every((word) => found.includes(word));
  };
  // Filtered before it's cut, so `offset` and `limit` count wanted articles. Names are looked up
  // after the cut, for the shown ones only.
  return [...groups]
    .filter(isWanted)
    .slice(offset, offset + limit)
    .map(([sku, bindings]) => ({
      sku,
      supplier_key: sku,
      product_name: nameOf(db, supplier, sku),
      barcodes: bindings.map(({ barcode }) => barcode),
      bindings: bindings.map(({ id, is_primary, sku: _, ...binding }) => ({
        ...binding,
        id: String(id),
        is_primary: is_primary === 1,
      })),
    }));
}

function productsOf(db: Database, found: readonly { gid: number; score: number }[]): BindingProduct[] {
  const read = db.prepare<[number], Omit<BindingProduct, 'match_score'>>(
    `SELECT p.barcode, p.name, CAST(p.specification AS TEXT) AS specification, coalesce(u.name, p.unit_code) AS unit, p.retail_price
     FROM products p LEFT JOIN units u ON u.code = p.unit_code WHERE p.gid = ?`,
  );
  return found.flatMap(({ gid, score }) => {
    const product = read.get(gid);
    // A `gid` without a product is left out.
    return product ? [{ ...product, match_score: score }] : [];
  });
}

/** Answered in a reader thread. */
export const bindingQuestions = {
  skuGroups,

  /** By name, or by a barcode or its beginning. */
  bindingProducts(db: Database, text: string): BindingProduct[] {
    // Five digits or more are taken for a barcode. A shorter number, such as 500, may be a size
    // and is compared with the names.
    if (!/^\d{5,}$/.test(text)) return productsOf(db, mostAlike(db, text, mostProducts));
    const found = db
      .prepare<[string, number], { gid: number; barcode: string }>(
        `SELECT gid, barcode FROM products WHERE barcode LIKE ? ESCAPE '\\' ORDER BY barcode LIMIT ?`,
      )
      .all(startingWith(text), mostProducts);
    // The score is the share of the barcode that was typed: 5 digits of 13 give about 0.38, all of
    // them 1.
    return productsOf(
      db,
      found.map(({ gid, barcode }) => ({ gid, score: text.length / barcode.length })),
    );
  },

  /** How much these products look like the article. */
  bindingScores(db: Database, asked: { supplier: string; sku: string; barcodes: readonly string[] }) {
    const name = nameOf(db, asked.supplier, asked.sku);
    const scores = new Map<string, number>();
    // With no name there's nothing to compare. The empty map makes `bindBarcodes` store `null`,
    // which isn't the same as a score of 0.
    if (name === '') return scores;
    // Without a limit, as a chosen product may be far down the list. Those that `mostAlike` drops
    // for scoring below 0.2 get 0 here.
    const alike = new Map(mostAlike(db, name, Number.POSITIVE_INFINITY).map(({ gid, score }) => [gid, score]));
    const gidOf = db.prepare<[string], number>('SELECT gid FROM products WHERE barcode = ?').pluck();
    for (const barcode of asked.barcodes) scores.set(barcode, alike.get(gidOf.get(barcode) ?? 0) ?? 0);
    return scores;
  },
};
