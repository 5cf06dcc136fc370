import BetterSqlite3, { type Database } from 'better-sqlite3';
import { beginChapter } from './chapters';
import { fillNewStore } from './demo/fill';
import { countFormerSales } from './sales/sums';
import { prepareStoreTables } from './schema';

/** Brings a store's tables up to date; a new one begins with as many products, and receipts, as said. */
export function prepareStore(db: Database, demoProducts: number, now: number, demoSales?: number): void {
  prepareStoreTables(db);
  if (!db.prepare('SELECT 1 FROM units').get()) fillNewStore(db, demoProducts, now, demoSales);
  countFormerSales(db);
  beginChapterOnceWritable(db);
}

const betweenTriesMs = 60_000;

/** Whose disk is full or damaged still looks up his prices, and nothing new is numbered there. */
function beginChapterOnceWritable(db: Database): void {
  if (!db.open) return;
  try {
    beginChapter(db);
  } catch (error) {
    if (!(error instanceof BetterSqlite3.SqliteError)) throw error;
    setTimeout(() => beginChapterOnceWritable(db), betweenTriesMs).unref();
  }
}

export interface StoreSummary {
  productCount: number;
  categories: { code: string; name: string }[];
}

export function storeSummary(db: Database): StoreSummary {
  const count = db.prepare<[], number>('SELECT count(*) FROM products').pluck();
  const categories = db.prepare<[], { code: string; name: string }>(
    'SELECT code, name FROM categories WHERE parent_id IS NULL ORDER BY position',
  );
  return { productCount: count.get() ?? 0, categories: categories.all() };
}
