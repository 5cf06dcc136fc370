import type { Database } from 'better-sqlite3';
import { afterTaxPrice } from '../../store/product-records';

/** An offer with the product that the shop sells it as; all of that is null where there is none. */
export interface MatchedOffer {
  position: number;
  code: string;
  ean: string;
  offered_name: string;
  price: number;
  minimum_quantity: number;
  /** A JSON list of price tiers. */
  tiers: string;
  in_stock: 0 | 1 | null;
  url: string;
  page: string;
  /** How its code came to stand for this product; null where it was found by its EAN. */
  bound_by: string | null;
  gid: number | null;
  barcode: string | null;
  name: string | null;
  specification: string | null;
  unit: string | null;
  retail_price: number | null;
  profit_percent: number | null;
  cost_price: number | null;
  total_fee_percent: number | null;
  after_tax_price: number | null;
  stock: number | null;
}

/** Some programs write the leading zero of a code from North America, and others don't. */
const productOfEan = `coalesce(
  (SELECT gid FROM products WHERE barcode = o.ean),
  (SELECT gid FROM products WHERE o.ean <> '' AND barcode IN ('0' || o.ean, ltrim(o.ean, '0')) LIMIT 1))`;

/** A code that was bound says more than an EAN: wholesalers name that of the carton, too. */
const fromOffers = `
  FROM price_runs r CROSS JOIN price_offers o ON o.run = r.number
  LEFT JOIN sku_bindings b ON b.is_primary AND b.supplier = r.supplier AND b.sku = o.code
    AND EXISTS (SELECT 1 FROM products WHERE barcode = b.barcode)
  LEFT JOIN products p ON p.gid = iif(b.id IS NULL, ${productOfEan}, (SELECT gid FROM products WHERE barcode = b.barcode))
  LEFT JOIN units u ON u.code = p.unit_code
  WHERE r.id = ?`;

const selectOffers = `
  SELECT o.position, o.code, o.ean, o.name AS offered_name, o.price, o.minimum_quantity, o.tiers, o.in_stock, o.url, o.page,
    b.origin AS bound_by, p.gid, p.barcode, p.name, CAST(p.specification AS TEXT) AS specification,
    coalesce(u.name, p.unit_code) AS unit, p.retail_price, p.profit_percent, p.cost_price, p.total_fee_percent, p.stock,
    ${afterTaxPrice} AS after_tax_price
  ${fromOffers}`;

export const matchedOffers = (db: Database, runId: string): MatchedOffer[] =>
  db.prepare<[string], MatchedOffer>(`${selectOffers} ORDER BY o.position`).all(runId);

/** In the order of the positions. */
export function matchedOffersAt(db: Database, runId: string, positions: readonly number[]): MatchedOffer[] {
  const offers = db
    .prepare<[string, string], MatchedOffer>(`${selectOffers} AND o.position IN (SELECT value FROM json_each(?))`)
    .all(runId, JSON.stringify(positions));
  const byPosition = new Map(offers.map((offer) => [offer.position, offer]));
  return positions.flatMap((position) => byPosition.get(position) ?? []);
}

interface MatchCounts {
  matched_count: number;
  /** Of these, codes that were bound by a program and that nobody has looked at yet. */
  review_count: number;
  unmatched_count: number;
}

export const confirmedOrigin = 'manual';

/** Of the offers after this position. */
export const countMatches = (db: Database, runId: string, after: number): MatchCounts | undefined =>
  db
    .prepare<[string, string, number], MatchCounts>(
      `SELECT count(p.gid) AS matched_count, count(*) - count(p.gid) AS unmatched_count,
         coalesce(sum(p.gid IS NOT NULL AND b.origin <> ?), 0) AS review_count
       ${fromOffers} AND o.position > ?`,
    )
    .get(confirmedOrigin, runId, after);
