/** Draws from 0 to just below 1, the same again from the same seed: the mulberry32 generator. */
export function chanceOf(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b_79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 0x1_0000_0000;
  };
}

/** `SEED=…` draws the same again: whatever fails says which one it was. */
export function seedOfTest(): number {
  // A page is given its environment where the program says just this.
  const wanted = (import.meta as ImportMeta & { env?: Record<string, string> }).env?.SEED;
  return Number(wanted) || Math.floor(Math.random() * 1_000_000);
}

/** Draws the same again from the same seed. */
export class Chance {
  readonly #next: () => number;

  constructor(seed: number) {
    this.#next = chanceOf(seed);
  }

  /** For somebody else, whose draws don't depend on what is drawn here meanwhile. */
  branch(): Chance {
    return new Chance(this.whole(0, 0xffff_ffff));
  }

  whole(least: number, most: number): number {
    return least + Math.floor(this.#next() * (most - least + 1));
  }

  happens(oneIn: number): boolean {
    return this.whole(1, oneIn) === 1;
  }

  oneOf<Item>(items: readonly Item[]): Item {
    const item = items[this.whole(0, items.length - 1)];
    if (item === undefined) throw new Error('There is nothing to choose from.');
    return item;
  }

  /** About half of them. */
  some<Item>(items: readonly Item[]): Item[] {
    return items.filter(() => this.happens(2));
  }
}
