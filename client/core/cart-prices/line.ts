import type { PromotionRule, PromotionTier } from '../../../contract/promotions';
import { scaleDecimalHalfUp } from '../prices/decimals';
import { dateTimeParts, isInForce, isNumberedQuantityDiscount, type MomentParts } from './in-force';
import { quantityTotalMinor, type TierLine } from './quantity-tiers';

/** What one line of the cart costs under the offers of its own product. All amounts are whole cents. */

/** What pricing needs to know of a line in the cart. */
export interface CartLine extends TierLine {
  /**
   * Those that name the product, then the offers on the whole order: the first is shown while none lowers the price. The
   * product's own quantity price (`promotion_start_quantity`, `promotion_price`) is one more rule, a `quantity_price`
   * without `price_mode` whose only tier has the price of one piece.
   */
  readonly promotion_rules?: readonly PromotionRule[];
}

type DescribedRule = PromotionRule & { description: string };

export interface LinePricing {
  original: number;
  total: number;
  discount: number;
  /** The offer that lowers the price. */
  applied: DescribedRule | null;
  /** The best offer that the product has, whether or not the customer takes enough for it. */
  offer: DescribedRule | null;
}

/** Hears of a rule that can't be priced. It is left out, so that a faulty rule never keeps a customer from paying. */
export type LeftOut = (rule: PromotionRule) => void;

/** Offers that look at more than one line; they leave the price of a line by itself as it is. */
export const actsOnCart = ({ type }: PromotionRule): boolean =>
  type === 'bound' || type === 'order_total' || type === 'mixed_quantity_price';

export const described = (rule: PromotionRule): DescribedRule => ({
  ...rule,
  description: rule.description || rule.name || '促销优惠',
});

export const piecesOf = ({ quantity }: TierLine): number => Math.max(1, Number(quantity) || 0);
export const unitPriceOf = ({ unit_price_cents }: TierLine): number => Math.max(0, Number(unit_price_cents) || 0);

/** The result of pricing under a rule; null when the rule doesn't allow it. */
export function attempt<Result>(rule: PromotionRule, price: () => Result, leftOut?: LeftOut): Result | null {
  try {
    return price();
  } catch {
    leftOut?.(rule);
    return null;
  }
}

/** The price of one piece that a tier sets for all pieces of the line. */
export function tierUnitPriceCents(rule: PromotionRule, tier: PromotionTier, unit: number): number {
  if (rule.type === 'quantity_price') {
    const price = String(tier.unit_price ?? '').trim();
    return price && Number(price) >= 0 ? scaleDecimalHalfUp(price, 100) : unit;
  }
  const percent = Math.min(100, Math.max(0, Number(tier.discount_percent) || 0));
  return isNumberedQuantityDiscount(rule)
    ? 100 * scaleDecimalHalfUp(percent, unit, 10_000, true)
    : scaleDecimalHalfUp(percent, unit, 100, true);
}

/** The largest tier that the line reaches; of two alike the later. */
function reachedTier(tiers: readonly PromotionTier[], pieces: number): PromotionTier | null {
  let reached: PromotionTier | null = null;
  for (const tier of tiers) {
    const quantity = Number(tier.quantity);
    if (quantity > 0 && quantity <= pieces && quantity >= Number(reached?.quantity ?? 0)) reached = tier;
  }
  return reached;
}

function totalUnder(rule: PromotionRule, pieces: number, unit: number): number {
  const original = unit * pieces;
  const { type, tiers = [] } = rule;
  if (type === 'buy_get') {
    const gift = Math.max(0, Number(rule.gift_quantity) || 0);
    const set = gift + Math.max(0, Number(rule.buy_quantity) || 0);
    return set ? original - Math.floor(pieces / set) * gift * unit : original;
  }
  if (type === 'quantity_price' && rule.price_mode === 'tier_total') {
    return Math.min(original, quantityTotalMinor(pieces, unit, tiers));
  }
  if (type === 'quantity_price' || type === 'quantity_discount') {
    const tier = reachedTier(tiers, pieces);
    return tier ? Math.min(original, tierUnitPriceCents(rule, tier, unit) * pieces) : original;
  }
  return original;
}

/** Half a gift would leave half a cent. */
function wholeCents(amount: number): number {
  if (!Number.isSafeInteger(amount)) throw new Error('优惠数值不正确');
  return amount;
}

export function priceLine(line: CartLine, moment: MomentParts, leftOut?: LeftOut): LinePricing {
  const [pieces, unit] = [piecesOf(line), unitPriceOf(line)];
  const original = unit * pieces;
  let total = original;
  let offer: PromotionRule | null = null;
  for (const rule of line.promotion_rules ?? []) {
    // Every product carries the shop's offers on the order: looking at each would take longer than all the rest.
    if (offer && actsOnCart(rule)) continue;
    const price = (): number | null => (isInForce(rule, moment) ? wholeCents(totalUnder(rule, pieces, unit)) : null);
    const under = attempt(rule, price, leftOut);
    if (under === null || (offer && under >= total)) continue;
    [total, offer] = [under, rule];
  }
  const shown = offer && described(offer);
  return { original, total, discount: original - total, applied: total < original ? shown : null, offer: shown };
}

/** The line by itself; offers on several lines and on the whole order are left to `cartPricing`. */
export const calculateLinePromotion = (line: CartLine, moment = new Date(), leftOut?: LeftOut): LinePricing =>
  priceLine(line, dateTimeParts(moment), leftOut);
