import type { Database } from 'better-sqlite3';
import type { Id } from '../../../contract/values';
import { refusalFor } from '../../requests/errors';
import { openRun } from './run-records';
import {
  beginRun,
  endRun,
  interrupted,
  type RunOutcome,
  type RunSource,
  type SupplierCombo,
  type SupplierOffer,
  storeCombos,
  storeOffers,
} from './runs';

interface OfferPortion {
  offers: readonly SupplierOffer[];
  combos?: readonly SupplierCombo[];
}

/** A wholesaler's website, or a page that the shop added, and how its prices are read. */
export interface PriceSource extends RunSource {
  /**
   * A few hundred offers at a time, and at last how it went. A refusal that it throws is told to people as it stands; what was
   * read until then isn't shown.
   */
  read(signal: AbortSignal): AsyncGenerator<OfferPortion, RunOutcome>;
}

/** Reads prices in the background. */
export class Crawls {
  /** How long the demonstration's websites take for each portion, and how they end; tests set it. */
  readonly demonstration: { pauseMs: number; ending: RunOutcome } = { pauseMs: 400, ending: { status: 'completed' } };
  private readonly running = new Map<Id, Promise<void>>();
  private readonly closing = new AbortController();

  constructor(private readonly now: () => number) {}

  /** Answers the run's id. Who asks while the same is being read gets that run. */
  start(db: Database, source: PriceSource): Id {
    const open = openRun(db, this.now(), source.supplier, source.branch);
    if (open && this.running.has(open.id)) return open.id;
    // It came with a copy of the shop that was restored.
    if (open) endRun(db, open.id, interrupted, this.now());
    const id = beginRun(db, source, this.now());
    const reading = this.read(db, id, source).finally(() => this.running.delete(id));
    this.running.set(id, reading);
    return id;
  }

  /** Settles when nothing more is read for this run. */
  async ended(id: Id): Promise<void> {
    await this.running.get(id);
  }

  /** What is being read ends here, and says so at the next start. */
  async close(): Promise<void> {
    this.closing.abort();
    await Promise.all(this.running.values());
  }

  private async read(db: Database, id: Id, source: PriceSource): Promise<void> {
    try {
      const outcome = await this.store(db, id, source.read(this.closing.signal));
      if (!this.closing.signal.aborted) endRun(db, id, outcome, this.now());
    } catch (error) {
      if (!this.closing.signal.aborted) this.giveUp(db, id, source, error);
    }
  }

  private giveUp(db: Database, id: Id, { supplier }: PriceSource, cause: unknown): void {
    const refusal = refusalFor(cause);
    if (!refusal) console.error(`Reading the prices of ${supplier}:`, cause);
    try {
      endRun(db, id, { status: 'failed', error: refusal?.message ?? '采集中断了，请稍后重试。' }, this.now());
    } catch (error) {
      // The disk is full, or an older copy of the shop was restored meanwhile: the next start of this run begins anew.
      console.error(`Ending the run ${id}:`, error);
    }
  }

  private async store(db: Database, id: Id, portions: ReturnType<PriceSource['read']>): Promise<RunOutcome> {
    try {
      for (;;) {
        const next = await portions.next();
        if (next.done) return next.value;
        if (this.closing.signal.aborted) return { status: 'failed' };
        storeOffers(db, id, next.value.offers);
        storeCombos(db, id, next.value.combos ?? []);
      }
    } finally {
      // Whoever is stopped in the middle gives back what he holds.
      await portions.return({ status: 'failed' });
    }
  }
}
