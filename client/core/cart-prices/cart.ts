import type { PromotionRule, PromotionType } from '../../../contract/promotions';
import { applyBoundPairs, applyMixedQuantities, applyOrderTotal, type CartPlace } from './cart-rules';
import { dateTimeParts, isInForce, type MomentParts } from './in-force';
import { actsOnCart, attempt, type CartLine, type LeftOut, type LinePricing, piecesOf, priceLine } from './line';

export interface CartTotals {
  /** Pieces. */
  quantity: number;
  subtotal: number;
  discount: number;
  total: number;
}

/**
 * What each line costs at a moment: under the best offer of its product, then under those on several lines, then under
 * the one on the whole order. `leftOut` hears of every rule that can't be priced, at each call: tell the cashier once.
 */
export function cartPricing<Line extends CartLine>(
  lines: readonly Line[],
  moment = new Date(),
  leftOut?: LeftOut,
): Map<Line, LinePricing> {
  const now = dateTimeParts(moment);
  const pricing = new Map(lines.map((line) => [line, priceLine(line, now, leftOut)]));
  const places: CartPlace[] = [];
  const free = new Map<string, number>();
  for (const [line, price] of pricing) {
    // What has no barcode or a price of its own label takes part in nothing.
    if (!line.barcode || line.scale_barcode) continue;
    places.push({ line, pricing: price, isPaired: false });
    free.set(line.barcode, (free.get(line.barcode) ?? 0) + piecesOf(line));
  }
  const rules = cartRules(places, now);
  const of = (type: PromotionType): PromotionRule[] => rules.filter((rule) => rule.type === type);
  applyMixedQuantities(places, free, of('mixed_quantity_price'), leftOut);
  applyBoundPairs(places, free, of('bound'), leftOut);
  applyOrderTotal(places, of('order_total'), leftOut);
  return pricing;
}

/** Those in force, each once, by id. Products carry copies; that of the product added last is the newest. */
function cartRules(places: readonly CartPlace[], now: MomentParts): PromotionRule[] {
  const rules = new Map<string, PromotionRule>();
  for (const { line } of places.toReversed()) {
    for (const rule of line.promotion_rules?.toReversed() ?? []) {
      if (!rule.id || !actsOnCart(rule) || rules.has(String(rule.id))) continue;
      if (attempt(rule, () => isInForce(rule, now))) rules.set(String(rule.id), rule);
    }
  }
  return [...rules].sort(([a], [b]) => (a < b ? -1 : 1)).map(([, rule]) => rule);
}

export function cartTotals<Line extends CartLine>(
  lines: readonly Line[],
  moment = new Date(),
  pricing: ReadonlyMap<Line, LinePricing> = cartPricing(lines, moment),
): CartTotals {
  const totals: CartTotals = { quantity: 0, subtotal: 0, discount: 0, total: 0 };
  for (const line of lines) totals.quantity += piecesOf(line);
  for (const { original, discount, total } of pricing.values()) {
    totals.subtotal += original;
    totals.discount += discount;
    totals.total += total;
  }
  return totals;
}
