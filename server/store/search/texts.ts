import type { Database } from 'better-sqlite3';
import { searchable } from './words';

/** What a search needs to know of a product. */
export interface SearchedProduct {
  readonly gid: number;
  readonly updated_at: string;
  readonly category_id: number | null;
  readonly subcategory_id: number | null;
  readonly unit_code: string;
  /** The words by which it is found; those of its category and unit are looked up with them. */
  readonly words: string;
}

/** A product that is gone has its gid alone. */
type Change = SearchedProduct | { gid: number; updated_at: null };

const facts = `p.updated_at, p.category_id, p.subcategory_id, p.unit_code,
  p.name || ' ' || p.chinese_name || ' ' || p.short_name || ' ' || p.additional_info || ' ' || p.specification AS words`;

/** More changes than this take longer one by one than all products anew. */
const mostChanges = 5000;

/**
 * All products in memory, the newest change first: to look through 50,000 of them takes SQLite several times as long, and
 * most searches end with their first page.
 */
class SearchTexts {
  products: SearchedProduct[] = [];
  private known = new Map<number, SearchedProduct>();
  /** Up to here the changes have been taken over. */
  private position = -1;

  constructor(private readonly db: Database) {}

  /** Each thread has texts of its own; what was saved before a question is in its answer. */
  takeOverChanges(): void {
    const newest = this.db.prepare<[], number>(`SELECT seq FROM sqlite_sequence WHERE name = 'product_feed'`).pluck();
    const position = newest.get() ?? 0;
    if (position === this.position) return;
    const changes = this.position < 0 ? [] : this.changes();
    if (this.position < 0 || changes.length > mostChanges) this.readAll();
    else for (const change of changes) this.takeOver(change);
    this.position = position;
  }

  private changes(): Change[] {
    return this.db
      .prepare<[number, number], Change>(
        `SELECT f.gid, ${facts} FROM product_feed f LEFT JOIN products p ON p.gid = f.gid WHERE f.position > ? LIMIT ?`,
      )
      .all(this.position, mostChanges + 1);
  }

  private takeOver(change: Change): void {
    const before = this.known.get(change.gid);
    if (before) this.products.splice(this.placeOf(before), 1);
    this.known.delete(change.gid);
    if (change.updated_at === null) return;
    const product = comparable(change);
    this.products.splice(this.placeOf(product), 0, product);
    this.known.set(product.gid, product);
  }

  /** Where it stands, or would stand. */
  private placeOf(product: SearchedProduct): number {
    let [low, high] = [0, this.products.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      const other = this.products[middle];
      if (other && newestFirst(other, product) < 0) low = middle + 1;
      else high = middle;
    }
    return low;
  }

  /** In the order in which they are stored, which is much faster, and sorted here. */
  private readAll(): void {
    const products = this.db.prepare<[], SearchedProduct>(`SELECT p.gid, ${facts} FROM products p NOT INDEXED`).all();
    this.products = products.map(comparable).sort(newestFirst);
    this.known = new Map(this.products.map((product) => [product.gid, product]));
  }
}

const comparable = (product: SearchedProduct): SearchedProduct => ({ ...product, words: searchable(product.words) });

function newestFirst(one: SearchedProduct, other: SearchedProduct): number {
  if (one.updated_at === other.updated_at) return one.gid - other.gid;
  return one.updated_at > other.updated_at ? -1 : 1;
}

const stores = new WeakMap<Database, SearchTexts>();

function textsOf(db: Database): SearchTexts {
  const texts = stores.get(db) ?? new SearchTexts(db);
  stores.set(db, texts);
  return texts;
}

export function searchedProducts(db: Database): readonly SearchedProduct[] {
  const texts = textsOf(db);
  texts.takeOverChanges();
  return texts.products;
}

/** For a second connection to the same store. */
export function shareSearchTexts(store: Database, other: Database): void {
  stores.set(other, textsOf(store));
}
