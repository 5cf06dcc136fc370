/** What is known of one reading of a product. All times are milliseconds; those that end in nothing else begin with it. */

export type Clock = () => number;
/** Times and figures by their names; one that wasn't told is absent, never 0. */
export type Figures = Partial<Record<string, number>>;

interface ReadPhase {
  label: string;
  duration: number;
}

/** One sending of a request. */
export interface TimedAttempt {
  /** 0 when there was no reply. */
  status: number;
  duration: number;
  /** What the phone's own way to the server took. */
  proxy: Figures;
  budget_wait_ms?: number;
  trace_id?: string;
  server_ms?: number;
  server_version?: string;
  /** The browser's network times, or why there are none. */
  browser_details: { available: false; reason: string } | { available: true; times: Figures };
  browser?: Figures;
}

/** Other requests of one kind that were on their way. */
export interface ApiActivityGroup {
  kind: string;
  count: number;
  /** Of the oldest. */
  age_ms: number;
}

/** A request, or a step that takes no request. */
export interface TimedRequest {
  label: string;
  start: number;
  /** Null while it runs. */
  duration: number | null;
  failed: boolean;
  phases: ReadPhase[];
  attempts?: TimedAttempt[];
  fetch_start?: number;
  parallel_api?: ApiActivityGroup[];
  trace_id?: string;
  /** Of the database's computer, as are the next three. */
  node_version?: string;
  editor_stages?: Figures;
  host_load?: Figures;
  server?: Figures;
  /** How the database's computer fetched the task. */
  claim?: { durations: Figures; moments: Partial<Record<string, string>> };
}

export interface PageMonitorRecord {
  /** The longest first. */
  long_tasks: { start: number; duration: number }[];
  long_task_supported: boolean;
  max_timer_delay_ms: number;
  hidden_observed: boolean;
}

export interface ReadTimingSnapshot {
  route: string;
  source: string;
  core_ready: number | null;
  save_ready: number | null;
  page: PageMonitorRecord;
  /** Until now, while it isn't complete. */
  total: number;
  preview: number | null;
  complete: boolean;
  requests: TimedRequest[];
}

/** Where a product comes from when nothing else is said. */
export const usualSource = 'database';

const longest = 300_000;

export const isDuration = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0 && value <= longest;
export const isTraceId = (value: unknown): value is string => typeof value === 'string' && /^[\w-]{8,80}$/.test(value);
export const isVersion = (value: unknown): value is string =>
  typeof value === 'string' && /^\d{1,3}\.\d{1,3}\.\d{1,4}$/.test(value);

/** Those of the names that have a usable value. */
export function figuresOf(
  source: object,
  names: readonly string[],
  isUsable: (value: unknown) => value is number = isDuration,
): Figures {
  const found = names.map((name): [string, unknown] => [name, Reflect.get(source, name)]);
  return Object.fromEntries(found.filter((entry): entry is [string, number] => isUsable(entry[1])));
}
