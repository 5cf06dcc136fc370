import type { Database } from 'better-sqlite3';
import { type ProductFeedEvent, type ProductFeedPage, type ProductFeedProbe, staleCursor } from '../../contract/backup';
import { costFields, type DetailedProduct, type ProductOfCopy } from '../../contract/editor';
import type { Day } from '../../contract/values';
import { conflict } from '../requests/errors';
import { isOfThisStore } from '../store/chapters';
import { readDetailedProducts } from '../store/product-records';
import { tillPromotions } from '../store/promotions';

/** A device's copy: how far it has come, and whether it has the costs. */
export interface FeedPlace {
  cursor: number;
  withCosts: boolean;
}

/** Phones keep one number. Copies without costs count from here on, so that none goes on once its user's rights are others. */
const firstWithoutCosts = 2 ** 52;

/** Undefined when the copy has to begin anew. */
function positionOf(db: Database, { cursor, withCosts }: FeedPlace): number | undefined {
  const position = withCosts ? cursor : cursor - firstWithoutCosts;
  return cursor === 0 ? 0 : isOfThisStore(db, 'product', position) ? position : undefined;
}

/** Whether a device's copy has something to take over. */
export function probeFeed(db: Database, place: FeedPlace): ProductFeedProbe {
  const position = positionOf(db, place);
  return { ready: true, changed: position === undefined || changesAfter(db, position) > 0 };
}

export interface FeedQuestion extends FeedPlace {
  limit: number;
  today: Day;
}

/** The changes after a device's cursor, each product once; from 0 that is the whole catalogue. */
export function readFeed(db: Database, { limit, today, ...place }: FeedQuestion): ProductFeedPage {
  const position = positionOf(db, place);
  if (position === undefined) throw conflict('游标已失效，请重新备份全部商品。', staleCursor.code);
  const changes = db
    .prepare<[number, number], { position: number; barcode: string; deleted: 0 | 1 }>(
      'SELECT position, barcode, deleted FROM product_feed WHERE position > ? ORDER BY position LIMIT ?',
    )
    .all(position, limit);
  const next = changes.at(-1)?.position ?? position;
  const remaining = changesAfter(db, next);
  const kept = changes.filter(({ deleted }) => !deleted).map(({ barcode }) => barcode);
  const products = new Map(readDetailedProducts(db, kept).map((product) => [product.barcode, product]));
  const promotions = tillPromotions(db, today);
  return {
    events: changes.map(({ barcode }): ProductFeedEvent => {
      const product = products.get(barcode);
      if (!product) return { operation: 'delete', barcode };
      const promotion_rules = promotions.ofProduct(product);
      return {
        operation: 'upsert',
        barcode,
        product: place.withCosts ? product : withoutCosts(product),
        ...(promotion_rules.length > 0 && { promotion_rules }),
      };
    }),
    offers_included: true,
    next_cursor: place.withCosts || next === 0 ? next : next + firstWithoutCosts,
    has_more: remaining > 0,
    remaining,
    item_count: db.prepare<[], number>('SELECT count(*) FROM products').pluck().get() ?? 0,
  };
}

/** Nobody may take them for products that have none: an editor would store that. */
function withoutCosts(product: DetailedProduct): ProductOfCopy {
  const shown: ProductOfCopy = { ...product };
  for (const name of costFields) delete shown[name];
  return shown;
}

const changesAfter = (db: Database, position: number): number =>
  db.prepare<[number], number>('SELECT count(*) FROM product_feed WHERE position > ?').pluck().get(position) ?? 0;
