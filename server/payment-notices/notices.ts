import type { Database } from 'better-sqlite3';
import type { Day, Id } from '../../contract/values';
import { storeDay } from '../store/store-time';
import type { DemonstrationProvider } from './demonstration/provider';
import { readingState, saveReading } from './records/book';

/** Both included. */
interface Days {
  first: Day;
  last: Day;
}

/** Reads the provider's records in the background, and lets those know who wait for changes. */
export class PaymentNotices {
  private readonly waiting = new Map<Id, Set<() => void>>();
  private readonly reading = new Map<Id, { days: Days; timer: NodeJS.Timeout }>();

  constructor(
    readonly provider: DemonstrationProvider,
    private readonly now: () => number,
  ) {}

  isReading(resourceId: Id): boolean {
    return this.reading.has(resourceId);
  }

  /** Settles after a change, at the end of the time, or when the signal says so. */
  wait(resourceId: Id, ms: number, signal: AbortSignal): Promise<void> {
    return new Promise((resolve) => {
      const waiting = this.waiting.get(resourceId) ?? new Set();
      this.waiting.set(resourceId, waiting);
      const end = (): void => {
        clearTimeout(timer);
        signal.removeEventListener('abort', end);
        waiting.delete(end);
        resolve();
      };
      const timer = setTimeout(end, ms);
      waiting.add(end);
      signal.addEventListener('abort', end);
      if (signal.aborted) end();
    });
  }

  tell(resourceId: Id): void {
    for (const end of [...(this.waiting.get(resourceId) ?? [])]) end();
  }

  /** Days that are asked for while others are being read are read with them. */
  read(resourceId: Id, db: Database, { first, last }: Days): void {
    const running = this.reading.get(resourceId);
    if (running) {
      running.days = span(running.days, { first, last });
      return;
    }
    const timer = setTimeout(() => this.finish(resourceId, db), this.provider.pauseMs);
    this.reading.set(resourceId, { days: { first, last }, timer });
  }

  /** What has come in since the last look. A page that waits for payments has it looked for. */
  lookForNew(resourceId: Id, db: Database): void {
    const isNew = db.transaction(() => this.provider.readInto(db, this.now()) > 0)();
    if (isNew) this.tell(resourceId);
  }

  close(): void {
    for (const { timer } of this.reading.values()) clearTimeout(timer);
    this.reading.clear();
    for (const resourceId of this.waiting.keys()) this.tell(resourceId);
  }

  private finish(resourceId: Id, db: Database): void {
    const days = this.reading.get(resourceId)?.days;
    this.reading.delete(resourceId);
    if (!days || !db.open) return;
    try {
      db.transaction(() => this.store(db, days))();
    } catch (error) {
      // Nobody waits for this, so it would end the server. What was known stays, and the next reading tries again.
      console.error('Reading payments:', error);
    }
    this.tell(resourceId);
  }

  private store(db: Database, days: Days): void {
    const now = this.now();
    const { failure } = this.provider;
    if (failure) {
      saveReading(db, now, { error: failure });
      return;
    }
    this.provider.readInto(db, now);
    const { known } = readingState(db);
    const read = { first: days.first, last: earliest(days.last, storeDay(now)) };
    saveReading(db, now, {
      // The days between are read too, so that what is known has no gaps.
      known: known ? span(known, read) : read,
      last_synced: new Date(now).toISOString(),
      error: null,
    });
  }
}

const earliest = (...days: Day[]): Day => days.sort()[0] ?? '';
const latest = (...days: Day[]): Day => days.sort().at(-1) ?? '';
const span = (a: Days, b: Days): Days => ({ first: earliest(a.first, b.first), last: latest(a.last, b.last) });
