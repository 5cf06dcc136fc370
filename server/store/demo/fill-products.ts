/*
 * Writes the products with their price history, stock changes and supplier links, and returns what
 * the sales need to know of each. For each article the product row goes in first, then the rows
 * that refer to its gid. One Random is shared by the descriptions, dates, history and links, so an
 * added or moved draw changes what comes after it. The two writers are made once, before the first
 * product, because they prepare their statements and one of them also fills the suppliers.
 */
import type { Database, Statement } from 'better-sqlite3';
import { addDays, dayMs, instantOf, storeDay } from '../store-time';
import { Barcodes, demandFor, describe, tens } from './articles-as-products';
import { type Article, articles, type Shelf } from './assortment';
import { fillSuppliers, type SectionPlaces } from './fill-basics';
import { Random } from './random';

/** What the sales need to know of a product. */
export interface StockedProduct {
  gid: number;
  barcode: string;
  name: string;
  categoryId: number;
  loose: boolean;
  /** How often it is bought, compared with the others. */
  demand: number;
  price: number;
  cost: number;
  /** Before this day the price was another one. */
  priceSince: string;
  earlierPrice: number;
}

export function fillProducts(
  db: Database,
  shelves: readonly Shelf[],
  places: SectionPlaces,
  count: number,
  now: number,
): StockedProduct[] {
  const random = new Random(4820);
  const barcodes = new Barcodes();
  const addHistory = historyWriter(db, random, now);
  const addSuppliers = supplierWriter(db, random);
  let addProduct: Statement | undefined;
  return [...articles(shelves, count)].map((article, index) => {
    const place = places.get(article.section);
    const described = describe(article, random);
    const product = {
      gid: index + 1,
      barcode: barcodes.next(article),
      category_id: place?.categoryId ?? null,
      subcategory_id: place?.id ?? null,
      updated_at: lastChange(random, now),
      ...described,
    };
    // The columns come from the first product, and the statement is reused. Each later product
    // must have the same keys: a missing one makes the insert fail, an additional one is not
    // stored.
    addProduct ??= insertion(db, Object.keys(product));
    addProduct.run(product);
    addHistory(product);
    addSuppliers(product.gid, article.shelf);
    return {
      gid: product.gid,
      barcode: product.barcode,
      name: product.name,
      categoryId: place?.categoryId ?? 0,
      loose: article.kind.loose,
      demand: demandFor(article, product.retail_price) * random.between(0.6, 1.4),
      price: product.retail_price,
      cost: product.cost_price,
      priceSince: product.updated_at.slice(0, 10),
      earlierPrice: product.last_price,
    };
  });
}

const insertion = (db: Database, columns: readonly string[]): Statement =>
  db.prepare(`INSERT INTO products (${columns.join(', ')}) VALUES (${columns.map((name) => `@${name}`).join(', ')})`);

/** In opening hours of the last months, most of them lately, as in a shop that is at work. */
function lastChange(random: Random, now: number): string {
  // Squaring favours recent days: a draw of 0.5 goes back 30 days, not 60.
  const day = addDays(storeDay(now), -Math.floor(random.next() ** 2 * 120));
  const at = instantOf(day, random.whole(8 * 60 + 30, 20 * 60)) + random.whole(0, 59_999);
  // A time still to come today moves to the day before: at ten in the morning, a drawn 15:00
  // becomes yesterday's.
  return new Date(at < now ? at : at - dayMs).toISOString();
}

interface PricedProduct {
  gid: number;
  last_price: number;
  carton_quantity: number;
  updated_at: string;
}

/**
 * The numbers are cartons, and negative ones take stock away. A reason listed several times is
 * drawn more often.
 */
const stockReasons = [
  ['进货', 4],
  ['进货', 2],
  ['进货', 1],
  ['顾客退货', 0.5],
  ['别的店调过来', 1],
  ['拆包损耗', -0.5],
  ['活动免费送人', -0.5],
] as const;

/** Earlier prices, each lower than the next, and now and then a change of the stock. */
function historyWriter(db: Database, random: Random, now: number): (product: PricedProduct) => void {
  const addPrice = db.prepare('INSERT INTO price_history (gid, changed_at, retail_price) VALUES (?, ?, ?)');
  const addStockChange = db.prepare(`
    INSERT INTO inventory_changes (gid, changed_at, delta, reason, operator_name, device_name) VALUES (?, ?, ?, ?, ?, ?)`);
  return ({ gid, last_price, carton_quantity, updated_at }) => {
    // Goes backwards in time from the last change, which gets last_price itself. Dividing gives
    // the older price: 1100 / 1.1 = 1000, dated 14 to 45 days earlier.
    let price = last_price;
    let at = Date.parse(updated_at);
    for (let change = random.whole(1, 4); change > 0; change--) {
      addPrice.run(gid, new Date(at).toISOString(), price);
      price = tens(price / random.between(1.03, 1.1));
      at -= random.whole(14, 45) * dayMs + random.whole(0, 3_600_000);
    }
    // The price history is already written here; only the stock change is left out.
    if (random.chance(0.3)) return;
    const [reason, cartons] = random.of(stockReasons);
    const changedAt = new Date(now - random.whole(1, 85) * dayMs - random.whole(0, 36_000_000)).toISOString();
    const people = [random.of(['陈永兴', '林梅']), random.of(['CAJA-CENTRAL', '店长手机', '理货手持机'])];
    // Half a carton of 12 lost gives -6. A carton quantity of zero counts as 5. `people` fills the
    // operator and the device, in that order.
    addStockChange.run(gid, changedAt, cartons * (carton_quantity || 5), reason, ...people);
  };
}

/**
 * Calling this inserts the suppliers, so it must happen just once for a database; the function it
 * returns only adds links.
 */
function supplierWriter(db: Database, random: Random): (gid: number, shelf: Article['shelf']) => void {
  const suppliers = fillSuppliers(db);
  const add = db.prepare('INSERT OR IGNORE INTO product_suppliers (gid, supplier_id, item_code) VALUES (?, ?, ?)');
  return (gid, shelf) => {
    const offering = suppliers.get(shelf.name) ?? [];
    // Two draws may hit the same supplier; OR IGNORE lets such a repeat pass where the table takes
    // a pair only once. A shelf without suppliers gets no link.
    for (let links = random.chance(0.12) ? 2 : 1; links > 0 && offering.length > 0; links--)
      add.run(gid, random.of(offering), `${random.of(['A', 'B', 'C', 'K'])}${String(gid * 7).padStart(5, '0')}`);
  };
}
