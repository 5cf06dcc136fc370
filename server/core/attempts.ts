import { Refusal } from '../requests/errors';

interface Limit {
  allowed: number;
  withinMs: number;
}

interface Followed<Result> {
  now: () => number;
  attempt: () => Promise<Result>;
  /** In its place, when too many have failed. */
  refuse: () => Promise<Result>;
}

interface UnderWay {
  count: number;
  waiting: (() => void)[];
}

const mostKept = 10_000;

/** Counts attempts by who makes them, so that a secret can't be guessed. */
export class Attempts {
  private readonly made = new Map<string, number[]>();
  private readonly underWay = new Map<string, UnderWay>();

  constructor(private readonly limit: Limit) {}

  /** False, and nothing is counted, when there were too many. */
  begin(key: string, now: number): boolean {
    const recent = this.recent(key, now);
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

  /**
   * An attempt that takes time, and counts if it fails. No more are under way than may still fail, or any number could be made
   * at the same moment; whoever comes then waits, for people who all know their passwords arrive at once too.
   */
  async follow<Result>(key: string, { now, attempt, refuse }: Followed<Result>): Promise<Result> {
    for (;;) {
      const failed = this.recent(key, now()).length;
      if (failed >= this.limit.allowed) return refuse();
      const others = this.underWay.get(key);
      if (!others || failed + others.count < this.limit.allowed) break;
      await new Promise<void>((goOn) => others.waiting.push(goOn));
    }
    const underWay = this.underWay.get(key) ?? { count: 0, waiting: [] };
    this.underWay.set(key, underWay);
    underWay.count += 1;
    try {
      return await attempt();
    } catch (error) {
      // Whom another limit stopped has tried nothing.
      if (!(error instanceof Refusal && error.status === 429)) this.begin(key, now());
      throw error;
    } finally {
      underWay.count -= 1;
      if (underWay.count === 0) this.underWay.delete(key);
      for (const goOn of underWay.waiting.splice(0)) goOn();
    }
  }

  private recent(key: string, now: number): number[] {
    return (this.made.get(key) ?? []).filter((time) => now - time < this.limit.withinMs);
  }
}
