import type { Cents } from '../contract/values';

/** The cash at one till, as its cashier handles it: whatever the shop says about it has to come to the same. */
export class Drawer {
  /** Handed over since the shift began, without the change. */
  #taken: Cents = 0;
  readonly #earlier: Cents[] = [];

  /** `float` lies in it whenever a shift begins. */
  constructor(readonly float: Cents) {}

  get counted(): Cents {
    return this.float + this.#taken;
  }

  put(cash: Cents, change: Cents): void {
    this.#taken += cash - change;
  }

  /** The shift is over, as far as its cashier knows. */
  empty(): void {
    this.#earlier.push(this.#taken);
    this.#taken = 0;
  }

  /**
   * What the shop expects here. When copies of its data are put back, it may know earlier shifts as open, or not at all:
   * then it counts all that they had taken once more, but never a part of it.
   */
  mayBeExpected(cash: Cents, isShopForgetful: boolean): boolean {
    const sums = isShopForgetful ? sumsOfSome(this.#earlier) : [0];
    return sums.includes(cash - this.counted);
  }
}

const sumsOfSome = ([amount, ...others]: readonly Cents[]): Cents[] =>
  amount === undefined ? [0] : sumsOfSome(others).flatMap((sum) => [sum, sum + amount]);
