/*
 * Calculates new purchase and retail prices for one product from a rule, without storing anything.
 * Cost and carton price move together through the carton quantity, and the retail price moves by
 * itself. Problems come back as messages beside the prices, so a caller must look at `errors`
 * before using them.
 */
import type { PosProduct } from '../../contract/editor';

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
  /**
   * Stays the current retail price when the rule sets none.
   */
  unrounded_retail: number;
  errors: string[];
}

const steps = { none: 0, unit: 1, ten: 10, fifty: 50, hundred: 100 } as const;
/**
 * Moves the decimal point in the text, since multiplying loses halves: 1.005 to two decimals gives
 * 1.01, while 1.005 * 100 falls just below 100.5.
 */
const round = (value: number, decimals: number): number =>
  Number(`${Math.round(Number(`${value}e${decimals}`))}e-${decimals}`);

/** What a rule makes of one product's prices; the carton quantity may change in the same step. */
export function applyPriceRule(
  rule: PriceRule,
  product: Pick<PosProduct, 'cost_price' | 'carton_price' | 'retail_price'>,
  cartonQuantity: number,
): NewPrices {
  const errors: string[] = [];
  const cost = product.cost_price ?? 0;
  const moved = (price: number, value: number): number => {
    if (rule.mode === 'fixed') return value;
    return rule.mode === 'percent' ? price * (1 + value / 100) : price + value;
  };
  const prices: NewPrices = { unrounded_retail: product.retail_price, errors };
  if (rule.basis === 'cost' && rule.linked !== null) {
    prices.cost_price = round(moved(cost, rule.linked), 4);
    if (cartonQuantity > 0) prices.carton_price = round(prices.cost_price * cartonQuantity, 4);
  }
  if (rule.basis === 'carton' && rule.linked !== null) {
    if (cartonQuantity > 0) {
      // A carton price of 0 or null is replaced by cost times quantity, so a percentage has
      // something to work on: 100 * 12 = 1200.
      const carton = product.carton_price || cost * cartonQuantity;
      prices.carton_price = round(moved(carton, rule.linked), 4);
      prices.cost_price = round(prices.carton_price / cartonQuantity, 4);
    } else errors.push('该商品没有箱规，无法按整箱价换算成本价。');
  }
  if (rule.retail !== null) {
    prices.unrounded_retail = round(moved(product.retail_price, rule.retail), 2);
    // A step of 0 means no rounding, as for any fixed price. Otherwise 2198.9 in steps of 50 is
    // 43.978, rounded to 44, so 2200.
    const step = rule.mode === 'fixed' ? 0 : steps[rule.rounding];
    prices.retail_price = step ? Math.round(prices.unrounded_retail / step) * step : prices.unrounded_retail;
  }
  // Undefined prices weren't touched by the rule. It stops at the first one out of range, so the
  // message appears once; 0 is still allowed.
  for (const price of [prices.cost_price, prices.carton_price, prices.retail_price])
    if (price !== undefined && (price < 0 || price > 999_999_999)) {
      errors.push('调整后的价格超出范围。');
      break;
    }
  return prices;
}
