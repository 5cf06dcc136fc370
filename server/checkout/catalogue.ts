/*
 * Puts together the catalogue for a till: the products from one query, each with its own offers
 * for the day, and the offers on whole purchases once beside them. The columns are listed one by
 * one, so a new column of `products` reaches no till until it's added here.
 */
import type { Database } from 'better-sqlite3';
import type { CheckoutCatalog, CheckoutCatalogProduct } from '../../contract/checkout';
import type { Day, Id } from '../../contract/values';
import { tillPromotions } from '../store/promotions';

export interface CatalogueInput {
  storeId: Id;
  today: Day;
  /** Only these. */
  barcodes?: readonly string[];
}

/**
 * These two are read only to work out the quantity offer; they're taken off again before the
 * product is sent.
 */
interface ProductRow extends Omit<CheckoutCatalogProduct, 'promotion_rules' | 'checkout_details_complete'> {
  promotion_start_quantity: number | null;
  promotion_price: number | null;
}

/** All that the shop has, with the offers on it. */
export function checkoutCatalogue(db: Database, { storeId, today, barcodes }: CatalogueInput): CheckoutCatalog {
  // The barcodes travel as one JSON parameter, however many there are; an empty array matches
  // nothing, and only a missing one drops the condition. A unit code without a row in `units` is
  // shown as the code itself.
  const rows = db
    .prepare<string[], ProductRow>(
      `SELECT p.barcode, p.name, CAST(p.specification AS TEXT) AS specification, coalesce(u.name, p.unit_code) AS unit,
         p.retail_price, p.updated_at AS source_updated_at, p.promotion_start_quantity, p.promotion_price
       FROM products p LEFT JOIN units u ON u.code = p.unit_code
       ${barcodes ? 'WHERE p.barcode IN (SELECT value FROM json_each(?))' : ''} ORDER BY p.gid`,
    )
    .all(...(barcodes ? [JSON.stringify(barcodes)] : []));
  const promotions = tillPromotions(db, today);
  // `product_count` counts the whole table even when barcodes narrowed the rows.
  return {
    store_id: storeId,
    product_count: db.prepare<[], number>('SELECT count(*) FROM products').pluck().get() ?? 0,
    source: 'server',
    products: rows.map(({ promotion_start_quantity, promotion_price, ...product }) => ({
      ...product,
      promotion_rules: promotions.ofProduct({
        barcode: product.barcode,
        promotion_start_quantity,
        promotion_price,
      }),
      checkout_details_complete: true,
    })),
    purchase_rules: promotions.onPurchases,
  };
}
