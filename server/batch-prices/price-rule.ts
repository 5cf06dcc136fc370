/*
 * Reckons new purchase and retail prices for one product from a rule that sets them, raises them
 * by a percentage or shifts them by an amount. `applyPriceRule` passes one result through the
 * purchase step and then the retail step, and both write their prices and errors into it. The
 * limits are checked last, on what the two steps left there. Values on the way stay `Decimal`s and
 * become numbers through `rounded`.
 */
import { type Decimal, exactly, over, plus, rounded, times } from '../../client/core/prices/decimals';
import type { RetailRounding } from '../../contract/catalog';
import type { PosProduct } from '../../contract/editor';

export interface PriceRule {
  mode: 'fixed' | 'percent' | 'amount';
  /** Which purchase price `linked` stands for. */
  basis: 'cost' | 'carton' | null;
  /**
   * Null leaves the purchase prices alone, while 0 is a value like another: in `fixed` mode it
   * sets the price to 0.
   */
  linked: number | null;
  retail: number | null;
  rounding: RetailRounding;
}

interface NewPrices {
  cost_price?: number;
  carton_price?: number;
  retail_price?: number;
  unrounded_retail: number;
}

interface RuleResult {
  prices: NewPrices;
  errors: string[];
  warnings: string[];
}

type PresentPrices = Pick<PosProduct, 'cost_price' | 'carton_price' | 'carton_quantity' | 'retail_price'>;

const steps = { none: 0, unit: 1, ten: 10, fifty: 50, hundred: 100 } as const;
const highestPrice = 999_999_999;
const unknownCost = '该商品还没有成本价，进货价格不作调整。';

/** What a rule makes of one product's prices; the carton quantity may change in the same step. */
export function applyPriceRule(rule: PriceRule, product: PresentPrices, cartonQuantity: number): RuleResult {
  const result: RuleResult = { prices: { unrounded_retail: product.retail_price }, errors: [], warnings: [] };
  if (rule.basis && rule.linked !== null) changePurchase(result, rule, rule.linked, product, cartonQuantity);
  if (rule.retail !== null) changeRetail(result, rule, rule.retail, product);
  // A price that the rule left alone counts as 0 here, which passes both limits.
  const { cost_price = 0, carton_price = 0, retail_price = 0 } = result.prices;
  if (Math.min(cost_price, carton_price, retail_price) < 0)
    result.errors.push('调整后的价格低于 0，请改小调整的数值。');
  if (Math.max(cost_price, carton_price, retail_price) > highestPrice)
    result.errors.push('调整后的价格太大，请检查调整的数值。');
  return result;
}

function changePurchase(
  { prices, errors, warnings }: RuleResult,
  rule: PriceRule,
  value: number,
  product: PresentPrices,
  quantity: number,
): void {
  const present = presentPurchase(product, quantity);
  const isSameCarton = quantity === (product.carton_quantity ?? 0);
  if (rule.mode === 'percent' && isSameCarton) {
    // Each rises by itself: a supplier's carton may cost less than its pieces.
    const known = purchasePrices.filter((name) => present[name].n > 0n);
    for (const name of known) prices[name] = rounded(moved(rule, present[name], value), 4);
    if (known.length === 0) warnings.push(unknownCost);
    return;
  }
  const isCarton = rule.basis === 'carton';
  if (isCarton && quantity <= 0) {
    errors.push('该商品没有箱规，无法按整箱价换算成本价。');
    return;
  }
  const [name, other] = isCarton ? (['carton_price', 'cost_price'] as const) : purchasePrices;
  // Without a present price there is nothing to raise or shift. The purchase prices then stay as
  // they are, with a warning and not an error, so the product can still be saved.
  if (rule.mode !== 'fixed' && present[name].n <= 0n) {
    warnings.push(unknownCost);
    return;
  }
  const next = moved(rule, present[name], value);
  prices[name] = rounded(next, 4);
  if (quantity <= 0) return;
  const toOther = (price: Decimal): Decimal => (isCarton ? over : times)(price, exactly(quantity));
  // An amount keeps the two prices as far apart as they were: with 12 in a carton, a cost of 8 and
  // a carton at 90, 0.5 more gives 8.5 and 90 + 6 = 96. If the carton quantity changes, the other
  // price is reckoned anew from the moved one.
  const isMovedToo = rule.mode === 'amount' && isSameCarton;
  prices[other] = rounded(isMovedToo ? plus(present[other], toOther(exactly(value))) : toOther(next), 4);
}

const purchasePrices = ['cost_price', 'carton_price'] as const;

/** A price that nobody knows follows from the other one and what is in a carton now; else it is 0. */
function presentPurchase(
  { cost_price, carton_price, carton_quantity }: PresentPrices,
  newQuantity: number,
): Record<(typeof purchasePrices)[number], Decimal> {
  const [cost, carton] = [exactly(cost_price ?? 0), exactly(carton_price ?? 0)];
  const pieceOf = (quantity: number): Decimal => (quantity > 0 ? over(carton, exactly(quantity)) : exactly(0));
  if (cost.n <= 0n) return { cost_price: pieceOf(newQuantity), carton_price: carton };
  if (carton.n <= 0n) return { cost_price: cost, carton_price: times(cost, exactly(newQuantity)) };
  const piece = pieceOf(carton_quantity ?? 0);
  // A cost of 8.3333 that was reckoned from a carton of 12 for 100 is a twelfth of it, or the next one loses by it.
  return { cost_price: rounded(piece, 4) === cost_price ? piece : cost, carton_price: carton };
}

function changeRetail({ prices, errors }: RuleResult, rule: PriceRule, value: number, product: PresentPrices): void {
  const next = moved(rule, exactly(product.retail_price), value);
  // What somebody types stays as it is typed.
  prices.unrounded_retail = rounded(next, rule.mode === 'fixed' ? 4 : 2);
  const step = rule.mode === 'fixed' ? 0 : steps[rule.rounding];
  // 1234 raised by 10% is 1357.4; with a step of 10 that is 135.74 steps, rounded to 136, so the
  // price is 1360. A step of 0 leaves the price as it is.
  prices.retail_price = step
    ? rounded(over(exactly(prices.unrounded_retail), exactly(step)), 0) * step
    : prices.unrounded_retail;
  if (prices.retail_price === 0 && prices.unrounded_retail > 0)
    errors.push('取整后零售价会变成 0，请选小一些的取整单位。');
}

function moved({ mode }: PriceRule, price: Decimal, value: number): Decimal {
  if (mode === 'fixed') return exactly(value);
  const change = exactly(value);
  // At 10 percent, 200 becomes 200 + 200 × 0.1 = 220; a negative value lowers the price.
  return plus(price, mode === 'percent' ? times(price, over(change, exactly(100))) : change);
}
