/*
 * Writes the course of one request straight into the record that the trace already holds. Phases
 * follow one another without gaps, the address gets a mark before sending, and each sending is
 * then matched to its mark by that exact address. Ending closes the record for phases and sendings
 * and tells the trace, which may thereby become complete. Whatever comes from outside is checked
 * before it is stored.
 */
import type { ReadTimingAttempt } from '../services';
import { watchBrowserTiming } from './browser-timing';
import {
  type ApiActivityGroup,
  type Clock,
  isDuration,
  isTraceId,
  isVersion,
  type TimedAttempt,
  type TimedRequest,
} from './records';
import { markedRequests } from './request-names';
import { parseProxyTiming, parseServerTiming, takeServerReport } from './server-report';

/** Follows one request of a reading from its preparation to the end. */

const mostAttempts = 3;
const mark = '_varno_read_trace';

let marksGiven = 0;

function newMark(): string {
  // The count keeps two marks apart even when both fall back to the same millisecond.
  marksGiven += 1;
  // Only secure pages make their own ids; a shop's page on its own network isn't one.
  const id = crypto.randomUUID?.() ?? Date.now().toString(36);
  return `${id}-${marksGiven}`;
}

export class RequestTiming {
  readonly #record: TimedRequest;
  readonly #now: Clock;
  readonly #ended: () => void;
  readonly #marks = new Map<string, string>();
  /**
   * The running phase stays out of the record until the next one begins or the request ends.
   */
  #phase: { label: string; since: number };
  #isOpen = true;

  /** `now` counts from the beginning of the reading. */
  constructor(record: TimedRequest, now: Clock, ended: () => void) {
    this.#record = record;
    this.#now = now;
    this.#ended = ended;
    this.#phase = { label: '准备请求与授权', since: record.start };
  }

  phase(label: string): void {
    if (!this.#isOpen) return;
    const now = this.#now();
    this.#record.phases.push({ label: this.#phase.label, duration: now - this.#phase.since });
    this.#phase = { label, since: now };
  }

  markFetchStart(): void {
    if (this.#isOpen) this.#record.fetch_start ??= this.#now();
  }

  scheduling(groups: readonly ApiActivityGroup[]): void {
    // Copied, so that later changes to the groups can't alter what was noted at this moment.
    this.#record.parallel_api = groups.map((group) => ({ ...group }));
  }

  browserUrl(url: string): string {
    if (!this.#isOpen || !markedRequests.has(this.#record.label)) return url;
    try {
      const address = new URL(url, document.baseURI);
      const id = newMark();
      address.searchParams.set(mark, id);
      // Kept under the full address as returned, so attempt() finds the mark only if the sender
      // reports exactly that string as its url.
      this.#marks.set(address.href, id);
      return address.href;
    } catch {
      return url;
    }
  }

  attempt(sent: ReadTimingAttempt): void {
    const { attempts = [] } = this.#record;
    // A sending with an unusable duration is dropped whole, as is any after the third.
    if (!this.#isOpen || !isDuration(sent?.duration) || attempts.length >= mostAttempts) return;
    const attempt = attemptOf(sent, this.#marks.get(sent.url));
    attempts.push(attempt);
    if (this.#marks.has(sent.url)) watchBrowserTiming(attempt, sent);
  }

  server(report: unknown): void {
    // Not tied to the request being open: a report is still taken after the end.
    takeServerReport(this.#record, report);
  }

  end(failed = false): void {
    if (!this.#isOpen) return;
    // Must come before closing, because phase() does nothing afterwards. It stores the phase that
    // was running; 完成 itself never gets into the record.
    this.phase('完成');
    this.#isOpen = false;
    // Has to be set before the trace is told, since the trace takes a null duration for a running
    // request.
    this.#record.duration = this.#now() - this.#record.start;
    this.#record.failed = failed;
    this.#ended();
  }
}

function attemptOf(sent: ReadTimingAttempt, sentMark: string | undefined): TimedAttempt {
  const { status, duration, budgetWait, proxy, serverTiming, traceId, serverVersion } = sent;
  const attempt: TimedAttempt = {
    status: Number.isInteger(status) && status >= 100 && status <= 599 ? status : 0,
    duration,
    proxy: parseProxyTiming(proxy),
    browser_details: { available: false, reason: '浏览器还没有给出记录' },
  };
  if (isDuration(budgetWait)) attempt.budget_wait_ms = budgetWait;
  // The reply's own id goes first; if it is missing or malformed, like "short" with fewer than 8
  // characters, the mark from the address stands in.
  const id = [traceId, sentMark].find(isTraceId);
  if (id) attempt.trace_id = id;
  const serverMs = parseServerTiming(serverTiming);
  if (serverMs !== undefined) attempt.server_ms = serverMs;
  if (isVersion(serverVersion)) attempt.server_version = serverVersion;
  return attempt;
}
