interface Limit {
  allowed: number;
  withinMs: number;
}

const mostKept = 10_000;

/**
 * Counts attempts by who makes them, so that a secret can't be guessed. Each counts before its outcome is known, else any
 * number could be made at the same moment; a right one takes its count away.
 */
export class Attempts {
  private readonly made = new Map<string, number[]>();

  constructor(private readonly limit: Limit) {}

  /** False, and nothing is counted, when there were too many. */
  begin(key: string, now: number): boolean {
    const recent = (this.made.get(key) ?? []).filter((time) => now - time < this.limit.withinMs);
    if (recent.length >= this.limit.allowed) return false;
    // Whoever tries again moves to the end: a flood of invented names pushes out what is older, and never all at once.
    this.made.delete(key);
    this.made.set(key, [...recent, now]);
    const [oldest] = this.made.keys();
    if (this.made.size > mostKept && oldest !== undefined) this.made.delete(oldest);
    return true;
  }

  forget(key: string): void {
    this.made.delete(key);
  }

  takeBackOne(key: string): void {
    this.made.get(key)?.pop();
  }
}
