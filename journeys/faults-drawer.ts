import type { Cents } from '../contract/values';

/** The cash at one till, as its cashier handles it: whatever the shop says about it has to come to the same. */
export class Drawer {
  /** Handed over since the shift began, without the change. */
  #taken: Cents = 0;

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
    this.#taken = 0;
  }
}
