import { databasePaths, type HostConnectionReply } from '../../../contract/database';
import { isAbortError } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { services } from '../../core/services';
import {
  accessToken,
  accountScope,
  connectedResourceId,
  connectionGeneration,
} from '../../core/sessions/connection-scope';
import { state } from '../../core/state';
import { databaseConnectionReadyForReuse } from '../chosen/resource';
import { currentCatalogFailure, isPageVisible, isPresentConnection } from '../page-facts';

const checkDelayMs = 2500;
const checkLimitMs = 20_000;

/** The change stream's last word on the database; null before the first one. */
let databaseRealtimeConnected: boolean | null = null;
let databaseRealtimeCheckTimer: ReturnType<typeof setTimeout> | undefined;
let databaseRealtimeCheckController: AbortController | null = null;

export function cancelDatabaseRealtimeCheck(): void {
  clearTimeout(databaseRealtimeCheckTimer);
  databaseRealtimeCheckController?.abort();
  databaseRealtimeCheckController = null;
}

export function scheduleRealtimeCheck(options?: { force?: boolean }): void {
  cancelDatabaseRealtimeCheck();
  databaseRealtimeCheckTimer = setTimeout(() => {
    verifyDatabaseRealtimeConnection(options).catch(() => {
      // The connection's status shows why.
    });
  }, checkDelayMs);
}

/** The page says that the database is missing. Who works with a copy goes on with it until he says otherwise. */
export function isDatabaseMissing(): boolean {
  const isMissing = !databaseConnectionReadyForReuse() || currentCatalogFailure() !== null;
  return state.databaseDetectionPending === false && isMissing && !services.usingChosenDatabaseBackup();
}

/** The stream often drops for a moment: only when it stays away is the host asked. */
export function databaseRealtimeChanged(event: Event): void {
  const detail: { resourceId?: unknown; connected?: unknown } = (event instanceof CustomEvent && event.detail) || {};
  if (!isPresentConnection(detail.resourceId)) return;
  const previous = databaseRealtimeConnected;
  databaseRealtimeConnected = Boolean(detail.connected);
  if (previous === null || previous === databaseRealtimeConnected) return;
  if (!databaseRealtimeConnected) scheduleRealtimeCheck();
  else if (isDatabaseMissing()) requestRecheck();
  else cancelDatabaseRealtimeCheck();
}

export function requestRecheck(): void {
  services.refreshDatabaseConnectionAfterNetworkChange({ type: 'database-realtime' });
}

/** Far less than a whole connection check, which follows where the answer asks for one. */
export async function isHostConnected(resourceId: string, signal: AbortSignal): Promise<boolean> {
  const path = databasePaths.connections + encodeURIComponent(resourceId);
  const reply = await services.api<Partial<HostConnectionReply> | null>(path, {
    cache: 'no-store',
    connectionDetection: true,
    signal,
  });
  return reply?.connected === true && String(reply.resource_id) === resourceId;
}

/** Asks the database's host whether it is there, and looks for another way if it isn't. */
async function verifyDatabaseRealtimeConnection({ force = false }: { force?: boolean } = {}): Promise<void> {
  if (!isPageVisible() || (!force && databaseRealtimeConnected !== false)) return;
  if (!databaseConnectionReadyForReuse()) return requestRecheck();
  if (services.matrixProductReadDenied()) {
    await services.loadDatabaseAccess({ force: true, trigger: 'product-read-denied' });
    return;
  }

  const controller = new AbortController();
  databaseRealtimeCheckController = controller;
  const isSameConnection = holdCurrent(connectionGeneration, accountScope, connectedResourceId);
  const isSameSession = holdCurrent(accessToken);
  const isWanted = () => isPageVisible() && databaseRealtimeCheckController === controller && isSameConnection();
  // A refusal has already cost the page its session by the time it arrives here.
  const wasRefused = (error: unknown) =>
    Reflect.get(Object(error), 'status') === 403 &&
    !state.databaseAccessSession &&
    state.databaseConnection?.mode === 'unavailable';
  let ranOut = false;
  const timer = setTimeout(() => {
    ranOut = true;
    controller.abort();
  }, checkLimitMs);
  try {
    const isConnected = await isHostConnected(connectedResourceId(), controller.signal);
    if (!isConnected && isWanted() && isSameSession()) requestRecheck();
  } catch (error) {
    const isCurrent = isWanted() && (isSameSession() || wasRefused(error));
    if (isCurrent && (ranOut || !isAbortError(error))) requestRecheck();
  } finally {
    clearTimeout(timer);
    if (databaseRealtimeCheckController === controller) databaseRealtimeCheckController = null;
  }
}
