interface Limit {
  allowed: number;
  withinMs: number;
}

/** Counts failures by who made them, so that a password can't be guessed; success clears the count. */
export class Attempts {
  private readonly failures = new Map<string, number[]>();

  constructor(private readonly limit: Limit) {}

  exhausted(key: string, now: number): boolean {
    return this.recent(key, now).length >= this.limit.allowed;
  }

  note(key: string, now: number): void {
    // A flood of invented names must not fill the memory.
    if (this.failures.size > 10_000) this.failures.clear();
    this.failures.set(key, [...this.recent(key, now), now]);
  }

  forget(key: string): void {
    this.failures.delete(key);
  }

  private recent(key: string, now: number): number[] {
    return (this.failures.get(key) ?? []).filter((time) => now - time < this.limit.withinMs);
  }
}
