import type { StoreAccess } from '../../rights/store-access';
import type { ResultsSearch } from './result-questions';
import type { StoreMetric } from './store-metrics';

interface Page {
  offset: number;
  limit: number;
  metrics: readonly StoreMetric[];
}

const kept = 50;

/** Remembers what each search found when its first page was asked for, so that the next ones fit although prices change. */
export class ResultPages {
  private readonly found = new Map<string, number[]>();

  /** The JSON of the rows. */
  async page(store: StoreAccess, search: ResultsSearch, { offset, limit, metrics }: Page): Promise<Uint8Array> {
    const key = JSON.stringify([store.resourceId, store.accountId, search]);
    const known = offset > 0 ? this.found.get(key) : undefined;
    const found = known ?? this.keep(key, await store.ask('purchaseResultsFound', search));
    const positions = found.slice(offset, offset + limit);
    return store.ask('purchaseResultRows', { runId: search.runId, positions, metrics, today: search.today });
  }

  private keep(key: string, found: number[]): number[] {
    this.found.delete(key);
    this.found.set(key, found);
    const [oldest] = this.found.keys();
    if (this.found.size > kept && oldest) this.found.delete(oldest);
    return found;
  }
}
