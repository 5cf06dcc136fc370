import type { PosProduct } from '../../contract/editor';
import { type Fraction, fraction, over, plus, rounded, times } from './fractions';

export interface PriceRule {
  mode: 'fixed' | 'percent' | 'amount';
  /** Which purchase price `linked` stands for. */
  basis: 'cost' | 'carton' | null;
  linked: number | null;
  retail: number | null;
  rounding: 'none' | 'unit' | 'ten' | 'fifty' | 'hundred';
}

export interface NewPrices {
  cost_price?: number;
  carton_price?: number;
  retail_price?: number;
  unrounded_retail: number;
}

export interface RuleResult {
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
  cartonQuantity: number,
): void {
  const quantity = fraction(cartonQuantity);
  if (rule.mode === 'percent' && (cartonQuantity <= 0 || standApart(product, cartonQuantity))) {
    // Neither price follows from the other, and both rise alike.
    const known = (['cost_price', 'carton_price'] as const).filter((name) => product[name]);
    for (const name of known) prices[name] = rounded(moved(rule, fraction(product[name] ?? 0), value), 4);
    if (known.length === 0) warnings.push(unknownCost);
    return;
  }
  if (cartonQuantity <= 0 && rule.basis === 'carton') {
    errors.push('该商品没有箱规，无法按整箱价换算成本价。');
    return;
  }
  const { price, isCarton } = presentPurchase(rule, product, cartonQuantity);
  if (rule.mode !== 'fixed' && price.n <= 0n) {
    warnings.push(unknownCost);
    return;
  }
  const next = moved(rule, price, value);
  prices.cost_price = rounded(isCarton ? over(next, quantity) : next, 4);
  if (cartonQuantity > 0) prices.carton_price = rounded(isCarton ? next : times(next, quantity), 4);
}

/** Suppliers' lists may have another price for the carton than for its pieces together. */
function standApart({ cost_price, carton_price, carton_quantity }: PresentPrices, newQuantity: number): boolean {
  if (!cost_price || !carton_price || carton_quantity !== newQuantity) return false;
  const pieces = fraction(newQuantity);
  return (
    rounded(over(fraction(carton_price), pieces), 4) !== cost_price &&
    rounded(times(fraction(cost_price), pieces), 4) !== carton_price
  );
}

function presentPurchase(
  { mode, basis }: PriceRule,
  { cost_price, carton_price, carton_quantity }: PresentPrices,
  newQuantity: number,
): { price: Fraction; isCarton: boolean } {
  const [cost, carton] = [fraction(cost_price ?? 0), fraction(carton_price ?? 0)];
  const quantity = fraction(carton_quantity || newQuantity);
  if (basis === 'carton') return { price: carton.n > 0n ? carton : times(cost, quantity), isCarton: true };
  const piece = carton.n > 0n && quantity.n > 0n ? over(carton, quantity) : cost;
  // A cost of 8.3333 that was reckoned from a carton of 12 for 100 rises with the carton, or 110 would become 109.9996.
  const follows = carton.n > 0n && rounded(piece, 4) === cost_price && carton_quantity === newQuantity;
  if (mode === 'percent' && follows) return { price: carton, isCarton: true };
  return { price: cost.n > 0n ? cost : piece, isCarton: false };
}

function changeRetail({ prices, errors }: RuleResult, rule: PriceRule, value: number, product: PresentPrices): void {
  const next = moved(rule, fraction(product.retail_price), value);
  // What somebody types stays as it is typed.
  prices.unrounded_retail = rounded(next, rule.mode === 'fixed' ? 4 : 2);
  const step = rule.mode === 'fixed' ? 0 : steps[rule.rounding];
  prices.retail_price = step
    ? rounded(over(fraction(prices.unrounded_retail), fraction(step)), 0) * step
    : prices.unrounded_retail;
  if (prices.retail_price === 0 && prices.unrounded_retail > 0)
    errors.push('取整后零售价会变成 0，请选小一些的取整单位。');
}

function moved({ mode }: PriceRule, price: Fraction, value: number): Fraction {
  if (mode === 'fixed') return fraction(value);
  const change = fraction(value);
  return plus(price, mode === 'percent' ? times(price, over(change, fraction(100))) : change);
}
