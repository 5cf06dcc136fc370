/*
 * Tries to get from the backup back to the live database. A retry reloads the access data, asks
 * whether the database is connected, then brings in the products in the way that suits the device,
 * and answers true when it got through with the same database still in view. Every wait can
 * outlast a change of account or database, so the scope taken at the start is compared again after
 * the steps. The running attempt is kept in the shared `state`, where later callers find it.
 */
import { databasePaths, type HostConnectionReply } from '../../../contract/database';
import { connectionErrorText, isAbortError } from '../../core/connection-errors';
import { isSunmiHandheldMode, isWindowsFullCatalogMode } from '../../core/host/mode';
import { ApiError } from '../../core/requests/error';
import { type CatalogRead, services } from '../../core/services';
import { state } from '../../core/state';
import { localProductBackupApi } from '../in-use/local-backup';
import {
  currentDatabaseBackupScope,
  databaseBackupApiContext,
  databaseBackupApiContextCurrent,
  databaseBackupReadOnlyKey,
  isSameDatabase,
} from '../in-use/scope';
import type { DatabaseBackupScope } from '../services';

/** The store's own computer asks itself; from anywhere else the server knows. */
function readConnection(path: string, scope: DatabaseBackupScope, signal?: AbortSignal): Promise<HostConnectionReply> {
  if (!scope.android && scope.authorized) return localProductBackupApi(path);
  return services.api(path, { connectionDetection: true, cache: 'no-store', signal });
}

/**
 * True means connected, or that no database is selected and there is nothing to ask. False means
 * that the question was given up or its context has changed meanwhile. A database that doesn't
 * answer is thrown as an error.
 */
export async function verifyDatabaseBackupConnection({ signal }: { signal?: AbortSignal } = {}): Promise<boolean> {
  const scope = currentDatabaseBackupScope();
  const { resourceId } = scope;
  if (!resourceId) return true;
  const backupContext = databaseBackupApiContext();
  const { generation } = backupContext;
  // Taken before the request, so that the outcome is recorded for the read that was begun and not
  // for whatever is current when the reply comes.
  const read: CatalogRead = { resourceId, sequence: state.catalogReadSequence ?? 0, generation, backupContext };
  const path = databasePaths.connections + encodeURIComponent(resourceId);
  try {
    const { connected, resource_id: answering } = await readConnection(path, scope, signal);
    if (signal?.aborted || !databaseBackupApiContextCurrent(backupContext)) return false;
    // The reply must name the database that was asked about: for '7', a reply with 7 or '7'
    // passes, and one with 8 counts as no answer. The error thrown here goes through the `catch`
    // below and is recorded like a failed request.
    if (connected !== true || String(answering) !== resourceId) {
      throw new ApiError(503, { message: '商品数据库没有响应，请确认数据库电脑和柏砚数据库主机程序已启动' });
    }
    // Null stands in the place of the error: this read succeeded.
    services.recordCatalogReadFailure(path, null, read);
    return true;
  } catch (error) {
    // A request that was given up says nothing about the database, so it isn't recorded, but the
    // caller still gets the error.
    if (!signal?.aborted && !isAbortError(error)) services.recordCatalogReadFailure(path, error, read);
    throw error;
  }
}

/** Reads the products anew where the page holds all of them; elsewhere the next search does. */
async function loadLiveCatalogue({ android }: DatabaseBackupScope): Promise<boolean> {
  if (android) return services.loadAndroidOnlineCatalog({ force: true });
  // Outside the full catalogue mode nothing is loaded here, and that counts as success.
  return !isWindowsFullCatalogMode() || services.loadWindowsFullMarketProducts({ force: true });
}

async function reconnect(scope: DatabaseBackupScope): Promise<boolean> {
  await services.loadDatabaseAccess({ force: true, trigger: 'manual-retry' });
  // The access data must be fresh before the connection is asked about, and reloading it may have
  // moved the page to another database.
  if (!isSameDatabase(scope) || !(await verifyDatabaseBackupConnection())) return false;
  if (isSunmiHandheldMode()) services.leaveSunmiHandheldCopy();
  else if (scope.android && state.databaseConnection?.mode === 'remote') {
    // Over the internet the list takes its time: the phone shows its copy until then, but as one of a live database.
    services.markDatabaseBackupRecovered();
    await services.refreshAndroidCatalog({ force: true });
    // The recovery has been reported by now; false only keeps the status of a database that is no
    // longer in view from being drawn.
    if (!isSameDatabase(scope)) return false;
  } else {
    const isLoaded = await loadLiveCatalogue(scope);
    // Here the products come first: if they don't load, the page isn't told that the database has
    // recovered.
    if (!isLoaded || !isSameDatabase(scope)) return false;
    services.markDatabaseBackupRecovered();
  }
  services.renderOwnDatabaseStatus(state.dashboard);
  return true;
}

/**
 * Turns a failure into false. The notice is left out when the user has moved to another database,
 * which the message wouldn't be about.
 */
async function tryDatabase(scope: DatabaseBackupScope): Promise<boolean> {
  try {
    return await reconnect(scope);
  } catch (error) {
    if (isSameDatabase(scope)) {
      services.notice(`重新连接失败：${connectionErrorText(error) || '请检查网络和数据库电脑'}`, true);
    }
    return false;
  }
}

/** One retry at a time for each account, database and store; who asks meanwhile shares it. */
export function retryCurrentDatabaseBackup(): Promise<boolean> {
  const { databaseBackupRetryPromise: running } = state;
  // A stored promise alone isn't enough: it is shared only while the reconnection still counts as
  // pending.
  if (running && services.databaseBackupReconnectPending()) return running;
  // A new object for each attempt, so that two attempts for the same scope can still be told
  // apart.
  const retry = { scopeKey: databaseBackupReadOnlyKey() };
  state.databaseBackupReadOnlyMarker = retry.scopeKey;
  state.databaseBackupRetry = retry;
  const attempt = tryDatabase(currentDatabaseBackupScope()).finally(() => {
    // A newer attempt may have taken the place of this one, and its entries must stay. This
    // callback runs after the promise has been stored below, even when the attempt ends quickly.
    if (state.databaseBackupRetry !== retry) return;
    state.databaseBackupRetry = null;
    state.databaseBackupRetryPromise = null;
  });
  state.databaseBackupRetryPromise = attempt;
  return attempt;
}
