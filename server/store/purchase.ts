import type { Database } from 'better-sqlite3';
import { toCents } from '../../client/core/prices/from-cost';
import type { Purchase } from '../../contract/purchase';

/** How a product is bought; null when nobody has said so, which means in pesos. */
export function purchaseOf(db: Database, gid: number): Purchase | null {
  const stored = db.prepare<[number], string | null>('SELECT purchase FROM products WHERE gid = ?').pluck().get(gid);
  return stored ? JSON.parse(stored) : null;
}

interface PesoPrices {
  cost_price?: unknown;
  carton_price?: unknown;
}

const cents = (price: unknown): number => toCents(Number(price ?? 0));

/**
 * New prices in pesos alone end the purchase in dollars: opened again, the product would have the old ones. Whoever sees
 * cents gives back cents, also for a price that has more decimals.
 */
export function endsPurchaseInDollars(values: PesoPrices & { purchase?: unknown }, present: PesoPrices): boolean {
  const isNew = (name: keyof PesoPrices): boolean =>
    values[name] !== undefined && cents(values[name]) !== cents(present[name]);
  return values.purchase === undefined && (isNew('cost_price') || isNew('carton_price'));
}
