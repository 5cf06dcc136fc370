import { headers as headerNames } from '../../../contract/core';
import type { ReadLane } from '../../backup/services';
import { isAbortError, isTimeOut, localizeConnectionError } from '../connection-errors';
import { isRecord } from '../json-record';
import { services } from '../services';
import { identityReply, isForegroundRead } from '../sessions/request-paths';
import { type AuthorizedCall, goesToLanHost, recordCatalogRead } from './call';
import { errorCode } from './error';
import { lanRequestSettings } from './lan-request';
import { findOtherWay } from './lost-host';
import type { ApiOptions } from './options';
import { refusals, withDoubt } from './refusals';
import { fetchWithTransientRetry } from './transient-retry';

/** The place that one request holds among the phone's reads. */
export class ReadPlace {
  #giveBack: (() => void) | null = null;
  #hasEnded = false;

  /** The device's copy may have answered while this reply was still on its way. */
  hold(giveBack: () => void): void {
    this.release();
    if (this.#hasEnded) giveBack();
    else this.#giveBack = giveBack;
  }

  end(): void {
    this.#hasEnded = true;
    this.release();
  }

  release(): void {
    this.#giveBack?.();
    this.#giveBack = null;
  }
}

/** For pages without the platform object, such as a frame that loads before it. */
const plainClient = {
  [headerNames.apiVersion]: '1',
  [headerNames.clientPlatform]: 'WEB',
  [headerNames.clientVersion]: '0',
};

export function clientHeaders(given: ApiOptions['headers'], requestId: string): Headers {
  const headers = new Headers(given);
  const client = window.LumatraPlatform?.requestHeaders() ?? plainClient;
  for (const [name, value] of Object.entries(client)) headers.set(name, value);
  headers.set(headerNames.requestId, requestId);
  return headers;
}

export function newRequestId(): string {
  // Pages of a database host are served without encryption, where browsers make no UUIDs.
  if (typeof crypto.randomUUID === 'function') return `req-${crypto.randomUUID()}`;
  return `rq-${Date.now()}-${Math.random().toString(36).slice(2)}`;
}

function laneOf({ path, options }: AuthorizedCall): ReadLane {
  if (options.backgroundRead) return 'background';
  if (options.productSaveScopeKey) return 'foreground';
  return isForegroundRead(path, options.editorSalesMetadataOverlap) ? 'foreground' : 'normal';
}

function networkOptions({ body, signal, cache, keepalive, redirect }: ApiOptions): RequestInit {
  return { body, signal, cache, keepalive, redirect };
}

/** Reads whose answer is kept on the device for working without a network. */
export function hasOfflineAnswer({ kind, method, options, route }: AuthorizedCall): boolean {
  return (
    method === 'GET' &&
    Boolean(window.LumatraOffline) &&
    !options.connectionDetection &&
    !options.formerDatabase &&
    !options.productSaveScopeKey &&
    !route.isDirectDatabaseRequest &&
    !(kind.isCheckoutPosting || kind.isCatalogRead || kind.isCashierPosting || kind.isGrant || kind.isStoreCatalog)
  );
}

/** Who is signed in, which the device has kept. */
const isKnownHere = (call: AuthorizedCall): boolean => identityReply(call.path) !== null && hasOfflineAnswer(call);

function isReadQueueFull(error: unknown): boolean {
  return errorCode(error) === 'ANDROID_READ_QUEUE_FULL';
}

/**
 * The phone's reads wait for their turn. When the session was renewed meanwhile, or the page has learnt its shop, they are
 * wanted all the same: they set out again as what the page is now.
 */
function hasLostItsTurn(error: unknown): boolean {
  return isRecord(error) && error.readCancellationReason === 'scope';
}

/** How often the server has answered this page. */
let serverAnswers = 0;
export const hearServer = (): void => {
  serverAnswers += 1;
};

export function sendCall(call: AuthorizedCall, place: ReadPlace): Promise<Response> {
  const { headers, method, options, route, trace } = call;
  trace?.phase('等待响应');
  call.sentWith = { answers: serverAnswers, line: navigator.onLine };
  return fetchWithTransientRetry(
    route.requestUrl,
    {
      ...networkOptions(options),
      ...(goesToLanHost(route) ? lanRequestSettings(route.base) : {}),
      method,
      headers,
      // Without a network the page begins with what the device knows, at once.
      transientRetry: options.transientRetry ?? !(window.LumatraOffline?.isOffline && isKnownHere(call)),
      askedAgain: options.askedAgain,
      heldOpen: options.heldOpen,
      answerLimitMs: options.answerLimitMs,
      readBudgetLane: laneOf(call),
      readBudgetScope: services.productEditorContextScope(),
      onReadBudgetLease: (giveBack) => place.hold(giveBack),
    },
    method,
    trace,
  );
}

const silenceMs = 5000;
/** The page knows already that nobody answers. */
const furtherSilenceMs = 500;

/** Behind a router whose line is dead nothing fails, and for minutes no answer comes: whose page this is, the device knows, too. */
export function answerDespiteSilence(call: AuthorizedCall, answering: Promise<unknown>): Promise<unknown> {
  const offline = window.LumatraOffline;
  if (!offline || !isKnownHere(call)) return answering;
  return new Promise((resolve, reject) => {
    let isAnswered = false;
    const useCopy = async (): Promise<void> => {
      const kept = await offline.cachedApi(call.path, call.options).catch(() => null);
      if (kept === null || isAnswered) return;
      goOffline(call);
      resolve(kept);
    };
    const timer = setTimeout(() => void useCopy(), offline.isOffline ? furtherSilenceMs : silenceMs);
    const end = (): void => {
      isAnswered = true;
      clearTimeout(timer);
    };
    answering.finally(end).then(resolve, reject);
  });
}

/** The page goes on without the network, unless the server has answered others since and only this answer got lost. */
function goOffline(call: AuthorizedCall): void {
  if (!hasHeardOthers(call)) window.LumatraOffline?.setOfflineMode(true);
}

const hasHeardOthers = ({ sentWith }: AuthorizedCall): boolean => sentWith?.answers !== serverAnswers;

/** The network failed: the device's copy answers, or the database on another way. */
export async function answerWithoutReply(call: AuthorizedCall, error: unknown): Promise<unknown> {
  if (hasLostItsTurn(error) && !call.options.signal?.aborted) return call.repeat({});
  if (isAbortError(error) || isReadQueueFull(error) || call.options.signal?.aborted) throw error;
  if (hasOfflineAnswer(call)) return answerFromCopy(call, error);
  if (leavesDoubt(call) && call.sentWith?.line === false) throw new Error(refusals.offline, { cause: error });
  if (await findOtherWay(call)) return call.repeat({ lostHostRetried: true });
  recordCatalogRead(call, error);
  throw inDoubt(call, error);
}

/** The copy on this device answers. */
export async function answerFromCopy(call: AuthorizedCall, error?: unknown): Promise<unknown> {
  const isOnlySilence = isTimeOut(error) && hasHeardOthers(call);
  if (!isOnlySilence) window.LumatraOffline?.setOfflineMode(true);
  try {
    const kept = await window.LumatraOffline?.cachedApi(call.path, call.options);
    // That this device has kept nothing doesn't say that the shop has nothing.
    const isEmpty = Array.isArray(kept) && kept.length === 0;
    if (isOnlySilence && isEmpty) throw error;
    return kept;
  } catch (reason) {
    throw localizeConnectionError(isOnlySilence ? error : reason);
  }
}

/** Those who save products and take money know for themselves what may have become of it. */
function isKeptByCaller({ kind, options }: AuthorizedCall): boolean {
  return (
    Boolean(options.productSaveScopeKey || options.formerDatabase) || kind.isCheckoutPosting || kind.isCashierPosting
  );
}

/** Without an answer of the shop itself nobody knows whether a change was made. */
export const leavesDoubt = (call: AuthorizedCall): boolean =>
  call.kind.isWrite && !call.options.changesNothing && !isKeptByCaller(call);

export function inDoubt(call: AuthorizedCall, error: unknown): unknown {
  return leavesDoubt(call) ? withDoubt(error) : error;
}
