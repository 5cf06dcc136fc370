/*
 * Collects the requests and measured steps of one product into a list of records, with times
 * counted from the moment the trace was made. Each record is added while its duration is null and
 * is filled in by whoever runs it. The reading becomes complete at the first moment when it is
 * marked finished and no record is still running, whichever comes last. From then on the total is
 * fixed and nothing new is timed.
 */
import { createPageMonitor, type PageMonitor } from './page-monitor';
import { type Clock, type ReadTimingSnapshot, type TimedRequest, usualSource } from './records';
import { isRead, nameOfRequest } from './request-names';
import { RequestTiming } from './request-timing';

/** One reading of a product, from its first request until everything that belongs to it is there. */

type Milestone = 'preview' | 'core_ready' | 'save_ready';

export class ReadTrace {
  readonly #barcode: string;
  readonly #route: string;
  readonly #now: Clock;
  readonly #monitor: PageMonitor;
  readonly #requests: TimedRequest[] = [];
  readonly #milestones: Record<Milestone, number | null> = { preview: null, core_ready: null, save_ready: null };
  #source = usualSource;
  #isFinished = false;
  #completeAt: number | null = null;

  constructor(barcode: string, route: string, clock: Clock) {
    const start = clock();
    this.#barcode = barcode;
    this.#route = route;
    // The monitor below gets the raw clock instead, and not this shifted one.
    this.#now = () => clock() - start;
    this.#monitor = createPageMonitor(window, clock);
  }

  /** Null for what isn't a part of this reading. */
  request(url: string, options: { method?: string } = {}): RequestTiming | null {
    const label = isRead(options.method) ? nameOfRequest(url, this.#barcode) : null;
    if (label === null || this.#completeAt !== null) return null;
    return new RequestTiming(this.#begin(label, []), this.#now, () => this.#completeWhenDone());
  }

  async measure<Result>(label: string, step: () => Promise<Result>): Promise<Result> {
    // The step itself still has to run; only its timing is left out.
    if (this.#completeAt !== null) return step();
    const record = this.#begin(label);
    try {
      // The await is needed: without it the finally block would run at once, giving a duration
      // near 0 and missing a rejection.
      return await step();
    } catch (error) {
      record.failed = true;
      throw error;
    } finally {
      // The duration comes first, or this very record would still count as running in the check
      // that follows.
      record.duration = this.#now() - record.start;
      this.#completeWhenDone();
    }
  }

  stop(): void {
    this.#monitor.stop();
  }

  markPreview(): void {
    this.#reach('preview');
  }

  markCoreReady(): void {
    this.#reach('core_ready');
  }

  markSaveReady(): void {
    this.#reach('save_ready');
  }

  finish(source?: string): void {
    // Requests may still join after this while another is running. With none running, the reading
    // completes right here.
    this.#isFinished = true;
    if (source) this.#source = source;
    this.#completeWhenDone();
  }

  /**
   * The records and their phase lists are copied, but the attempts are shared, so details added to
   * them later also show in a snapshot taken earlier.
   */
  snapshot(): ReadTimingSnapshot {
    const { preview, core_ready, save_ready } = this.#milestones;
    return {
      route: this.#route,
      source: this.#source,
      core_ready,
      save_ready,
      page: this.#monitor.snapshot(),
      total: this.#completeAt ?? this.#now(),
      preview,
      complete: this.#completeAt !== null,
      requests: this.#requests.map((request) => ({ ...request, phases: [...request.phases] })),
    };
  }

  #begin(label: string, attempts?: []): TimedRequest {
    const record: TimedRequest = { label, start: this.#now(), duration: null, failed: false, phases: [] };
    if (attempts) record.attempts = attempts;
    this.#requests.push(record);
    return record;
  }

  #reach(milestone: Milestone): void {
    // The first time stands. Only null is replaced, so a milestone reached at 0 is kept too.
    this.#milestones[milestone] ??= this.#now();
  }

  #completeWhenDone(): void {
    const isRunning = this.#requests.some(({ duration }) => duration === null);
    // The check for completeAt keeps a second finish() from moving the end.
    if (!this.#isFinished || this.#completeAt !== null || isRunning) return;
    this.#completeAt = this.#now();
    this.#monitor.finish();
  }
}

export const createReadTrace = (barcode: string, route = '', clock: Clock = () => performance.now()): ReadTrace =>
  new ReadTrace(barcode, route, clock);
