/*
 * Joins the bundles of a run with its offers, as they are matched to products of the shop, to tell
 * their profit. promotionCombos reads both for the run, and comboOf looks up the articles by code,
 * so a bundle is judged by the products' present retail prices.
 */
import type { Database } from 'better-sqlite3';
import type { PromotionCombo } from '../../../contract/purchase';
import type { Id } from '../../../contract/values';
import { type MatchedOffer, matchedOffers } from './matched-offers';
import { profitClass } from './result-row';
import type { SupplierCombo } from './runs';

type ComboRow = Omit<SupplierCombo, 'items'> & { items: string };

/** What a wholesaler's bundles bring when the shop sells their articles one by one. */
export function promotionCombos(db: Database, runId: Id): PromotionCombo[] {
  const rows = db
    .prepare<[Id], ComboRow>(
      `SELECT c.name, c.description, c.price, c.items FROM price_runs r JOIN price_combos c ON c.run = r.number
       WHERE r.id = ? ORDER BY c.position`,
    )
    .all(runId);
  if (rows.length === 0) return [];
  const offers = new Map(matchedOffers(db, runId).map((offer) => [offer.code, offer]));
  return rows.map((row) => comboOf({ ...row, items: JSON.parse(row.items) }, offers));
}

function comboOf(
  { name, description, price, items }: SupplierCombo,
  offers: Map<string, MatchedOffer>,
): PromotionCombo {
  const found = items.map(({ code, quantity }) => ({ offer: offers.get(code), quantity }));
  const sold = found.map(({ offer, quantity }) => (offer?.retail_price ?? 0) * quantity);
  // An article without a product or a retail price counted as 0 above; one such 0 leaves the
  // bundle without a total, rather than with one that is too low. The length is checked because
  // every() holds for an empty list.
  const isSold = items.length > 0 && sold.every((amount) => amount > 0);
  const total = isSold ? sold.reduce((sum, amount) => sum + amount, 0) : null;
  const profit = total === null ? null : total - price;
  // Articles sold for 300 in a bundle of 240 bring 60, a markup of 0.25. A price of 0 gives no
  // markup, so the status is 未匹配 although the profit is still told.
  const markup = profit === null || price <= 0 ? null : profit / price;
  return {
    status: markup === null ? '未匹配' : profitClass(markup),
    name,
    description,
    note: '供应商没有说明组合里有哪些商品',
    items: found.map(({ offer, quantity }, index) => ({
      name: offer?.name ?? offer?.offered_name ?? items[index]?.code ?? '',
      quantity,
      included: offer !== undefined,
    })),
    purchase_total: price,
    sales_total: total,
    profit,
    markup,
  };
}
