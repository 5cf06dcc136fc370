/** Amounts that must be right to the cent are reckoned in whole numbers, never in binary fractions. */

/** The exact fraction n / d. */
export interface Decimal {
  n: bigint;
  d: bigint;
}

/** Null for anything but a plain, non-negative decimal. */
export function decimalParts(value: unknown): Decimal | null {
  const [, whole, decimals = ''] = /^(\d+)(?:\.(\d+))?$/.exec(String(value ?? '').trim()) ?? [];
  return whole === undefined ? null : { n: BigInt(whole + decimals), d: 10n ** BigInt(decimals.length) };
}

/** The same for what people enter: at most twelve decimals. */
function promotionDecimalParts(value: unknown): Decimal | null {
  const parts = decimalParts(value);
  return parts && parts.d <= 10n ** 12n ? parts : null;
}

/** The nearest whole number to n / d, halves up. */
export const halfUp = (n: bigint, d: bigint): bigint => (2n * n + d) / (2n * d);

/**
 * Value × multiplier ÷ divisor as a whole number, halves up; with `complement` it is 100 − value, what a discount leaves
 * over. Throws for a value that is no plain decimal.
 */
export function scaleDecimalHalfUp(value: unknown, multiplier: number, divisor = 1, complement = false): number {
  const parts = decimalParts(value);
  if (!parts || (complement && parts.n > 100n * parts.d)) throw new Error('优惠数值不正确');
  const n = complement ? 100n * parts.d - parts.n : parts.n;
  return Number(halfUp(n * BigInt(multiplier), parts.d * BigInt(divisor)));
}

/** Retail less the percentage, to the cent, halves up; null when there is no such price. */
export function promotionDiscountedUnitPrice(retailPrice: unknown, percent: unknown): number | null {
  const retail = promotionDecimalParts(retailPrice);
  const discount = promotionDecimalParts(percent);
  if (!retail || !discount || discount.n > 100n * discount.d) return null;
  // retail × (100 − percent) / 100 × 100 centavos
  const cents = halfUp(retail.n * (100n * discount.d - discount.n), retail.d * discount.d);
  return cents > BigInt(Number.MAX_SAFE_INTEGER) ? null : Number(cents) / 100;
}
