/** Chance that can be repeated: the same seed gives the same shop. */
export class Random {
  constructor(private state: number) {}

  /** From 0 up to 1. */
  next(): number {
    // The sum is cut to 32 bits, so the state wraps around instead of losing digits as it grows.
    this.state = (this.state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(this.state ^ (this.state >>> 15), 1 | this.state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    // Made unsigned before the division; a negative number would fall below 0.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  }

  between(low: number, high: number): number {
    return low + this.next() * (high - low);
  }

  /**
   * Both ends can come up: whole(1, 3) rounds down a number from 1 to just below 4.
   */
  whole(low: number, high: number): number {
    return Math.floor(this.between(low, high + 1));
  }

  chance(share: number): boolean {
    return this.next() < share;
  }

  of<Choice>(choices: readonly Choice[]): Choice {
    const choice = choices[Math.floor(this.next() * choices.length)];
    if (choice === undefined) throw new RangeError('There is nothing to choose from.');
    return choice;
  }
}

/** Draws places of a list by their weight. */
export class Lottery {
  private readonly sums: Float64Array;

  constructor(weights: readonly number[]) {
    this.sums = new Float64Array(weights.length);
    let sum = 0;
    for (const [index, weight] of weights.entries()) {
      sum += weight;
      this.sums[index] = sum;
    }
  }

  /**
   * Weights 2, 0, 3 have the sums 2, 2, 5: 1.9 draws place 0 and 2 draws place 2, so the zero
   * weight is passed over. An empty list gives 0.
   */
  draw(random: Random): number {
    const drawn = random.next() * (this.sums.at(-1) ?? 0);
    let low = 0;
    let high = this.sums.length - 1;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((this.sums[middle] ?? 0) <= drawn) low = middle + 1;
      else high = middle;
    }
    return low;
  }
}
