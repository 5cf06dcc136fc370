import type { Database } from 'better-sqlite3';
import { Vocabulary } from './vocabulary';

interface SearchedProduct {
  readonly gid: number;
  readonly updated_at: string;
  /** Where its words are listed, and how many. */
  readonly start: number;
  readonly count: number;
}

/** As the database has it. */
interface ReadProduct {
  gid: number;
  updated_at: string;
  category_id: number | null;
  subcategory_id: number | null;
  unit_code: string;
  words: string;
}

/** A product that is gone has its gid alone. */
type Change = ReadProduct | { gid: number; updated_at: null };

const facts = `p.updated_at, p.category_id, p.subcategory_id, p.unit_code,
  p.name || ' ' || p.chinese_name || ' ' || p.short_name || ' ' || p.additional_info || ' ' || p.specification AS words`;

/** More changes than this take longer one by one than all products anew. */
const mostChanges = 5000;

/** Under these a product's category and unit stand among its words. */
export const factNames = {
  category: (id: number | null): string => `category ${id}`,
  subcategory: (id: number | null): string => `subcategory ${id}`,
  unit: (code: string): string => `unit ${code}`,
};

/** In which of some lists each word is, a bit for each. */
interface Marks {
  bits: Uint32Array;
  all: number;
}
const mostBits = 30;

/**
 * All products in memory, the newest change first: to look through 50,000 of them takes SQLite many times as long, and most
 * searches end with their first page.
 */
export class SearchTexts {
  vocabulary = new Vocabulary();
  private products: SearchedProduct[] = [];
  private known = new Map<number, SearchedProduct>();
  /** The words of all products, one product after the other. Those of former names stay until all are read anew. */
  private words = new Uint32Array(0);
  private length = 0;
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

  /** The products that have a word of each list, the newest change first. */
  *having(lists: readonly (readonly number[])[]): Generator<number> {
    if (lists.some((list) => list.length === 0)) return;
    const groups = Array.from({ length: Math.ceil(lists.length / mostBits) }, (_, index) =>
      this.marksOf(lists.slice(index * mostBits, (index + 1) * mostBits)),
    );
    for (const product of this.products) if (groups.every((marks) => this.isMarked(product, marks))) yield product.gid;
  }

  /** Each product with the words by which it is found. */
  texts(): { gid: number; words: string }[] {
    return this.products.map(({ gid, start, count }) => {
      const words = Array.from(this.words.subarray(start, start + count), (number) => this.vocabulary.wordAt(number));
      return { gid, words: words.join(' ') };
    });
  }

  private marksOf(lists: readonly (readonly number[])[]): Marks {
    const bits = new Uint32Array(this.vocabulary.size);
    for (const [index, list] of lists.entries())
      for (const number of list) bits[number] = (bits[number] ?? 0) | (1 << index);
    return { bits, all: 2 ** lists.length - 1 };
  }

  private isMarked({ start, count }: SearchedProduct, { bits, all }: Marks): boolean {
    const { words } = this;
    let found = 0;
    for (let place = start; place < start + count; place++) found |= bits[words[place] ?? 0] ?? 0;
    return found === all;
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
    const product = this.listed(change, before);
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
    const products = this.db.prepare<[], ReadProduct>(`SELECT p.gid, ${facts} FROM products p NOT INDEXED`).all();
    this.vocabulary = new Vocabulary();
    this.length = 0;
    this.products = products.sort(newestFirst).map((product) => this.listed(product));
    this.known = new Map(this.products.map((product) => [product.gid, product]));
  }

  private listed({ gid, updated_at, ...product }: ReadProduct, before?: SearchedProduct): SearchedProduct {
    const words = this.wordsOf(product);
    // Most changes leave them as they are.
    const isSame =
      before?.count === words.length && words.every((word, index) => this.words[before.start + index] === word);
    return { gid, updated_at, start: isSame ? before.start : this.list(words), count: words.length };
  }

  private wordsOf({
    words,
    category_id,
    subcategory_id,
    unit_code,
  }: Omit<ReadProduct, 'gid' | 'updated_at'>): number[] {
    const facts = [factNames.category(category_id), factNames.subcategory(subcategory_id), factNames.unit(unit_code)];
    const numbers = facts.map((name) => this.vocabulary.numberOfFact(name));
    for (const written of words.split(/\s+/)) {
      const number = this.vocabulary.numberOf(written);
      // Short names repeat long ones.
      if (!numbers.includes(number)) numbers.push(number);
    }
    return numbers;
  }

  /** Where they stand from now on. */
  private list(words: readonly number[]): number {
    const start = this.length;
    this.length += words.length;
    if (this.length > this.words.length) {
      const longer = new Uint32Array(Math.ceil(this.length * 1.2) + 1000);
      longer.set(this.words);
      this.words = longer;
    }
    for (const [index, word] of words.entries()) this.words[start + index] = word;
    return start;
  }
}

function newestFirst(one: ReadProduct | SearchedProduct, other: ReadProduct | SearchedProduct): number {
  if (one.updated_at === other.updated_at) return one.gid - other.gid;
  return one.updated_at > other.updated_at ? -1 : 1;
}

const stores = new WeakMap<Database, SearchTexts>();

function textsOf(db: Database): SearchTexts {
  const texts = stores.get(db) ?? new SearchTexts(db);
  stores.set(db, texts);
  return texts;
}

/** As of now. */
export function searchTexts(db: Database): SearchTexts {
  const texts = textsOf(db);
  texts.takeOverChanges();
  return texts;
}

/** For a second connection to the same store. */
export function shareSearchTexts(store: Database, other: Database): void {
  stores.set(other, textsOf(store));
}
