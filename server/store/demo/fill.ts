import type { Database } from 'better-sqlite3';
import { readShelves } from './assortment';
import { fillCategories, fillUnits } from './fill-basics';
import { fillProducts } from './fill-products';
import { fillPromotions } from './fill-promotions';
import { fillSales } from './fill-sales';

/**
 * A new store begins with the usual units and categories. With products it is a supermarket with sixty days behind it, or
 * with two years and so many receipts: the same numbers give the same shop, up to its dates.
 */
export function fillNewStore(db: Database, products: number, now: number, receipts?: number): void {
  db.transaction(() => {
    const shelves = readShelves();
    fillUnits(db);
    const places = fillCategories(db, shelves);
    if (products === 0) return;
    fillSales(db, fillProducts(db, shelves, places, products, now), now, receipts);
    fillPromotions(db, now);
    // What was changed last has still its old label on the shelf.
    db.prepare(
      'INSERT INTO waiting_labels (gid) SELECT gid FROM products ORDER BY updated_at DESC, gid LIMIT 30',
    ).run();
  })();
  db.exec('ANALYZE');
}
