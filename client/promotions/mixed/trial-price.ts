import type { PromotionTier } from '../../../contract/promotions';
import { calculate } from '../../core/cart-prices/quantity-tiers';

interface TrialPrice {
  /** In pesos, as the till charges it. */
  total: number;
  /** "3件×2＋1件原价" */
  parts: string;
}

/** What so many pieces cost that have the same regular price; fails with a message for the user. */
export function trialPrice(pieces: number, tiers: readonly PromotionTier[], regularPrice: number): TrialPrice {
  const prices = tiers.map(({ quantity, total_price = 0 }) => ({ quantity, total_price }));
  const { groups, remainder, total_cents } = calculate(pieces, prices, regularPrice);
  const regularCents = Math.round(regularPrice * 100) * pieces;
  // The till charges an offer only where the customer gains by it.
  if (total_cents >= regularCents) return { total: regularCents / 100, parts: `${pieces}件原价` };
  const parts = groups.map(({ quantity, count }) => `${quantity}件×${count}`);
  if (remainder > 0) parts.push(`${remainder}件原价`);
  return { total: total_cents / 100, parts: parts.join('＋') };
}
