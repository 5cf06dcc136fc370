import type { PromotionRule, PromotionTier } from '../../../contract/promotions';
import { round2 } from '../../ui/numbers/argentine-numbers';
import { createTierRows, type TierReader } from '../tiers/rows';
import { applyTiersToAll } from './apply-to-all';
import type { TermsByProduct } from './by-product';

/** From so many pieces on a percentage is taken off, or so many cost a price together. */
export function tierTerms(type: 'quantity_discount' | 'quantity_price'): TermsByProduct<TierReader> {
  return {
    addFields: ({ element, keys, retailPrice }, rule) =>
      createTierRows(element, type, rule && tiersToEdit(rule), keys, true, retailPrice),
    contentOf: (barcode, tiers, all) => ({ type, barcode, tiers, product_tiers: { ...all } }),
    ...(type === 'quantity_discount' && { applyToAll: applyTiersToAll }),
  };
}

/** Prices are typed and kept for the whole tier, but other programs have kept some for one piece. */
export function tiersToEdit({ type, price_mode, tiers = [] }: PromotionRule): PromotionTier[] {
  if (type !== 'quantity_price') return tiers;
  return tiers.map(({ quantity, unit_price, total_price }) => {
    const price = total_price ?? unit_price ?? 0;
    return { quantity, unit_price: price_mode === 'tier_total' ? price : round2(price * quantity) };
  });
}
