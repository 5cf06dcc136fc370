import { csrfCookie, headers } from '../../../contract/core';
import type { ReadLane } from '../../backup/services';
import type { ReadTimingRequest } from '../../editor-layout/services';
import { isAbortError, isTimeOut, localizeConnectionError } from '../connection-errors';
import { holdCurrent } from '../current';
import { isAndroidInquiryClient } from '../host/mode';
import { services } from '../services';
import { cookieValue } from '../sessions/cookie-value';
import { identityReply } from '../sessions/request-paths';
import { askAgainAfterMs, fetchDespiteSilence, longestSilence } from './silence';

/** The store's computer or the server was away for a moment. */
export const transientGatewayStatuses: ReadonlySet<number> = new Set([502, 503, 504]);
const transientRetryDelays: readonly number[] = [450, 1100];

interface RetriedRequest extends RequestInit {
  transientRetry?: boolean;
  askedAgain?: boolean;
  heldOpen?: boolean;
  answerLimitMs?: number;
  readBudgetLane?: ReadLane;
  readBudgetScope?: string;
  /** Takes over the place among the phone's reads; the caller gives it back once the reply has been read. */
  onReadBudgetLease(release: () => void): void;
}

type Lease = () => void;

export function transientRetryWait(milliseconds: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, milliseconds));
}

/**
 * A read that waits for its turn is dropped when the account or the editor's product changes meanwhile. Who is signed in
 * is the same for every product and database: without that answer the page can't start.
 */
function budgetCurrency(address: string, scope: string | undefined): () => boolean {
  if (identityReply(address)) return holdCurrent(() => cookieValue(csrfCookie));
  return () => scope === undefined || scope === services.productEditorContextScope();
}

async function sendOnce(
  address: string,
  send: (address: string) => Promise<Response>,
  trace: ReadTimingRequest | undefined,
  budgetWait: number,
): Promise<Response> {
  trace?.markFetchStart?.();
  const startedAt = performance.now();
  const sent = () => {
    const fulfilledAt = performance.now();
    return { url: address, startedAt, fulfilledAt, duration: fulfilledAt - startedAt };
  };
  try {
    const reply = await send(address);
    trace?.attempt?.({
      ...sent(),
      status: reply.status,
      budgetWait,
      proxy: reply.headers.get(headers.proxyTiming) ?? '',
      serverTiming: reply.headers.get(headers.serverTiming) ?? '',
      traceId: reply.headers.get(headers.traceId) ?? '',
      serverVersion: reply.headers.get(headers.serverVersion) ?? '',
    });
    return reply;
  } catch (error) {
    trace?.attempt?.({ ...sent(), status: 0 });
    throw error;
  }
}

/** Sends a request; a GET is sent again after a gateway or network failure. */
export async function fetchWithTransientRetry(
  address: string,
  options: RetriedRequest,
  method: string,
  trace?: ReadTimingRequest,
): Promise<Response> {
  const {
    transientRetry,
    askedAgain = transientRetry !== false,
    heldOpen,
    answerLimitMs,
    readBudgetLane,
    readBudgetScope,
    onReadBudgetLease,
    ...request
  } = options;
  const isRead = method === 'GET';
  const mayRepeat = isRead && transientRetry !== false;
  const waits = mayRepeat ? transientRetryDelays : [];
  const limitMs = longestSilence(options);
  // What is known to take long is worked at, not lost.
  const mayAskAgain = isRead && askedAgain && !heldOpen && !answerLimitMs;
  const send = (url: string) => fetchDespiteSilence(url, request, limitMs, mayAskAgain);
  const budget = isRead && !heldOpen && isAndroidInquiryClient() ? window.VarnoAndroidReadBudget : undefined;
  const isCurrent = budgetCurrency(address, readBudgetScope);

  for (let attempt = 0; ; attempt += 1) {
    const wait = waits[attempt];
    const askedAt = performance.now();
    let lease: Lease | undefined = await budget?.acquire({ lane: readBudgetLane, signal: request.signal, isCurrent });
    const budgetWait = performance.now() - askedAt;
    // Two answers that never come would else keep all of the phone's other reads waiting.
    const silence = lease && setTimeout(lease, askAgainAfterMs);
    try {
      const url = isRead ? (trace?.browserUrl?.(address) ?? address) : address;
      const reply = await sendOnce(url, send, trace, budgetWait);
      if (wait === undefined || !transientGatewayStatuses.has(reply.status)) {
        if (lease) onReadBudgetLease(lease);
        lease = undefined;
        return reply;
      }
      // Nobody reads this body; a connection that can't be closed closes itself.
      reply.body?.cancel().catch(() => {});
    } catch (error) {
      if (wait === undefined || request.signal?.aborted || isAbortError(error) || isTimeOut(error))
        throw localizeConnectionError(error);
    } finally {
      clearTimeout(silence);
      lease?.();
    }
    await transientRetryWait(wait);
  }
}
