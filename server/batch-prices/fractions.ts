/** Prices are reckoned as exact fractions and rounded once, at the end: binary fractions lose a centavo on the way. */
export interface Fraction {
  readonly n: bigint;
  /** Above 0. */
  readonly d: bigint;
}

/** The decimal that the number is written as: 0.1 is one tenth. */
export function fraction(value: number): Fraction {
  const [mantissa = '', exponent = '0'] = String(value).split('e');
  const [whole = '', decimals = ''] = mantissa.split('.');
  const places = decimals.length - Number(exponent);
  const digits = BigInt(whole + decimals);
  return places > 0 ? { n: digits, d: 10n ** BigInt(places) } : { n: digits * 10n ** BigInt(-places), d: 1n };
}

export const plus = (a: Fraction, b: Fraction): Fraction => ({ n: a.n * b.d + b.n * a.d, d: a.d * b.d });

export const times = (a: Fraction, b: Fraction): Fraction => ({ n: a.n * b.n, d: a.d * b.d });

/** `b` is above 0. */
export const over = (a: Fraction, b: Fraction): Fraction => ({ n: a.n * b.d, d: a.d * b.n });

/** The nearest multiple of 10 ** -decimals; halves up, and below 0 away from it. */
export function rounded({ n, d }: Fraction, decimals: number): number {
  const scaled = (n < 0n ? -n : n) * 10n ** BigInt(decimals);
  const whole = (2n * scaled + d) / (2n * d);
  return Number(`${n < 0n ? -whole : whole}e-${decimals}`);
}
