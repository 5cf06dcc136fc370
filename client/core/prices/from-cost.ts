import { exactAmount, round2 } from '../../ui/numbers/argentine-numbers';

/** The prices that follow from what a product costs. Each place has its own rounding. */

export type Rounding = (price: number) => number;

export const toCents: Rounding = round2;
export const toPesos: Rounding = Math.round;
export const toTens: Rounding = (price) => Math.round(price / 10) * 10;
export const toTensButSmallToCents: Rounding = (price) => (price < 10 ? toCents(price) : toTens(price));

/** Null when one of the numbers is missing. */
function withPercent(amount: number | null, percent: number | null, round: Rounding): number | null {
  if (amount === null || percent === null) return null;
  const price = round(exactAmount(amount * (1 + percent / 100)));
  return Number.isFinite(price) ? price : null;
}

/** 税后价 */
export function afterTaxPrice(cost: number | null, feePercent: number | null, round: Rounding): number | null {
  return withPercent(cost, feePercent, round);
}

/** 建议售价 */
export function suggestedPrice(afterTax: number | null, profitPercent: number | null, round: Rounding): number | null {
  return withPercent(afterTax, profitPercent, round);
}
