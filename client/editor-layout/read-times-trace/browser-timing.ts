/*
 * Finds the browser's own record of a request that the page has timed, and splits the time into
 * spans. watchBrowserTiming looks through the records already there, then waits up to five seconds
 * for new ones, and writes what it finds into the attempt that it was given. browserTiming decides
 * whether a record fits: its empty result makes browserDetails give a reason instead of times, and
 * keeps the watch going.
 */
import { type Figures, isDuration, type TimedAttempt } from './records';

/** What the browser knows of a request: how long it waited for a connection, for the reply, for the page. */

type ResourceEntry = Partial<
  Record<Exclude<keyof PerformanceResourceTiming, 'name' | 'toJSON' | 'serverTiming'>, unknown>
> & { name?: string };

const longestWatchMs = 5000;
/**
 * With the next figure, how far apart the two starts may lie, in milliseconds: for a request begun
 * at 100, an entry from 98 to 120 counts.
 */
const earlier = 2;
const later = 20;

/**
 * Comparisons with NaN are false, so a missing figure fails the checks instead of passing for
 * zero.
 */
const numberOf = (value: unknown): number => (typeof value === 'number' ? value : Number.NaN);
const isNear = (start: number, startedAt: number): boolean =>
  start >= startedAt - earlier && start <= startedAt + later;

/** Empty unless the entry can only be this sending. */
export function browserTiming(entry: ResourceEntry, startedAt: number, fulfilledAt: number): Figures {
  const [start, request, response] = [entry.startTime, entry.requestStart, entry.responseStart].map(numberOf) as [
    number,
    number,
    number,
  ];
  // For another origin that doesn't allow timing, requestStart is 0, and the entry is turned down
  // here. The reply may seem to come up to 2 ms after it was taken, as clocks are rounded.
  const isOrdered = request > 0 && request >= start && response >= request && fulfilledAt >= response - earlier;
  if (!isNear(start, startedAt) || !isOrdered) return {};
  // Started at 100, sent at 130, answered at 180 and taken at 184, this gives 30, 50 and 4.
  const times = {
    before_send_ms: Math.max(0, request - startedAt),
    headers_ms: response - request,
    callback_ms: Math.max(0, fulfilledAt - response),
  };
  // One figure out of range spoils all three.
  return Object.values(times).every(isDuration) ? times : {};
}

export function browserDetails(
  entry: ResourceEntry,
  startedAt: number,
  fulfilledAt: number,
): TimedAttempt['browser_details'] {
  if (Object.keys(browserTiming(entry, startedAt, fulfilledAt)).length === 0) {
    return { available: false, reason: '浏览器记录与这次请求对不上' };
  }
  const at = (name: keyof ResourceEntry): number => numberOf(entry[name]);
  const secure = at('secureConnectionStart');
  // The NaN of a missing time becomes 0; otherwise Math.max would give NaN and the wait for a
  // socket would be lost.
  const connected = [at('fetchStart'), at('connectEnd'), at('domainLookupEnd')].map((time) => time || 0);
  // Each span runs from its first time to its second. TCP ends where TLS begins, so the handshake
  // isn't counted twice; without TLS, secure is 0 and tcp_ms runs to connectEnd.
  const spans: Record<string, [number, number]> = {
    dns_ms: [at('domainLookupStart'), at('domainLookupEnd')],
    tcp_ms: [at('connectStart'), secure > 0 ? secure : at('connectEnd')],
    tls_ms: [secure, at('connectEnd')],
    body_ms: [at('responseStart'), at('responseEnd')],
    after_body_ms: [at('responseEnd'), fulfilledAt],
    worker_ms: [at('workerStart'), at('fetchStart')],
    socket_wait_ms: [Math.max(...connected), at('requestStart')],
  };
  // A step that didn't take place begins at 0 and is left out, not told as 0 ms.
  const times = Object.entries(spans)
    .filter(([, [from, to]]) => from > 0 && isDuration(to - from))
    .map(([name, [from, to]]) => [name, to - from]);
  return { available: true, times: Object.fromEntries(times) };
}

/** The browser often tells it only after the reply was read. */
export function watchBrowserTiming(
  attempt: TimedAttempt,
  { url, startedAt, fulfilledAt }: { url: string; startedAt: number; fulfilledAt: number },
): void {
  let observer: PerformanceObserver | undefined;
  let isDone = false;
  const look = (entries: PerformanceEntryList): void => {
    // Two entries for the same address within the window can't be told apart, so neither is taken.
    const fitting = entries.filter(({ name, startTime }) => name === url && isNear(startTime, startedAt));
    const [entry] = fitting;
    if (isDone || !entry || fitting.length > 1) return;
    // Written even when the entry doesn't fit, so that the reason is on record; a better entry
    // that comes later replaces it.
    attempt.browser_details = browserDetails(entry as ResourceEntry, startedAt, fulfilledAt);
    const times = browserTiming(entry as ResourceEntry, startedAt, fulfilledAt);
    if (Object.keys(times).length === 0) return;
    attempt.browser = times;
    stop();
  };
  const stop = (): void => {
    isDone = true;
    observer?.disconnect();
  };
  try {
    look(performance.getEntriesByType('resource'));
    if (isDone) return;
    observer = new PerformanceObserver((list) => look(list.getEntries()));
    // With buffered, entries made between the first look and this line are handed over too.
    observer.observe({ type: 'resource', buffered: true });
    setTimeout(stop, longestWatchMs);
  } catch {
    stop();
  }
}
