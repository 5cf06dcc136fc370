import { usualLimit } from '../../../client/purchase/results-offers/reference-cost';
import type { Id } from '../../../contract/values';
import type { Shop } from '../../shop';
import { storeDay } from '../../store/store-time';
import { resultRuns } from './run-records';

/** How many products the analysis opens with, for the overview. */
export class Opportunities {
  private readonly counted = new Map<Id, { runId: Id; number: number }>();

  constructor(private readonly shop: Shop) {}

  /** The shop's prices change all day: what was counted last is told at once, and counted again for whoever asks next. */
  async of(resourceId: Id, asker: Id): Promise<number> {
    const { stores, readers } = this.shop;
    const now = this.shop.now();
    const db = stores.of(resourceId);
    const [run] = resultRuns(db, now);
    if (!run) return 0;
    const search = { runId: run.id, today: storeDay(now), limit: usualLimit };
    const counting = readers.ask({ path: db.name, asker }, 'purchaseResultsFound', search).then(({ length }) => {
      this.counted.set(resourceId, { runId: run.id, number: length });
      return length;
    });
    // The overview has more to tell than this.
    const counted = counting.catch(() => 0);
    const known = this.counted.get(resourceId);
    return known?.runId === run.id ? known.number : counted;
  }
}
