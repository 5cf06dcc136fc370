import type { Database } from 'better-sqlite3';
import {
  type ProductFeedEvent,
  type ProductFeedPage,
  type ProductFeedProbe,
  staleCursorText,
} from '../../contract/backup';
import type { Day } from '../../contract/values';
import { conflict } from '../requests/errors';
import { readDetailedProducts } from '../store/product-records';
import { tillPromotions } from '../store/promotions';

/** Whether a device's copy has something to take over. */
export const probeFeed = (db: Database, cursor: number): ProductFeedProbe => ({
  ready: true,
  changed: !isKnown(db, cursor) || changesAfter(db, cursor) > 0,
});

export interface FeedQuestion {
  cursor: number;
  limit: number;
  today: Day;
}

/** The changes after a device's cursor, each product once; from 0 that is the whole catalogue. */
export function readFeed(db: Database, { cursor, limit, today }: FeedQuestion): ProductFeedPage {
  if (!isKnown(db, cursor)) throw conflict(`${staleCursorText}，请重新备份全部商品。`, 'CURSOR_EXPIRED');
  const changes = db
    .prepare<[number, number], { position: number; barcode: string; deleted: 0 | 1 }>(
      'SELECT position, barcode, deleted FROM product_feed WHERE position > ? ORDER BY position LIMIT ?',
    )
    .all(cursor, limit);
  const next = changes.at(-1)?.position ?? cursor;
  const remaining = changesAfter(db, next);
  const kept = changes.filter(({ deleted }) => !deleted).map(({ barcode }) => barcode);
  const products = new Map(readDetailedProducts(db, kept).map((product) => [product.barcode, product]));
  const promotions = tillPromotions(db, today);
  return {
    events: changes.map(({ barcode }): ProductFeedEvent => {
      const product = products.get(barcode);
      if (!product) return { operation: 'delete', barcode };
      const promotion_rules = promotions.ofProduct(product);
      return { operation: 'upsert', barcode, product, ...(promotion_rules.length > 0 && { promotion_rules }) };
    }),
    offers_included: true,
    next_cursor: next,
    has_more: remaining > 0,
    remaining,
    item_count: db.prepare<[], number>('SELECT count(*) FROM products').pluck().get() ?? 0,
  };
}

const changesAfter = (db: Database, position: number): number =>
  db.prepare<[number], number>('SELECT count(*) FROM product_feed WHERE position > ?').pluck().get(position) ?? 0;

function isKnown(db: Database, cursor: number): boolean {
  const known = db.prepare(
    `SELECT 1 FROM product_feed_birth, sqlite_sequence
     WHERE sqlite_sequence.name = 'product_feed' AND ? BETWEEN product_feed_birth.position AND sqlite_sequence.seq`,
  );
  return cursor === 0 || known.get(cursor) !== undefined;
}
