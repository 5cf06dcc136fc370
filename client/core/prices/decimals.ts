/** Amounts that must be right to the cent are reckoned in whole numbers, never in binary fractions. */

/** The exact fraction n / d. */
export interface Decimal {
  n: bigint;
  /** Above 0. */
  d: bigint;
}

/** The decimal that the number is written as: 0.1 is one tenth. */
export function exactly(value: number): Decimal {
  const [mantissa = '', exponent = '0'] = String(value).split('e');
  const [whole = '', decimals = ''] = mantissa.split('.');
  const places = decimals.length - Number(exponent);
  const digits = BigInt(whole + decimals);
  return places > 0 ? { n: digits, d: 10n ** BigInt(places) } : { n: digits * 10n ** BigInt(-places), d: 1n };
}

export const plus = (a: Decimal, b: Decimal): Decimal => ({ n: a.n * b.d + b.n * a.d, d: a.d * b.d });
export const times = (a: Decimal, b: Decimal): Decimal => ({ n: a.n * b.n, d: a.d * b.d });

export function over(a: Decimal, b: Decimal): Decimal {
  if (b.n === 0n) throw new Error('不能除以 0');
  const [n, d] = [a.n * b.d, a.d * b.n];
  return d < 0n ? { n: -n, d: -d } : { n, d };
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

/** How many cents it is with 2 decimals, how many hundreds with -2. Halves go away from 0. */
export function unitsOf({ n, d }: Decimal, decimals: number): bigint {
  const power = 10n ** BigInt(Math.abs(decimals));
  const [up, down] = decimals < 0 ? [1n, power] : [power, 1n];
  return n < 0n ? -halfUp(-n * up, d * down) : halfUp(n * up, d * down);
}

export const rounded = (value: Decimal, decimals: number): number => Number(`${unitsOf(value, decimals)}e${-decimals}`);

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
