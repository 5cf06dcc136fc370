/*
 * Records connection checks from start to end and keeps the last finished ones. TraceRecorder owns
 * the history, the storage and the listeners; a TraceHandle owns one check and changes its record
 * until that ends. Both work on the same live record object, while history, listeners and callers
 * get copies. When a check ends, the handle closes the open steps, sets the result and passes the
 * record to keep, which stores it before it tells the listeners. Failures of storage, network
 * sources and listeners are caught, so they don't break the check being watched.
 */
import { isRecord } from '../../core/json-record';
import { readText, removeStored, writeText } from '../../core/storage';
import { cleanLabel, cleanText, traceError } from './cleaning';
import { detectionCodes } from './detection-codes';
import { describeError, describeFailure, explainConnection, failureSummary } from './explanation';
import { normaliseNetwork, normaliseRoute } from './route';
import type {
  ConnectionTrace,
  ConnectionTraceModule,
  ConnectionTraceOptions,
  ConnectionTraceRecord,
  ConnectionTraceStep,
  DatabaseConnectionRecord,
  TraceEvent,
  TraceListener,
  TraceResult,
  TraceStepRecord,
} from './services';

/**
 * Records stored under another key are not found, so changing this text leaves the kept history
 * behind.
 */
const storageKey = 'varno-connection-trace-v1';
const maxHistory = 30;
const unknownError = '没有返回具体原因';

const deviceStorage = { getItem: readText, setItem: writeText, removeItem: removeStored };

type Ended = Exclude<TraceResult, 'pending'>;

/**
 * Can't return "pending", so a step or record that is ended really is closed. "ok", "pending" and
 * undefined all become "success".
 */
function endResult(word: unknown): Ended {
  return word === 'failed' || word === 'cancelled' ? word : 'success';
}

function storedRecords(text: string | null): DatabaseConnectionRecord[] {
  try {
    // Null becomes an empty text, which JSON.parse rejects; the catch then gives an empty history,
    // as it does for broken text.
    const list: unknown = JSON.parse(text ?? '');
    if (!Array.isArray(list)) return [];
    // Unusable entries go before the cut, so they take no place among the 30. Network, route and
    // steps are rebuilt because the explanations read them without further checks; a route that
    // can't be read becomes empty.
    return list
      .filter((entry) => typeof entry === 'object' && entry !== null && !Array.isArray(entry))
      .slice(0, maxHistory)
      .map((entry) => ({
        ...entry,
        network: normaliseNetwork(entry.network),
        route: normaliseRoute(entry.route) ?? {},
        steps: Array.isArray(entry.steps) ? entry.steps.filter(isRecord) : [],
      }));
  } catch {
    return [];
  }
}

function recordId(createdAt: string): string {
  // An unreadable date gives NaN, and the present time takes its place.
  const started = Date.parse(createdAt) || Date.now();
  // A random number may have few digits in base 36: 0.5 is "0.i", which is filled up to "i00000".
  return `connection-${started}-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`;
}

/** Keeps the page's connection records: those under way in memory, the last finished ones on the device. */
class TraceRecorder implements ConnectionTrace {
  readonly clock: () => number;
  readonly #options: ConnectionTraceOptions;
  readonly #storage: NonNullable<ConnectionTraceOptions['storage']>;
  readonly #listeners = new Set<TraceListener>();
  #records: DatabaseConnectionRecord[];

  constructor(options: ConnectionTraceOptions) {
    this.#options = options;
    // performance.now does not jump when the device's date is changed, unlike the time used for
    // created_at.
    this.clock = options.clock ?? (() => performance.now());
    this.#storage = options.storage ?? deviceStorage;
    // Must come after the storage is set, since #load reads from it.
    this.#records = this.#load();
  }

  #load(): DatabaseConnectionRecord[] {
    try {
      return storedRecords(this.#storage.getItem(storageKey));
    } catch {
      return [];
    }
  }

  #save(): void {
    try {
      this.#storage.setItem(storageKey, JSON.stringify(this.#records));
    } catch {
      // The records of this page life stay in memory.
    }
  }

  /**
   * A source that throws counts as one that reports nothing, and normaliseNetwork makes "unknown"
   * of that.
   */
  #read(source: (() => unknown) | undefined): unknown {
    try {
      return source?.();
    } catch {
      return undefined;
    }
  }

  start(trigger = 'unknown'): ConnectionTraceRecord {
    const createdAt = (this.#options.now ?? (() => new Date().toISOString()))();
    // This very object is changed by the handle and by late network details. It enters the history
    // as a copy, and not before the check ends.
    const record: DatabaseConnectionRecord = {
      id: recordId(createdAt),
      created_at: createdAt,
      trigger: cleanLabel(trigger) || 'unknown',
      network: normaliseNetwork(this.#read(this.#options.network)),
      route: { mode: 'unavailable' },
      elapsed_ms: 0,
      result: 'pending',
      steps: [],
    };
    const handle = new TraceHandle(this, record);
    this.emit('started', record);
    return handle;
  }

  history(): DatabaseConnectionRecord[] {
    return structuredClone(this.#records);
  }

  clear(): void {
    // Emptied before the storage is touched, so the history is gone for the page even if removing
    // fails. Checks under way are not affected and are added when they end.
    this.#records = [];
    try {
      this.#storage.removeItem(storageKey);
    } catch {
      // What can't be removed now is overwritten by the next record.
    }
    this.emit('cleared');
  }

  subscribe(listener: TraceListener): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  emit(event: TraceEvent, record?: DatabaseConnectionRecord): void {
    // Goes through a copy of the set, so a listener added during the round waits for the next
    // event.
    for (const listener of [...this.#listeners]) {
      try {
        listener(event, record && structuredClone(record));
      } catch {
        // A view that fails must not stop the connection check that it watches.
      }
    }
  }

  /**
   * Puts the newest first and drops the oldest beyond 30. The event comes last, so a listener that
   * calls history() already finds the record there.
   */
  keep(record: DatabaseConnectionRecord): void {
    this.#records = [structuredClone(record), ...this.#records].slice(0, maxHistory);
    this.#save();
    this.emit('finished', record);
  }

  /** Asks for the network's details after the check has gone on; they may arrive when the record has ended. */
  addNetworkDetails(record: DatabaseConnectionRecord): void {
    const { networkDetails } = this.#options;
    if (!networkDetails) return;
    const route = structuredClone(record.route);
    // The timer lets the caller go on first. Calling networkDetails inside the async function also
    // brings an error that it throws at once into the catch.
    setTimeout(async () => {
      try {
        const details = await networkDetails(route);
        if (typeof details !== 'object' || details === null) return;
        // Spread over the network as it is when the answer arrives. The details win, and
        // normalising removes fields that a record does not hold.
        record.network = normaliseNetwork({ ...record.network, ...details });
        // Looked up again by id because the history may have moved or been cleared meanwhile. If
        // the check is still under way nothing is found, and keep later stores the same object
        // with its details.
        const index = this.#records.findIndex(({ id }) => id === record.id);
        if (index >= 0) {
          this.#records[index] = structuredClone(record);
          this.#save();
        }
        this.emit('updated', record);
      } catch {
        // A record without these details is still a good record.
      }
    }, 0);
  }
}

/**
 * Moves a record from pending to its end exactly once. What comes later finds #isPending false and
 * leaves result, route and steps alone.
 */
class TraceHandle implements ConnectionTraceRecord {
  readonly #recorder: TraceRecorder;
  readonly #record: DatabaseConnectionRecord;
  readonly #startedAt: number;
  /**
   * Keyed by the step object because ids may repeat, and kept apart from the record so that start
   * times are not stored.
   */
  readonly #stepStarts = new Map<TraceStepRecord, number>();
  #binding: AbortController | null = null;
  #detailsAsked = false;

  constructor(recorder: TraceRecorder, record: DatabaseConnectionRecord) {
    this.#recorder = recorder;
    this.#record = record;
    this.#startedAt = recorder.clock();
  }

  /**
   * A clock passed in by the caller might run backwards; a duration never falls below zero.
   */
  #since(start: number): number {
    return Math.max(0, Math.round(this.#recorder.clock() - start));
  }

  get #isPending(): boolean {
    return this.#record.result === 'pending';
  }

  /**
   * Worked out anew at each use, so finish and fail have to read it before they close the open
   * steps.
   */
  get #openSteps(): TraceStepRecord[] {
    return this.#record.steps.filter((step) => step.result === 'pending');
  }

  bindSignal(signal: AbortSignal): this {
    if (!this.#isPending) return this;
    // Takes the listener off the signal bound before, so the record follows just the latest one.
    this.#binding?.abort();
    this.#binding = new AbortController();
    const end = () => this.#endFor(signal.reason);
    // A signal that has already aborted sends no further event, so the end is handled at once.
    if (signal.aborted) end();
    else signal.addEventListener('abort', end, { once: true, signal: this.#binding.signal });
    return this;
  }

  /**
   * Decides by the code of the abort reason: "finished" leaves the record open, a time-out is a
   * failure, and any other reason cancels the check.
   */
  #endFor(reason: unknown): void {
    const { code } = traceError(reason);
    if (code === detectionCodes.finished) return;
    if (code === detectionCodes.timeout) this.fail(reason);
    else this.finish('cancelled', reason);
  }

  setRoute(route: unknown): this {
    const record = this.#record;
    if (this.#isPending) record.route = normaliseRoute(route) ?? { mode: 'unavailable' };
    this.#recorder.emit('updated', record);
    const reached = record.route.mode === 'lan' || record.route.mode === 'remote';
    if (reached && record.route.resource_id && !this.#detailsAsked) {
      // Set before asking, so a change from "lan" to "remote" does not ask a second time.
      this.#detailsAsked = true;
      this.#recorder.addNetworkDetails(record);
    }
    return this;
  }

  step(id: string, label: string): ConnectionTraceStep {
    const step: TraceStepRecord = { id: cleanLabel(id), label: cleanLabel(label), elapsed_ms: 0, result: 'pending' };
    // A step begun after the end is not recorded and has no start time, so its finish and fail
    // hand back an unchanged copy.
    if (this.#isPending) {
      this.#record.steps.push(step);
      this.#stepStarts.set(step, this.#recorder.clock());
      this.#recorder.emit('updated', this.#record);
    }
    const end = (change: Partial<TraceStepRecord>): TraceStepRecord => {
      const start = this.#stepStarts.get(step);
      // A step ends once, and not after its record has ended: a late answer must not turn a
      // cancelled step into a success.
      if (start !== undefined && this.#isPending && step.result === 'pending') {
        Object.assign(step, change, { elapsed_ms: this.#since(start) });
        this.#recorder.emit('updated', this.#record);
      }
      return structuredClone(step);
    };
    return {
      finish: (result, detail) => {
        const note = cleanText(detail, 180);
        // Spreading an empty note adds no field, so detail is missing rather than empty.
        return end({ result: endResult(result), ...(note && { detail: note }) });
      },
      fail: (error) => {
        const details = traceError(error);
        return end({ result: 'failed', error_details: details, error: details.message || unknownError });
      },
    };
  }

  #endOpenSteps(change: Partial<TraceStepRecord>): void {
    for (const step of this.#openSteps) {
      Object.assign(step, change, { elapsed_ms: this.#since(this.#stepStarts.get(step) ?? this.#startedAt) });
    }
  }

  #complete(change: Partial<DatabaseConnectionRecord>): DatabaseConnectionRecord {
    // Detaches from the signal first, so an abort after the end no longer reaches this record.
    this.#binding?.abort();
    this.#binding = null;
    // Sets the result, and with it #isPending to false, before keep copies the record and
    // listeners run.
    Object.assign(this.#record, change, { elapsed_ms: this.#since(this.#startedAt) });
    this.#recorder.keep(this.#record);
    return structuredClone(this.#record);
  }

  finish(result?: string, error?: unknown): DatabaseConnectionRecord {
    if (!this.#isPending) return structuredClone(this.#record);
    const change: Partial<DatabaseConnectionRecord> = { result: endResult(result) };
    if (error !== undefined && error !== null) {
      change.error_details = traceError(error);
      change.error = change.error_details.message;
      // Read before the steps are closed below, after which none would be open. Without an error
      // no steps are blamed.
      change.failure_steps = this.#openSteps.map(({ id }) => id);
    }
    this.#endOpenSteps({ result: 'cancelled' });
    return this.#complete(change);
  }

  fail(error: unknown): DatabaseConnectionRecord {
    if (!this.#isPending) return structuredClone(this.#record);
    const details = traceError(error);
    const message = details.message || unknownError;
    // Both this and the culprit must be read before #endOpenSteps. Afterwards steps that were
    // merely open could be marked as failed, and one of them would be taken for the culprit.
    const open = this.#openSteps.map(({ id }) => id);
    const culprit = this.#record.steps.findLast((step) => step.result === 'failed');
    const ranOut = details.code === detectionCodes.timeout;
    // A step that failed explains the end of the others; when time ran out, whatever was still under way is to blame.
    this.#endOpenSteps(
      culprit && !ranOut ? { result: 'cancelled' } : { result: 'failed', error_details: details, error: message },
    );
    // A time-out blames the open steps, or the failed one if nothing was open. Otherwise the last
    // failed step is blamed, and without one whatever was open. With "lan-probe" open and
    // "access-session" failed, an ordinary error lists "access-session" and a time-out lists
    // "lan-probe".
    return this.#complete({
      result: 'failed',
      error_details: details,
      error: message,
      failure_steps: (ranOut && open.length) || !culprit ? open : [culprit.id],
    });
  }

  snapshot(): DatabaseConnectionRecord {
    return { ...structuredClone(this.#record), elapsed_ms: this.#since(this.#startedAt) };
  }
}

/**
 * Each create reads the stored history once, at that moment. Traces made without a storage of
 * their own share the device's, under the same key.
 */
export const connectionTrace: ConnectionTraceModule = {
  create: (options = {}) => new TraceRecorder(options),
  MAX_HISTORY: maxHistory,
  normaliseNetwork,
  normaliseRoute,
  describeError,
  describeFailure,
  explainConnection,
  failureSummary,
};
