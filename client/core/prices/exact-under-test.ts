type Amount = Fraction | bigint | number | string;

/**
 * Exact fractions, slow and without surprises: prices are held against what they give. Nothing is rounded before
 * somebody asks for it.
 */
export class Fraction {
  readonly #n: bigint;
  /** Above 0. */
  readonly #d: bigint;

  private constructor(n: bigint, d: bigint) {
    if (d === 0n) throw new Error('Nothing can be divided by 0.');
    [this.#n, this.#d] = d < 0n ? [-n, -d] : [n, d];
  }

  /** A number counts as the decimal that it is written as: 0.1 is one tenth. */
  static of(value: Amount): Fraction {
    if (value instanceof Fraction) return value;
    const [, sign, whole, decimals = ''] = /^(-?)(\d+)(?:\.(\d+))?$/.exec(String(value)) ?? [];
    if (whole === undefined) throw new Error(`"${value}" is no plain decimal.`);
    const n = BigInt(whole + decimals);
    return new Fraction(sign ? -n : n, 10n ** BigInt(decimals.length));
  }

  plus(other: Amount): Fraction {
    const { n, d } = Fraction.#parts(other);
    return new Fraction(this.#n * d + n * this.#d, this.#d * d);
  }

  minus(other: Amount): Fraction {
    return this.plus(Fraction.of(other).times(-1));
  }

  times(other: Amount): Fraction {
    const { n, d } = Fraction.#parts(other);
    return new Fraction(this.#n * n, this.#d * d);
  }

  over(other: Amount): Fraction {
    const { n, d } = Fraction.#parts(other);
    return new Fraction(this.#n * d, this.#d * n);
  }

  /** Below 0 when this is the smaller one. */
  compare(other: Amount): number {
    const { n, d } = Fraction.#parts(other);
    const difference = this.#n * d - n * this.#d;
    return difference < 0n ? -1 : Number(difference > 0n);
  }

  roundDown(): bigint {
    const quotient = this.#n / this.#d;
    return this.#n < 0n && quotient * this.#d !== this.#n ? quotient - 1n : quotient;
  }

  /** To the nearest whole number, halves up. */
  roundHalfUp(): bigint {
    return this.plus('0.5').roundDown();
  }

  static #parts(value: Amount): { n: bigint; d: bigint } {
    const fraction = Fraction.of(value);
    return { n: fraction.#n, d: fraction.#d };
  }
}
