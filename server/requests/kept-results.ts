import type { Id } from '../../contract/values';

/** For whom something was read, and in which store. */
export interface Asked {
  accountId: Id;
  resourceId: Id;
}

interface KeptLimits {
  ms: number;
  /** A person looks at one; another page or device may have the others. */
  mostForAccount: number;
}

/**
 * What was shown to somebody, as it was then. It is kept for a time, or until newer results of the same account take its
 * place; a server that starts anew has none.
 */
export class KeptResults<Result extends Asked> {
  private readonly kept = new Map<Id, { result: Result; until: number }>();

  constructor(private readonly limits: KeptLimits) {}

  keep(id: Id, result: Result, now: number): void {
    for (const [known, { until }] of this.kept) if (until < now) this.kept.delete(known);
    const own = [...this.kept].filter(([, { result: other }]) => other.accountId === result.accountId);
    for (const [known] of own.slice(0, Math.max(0, own.length + 1 - this.limits.mostForAccount)))
      this.kept.delete(known);
    this.kept.set(id, { result, until: now + this.limits.ms });
  }

  /** Only to whom it was shown, for the same store. */
  find(id: Id, { accountId, resourceId }: Asked, now: number): Result | undefined {
    const { result, until = 0 } = this.kept.get(id) ?? {};
    const isTheirs = result?.accountId === accountId && result.resourceId === resourceId;
    return isTheirs && until >= now ? result : undefined;
  }

  forget(id: Id): void {
    this.kept.delete(id);
  }
}
