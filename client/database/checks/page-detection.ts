/*
 * Supplies the callbacks through which a connection check shows itself on the page, and registers
 * the check, its trace and the repeat guard as services. The callbacks meet in the shared state:
 * one marks the check as pending, one turns an error into an unavailable connection, and one ends
 * the pending mark, redraws and starts what follows from the result. The feedback for the user is
 * computed from that same state. createPageDetection has to run before watchDatabaseConnection,
 * which asks the repeat guard for the network at once.
 */
import { databasePaths, type NetworkInfo } from '../../../contract/database';
import { isAbortError } from '../../core/connection-errors';
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { currentUser } from '../../core/rights/scoped-identity';
import { provide, services } from '../../core/services';
import { connectionGeneration } from '../../core/sessions/connection-scope';
import { state } from '../../core/state';
import { selectedDatabaseResource } from '../chosen/resource';
import { announceDatabaseChange } from '../connecting/connection';
import { currentCatalogFailure, isOnline, isPageVisible } from '../page-facts';
import type { DatabaseConnectionState } from '../services';
import type { RouteRecord } from '../trace/services';
import { connectionTrace } from '../trace/trace';
import { createDatabaseDetection } from './detection';
import { isOtherSignIn } from './page-renewal';
import { createDatabaseConnectionRepeatGuard } from './repeat-guard';

const justNowMs = 2000;

function pending(): void {
  state.databaseConnectionError = null;
  // Work that holds the earlier generation, such as the host check in realtime-check, finds itself
  // outdated and drops its answer.
  state.connectionGeneration = connectionGeneration() + 1;
  state.databaseDetectionPending = true;
  state.androidCatalogAbort?.abort();
  services.renderClientSurface();
}

/**
 * Draws nothing itself: settled reads the error and the mode left here. With no database selected,
 * id and name become empty strings.
 */
function failed(error: unknown): void {
  const resource = selectedDatabaseResource();
  state.databaseConnectionError = error;
  state.databaseConnection = {
    mode: 'unavailable',
    label: '数据库连接失败',
    reason: error instanceof Error ? error.message : String(error ?? ''),
    resource_id: String(resource?.id ?? ''),
    resource_name: resource?.name ?? '',
  };
}

let settledAt = Number.NEGATIVE_INFINITY;

/** Whoever needs the connection now would only hear the same again. */
export function hasJustFailed(): boolean {
  // Settled at 5000 ms, a failure still counts at 6500 (1500 < 2000) but no longer at 7000. Before
  // the first check has settled the difference is infinite, so the answer is false.
  return state.databaseConnection?.mode === 'unavailable' && performance.now() - settledAt < justNowMs;
}

/** Whoever has asked for something meanwhile was told this. */
let lostReason = '';

function followReason({ mode, reason }: DatabaseConnectionState): void {
  if (mode === 'unavailable') lostReason = reason;
  else {
    if (lostReason) window.VarnoSaveResultNotices?.dismiss(lostReason);
    lostReason = '';
  }
}

function settled(): void {
  settledAt = performance.now();
  // Must precede the drawing below, since the feedback shows a pending check in preference to a
  // failed one.
  state.databaseDetectionPending = false;
  const connection = state.databaseConnection;
  if (connection) followReason(connection);
  const isLost = connection?.mode === 'unavailable';
  // The next look at the status comes soon: it leads back to the database, or finds out who has signed in meanwhile.
  if (state.dashboard && (isLost || isOtherSignIn())) services.schedulePosStatusRefresh();
  if (isLost) {
    // A connection can be unavailable without a stored error; the backup prompt then gets one made
    // from the reason, or from the fixed text if that is empty.
    const failure = state.databaseConnectionError ?? new Error(connection.reason || '商品数据库暂时无法连接');
    services.promptDatabaseBackup(failure).catch(() => {
      // Without a backup the page goes on showing that the connection failed.
    });
  }
  services.renderClientSurface();
  if (state.dashboard) services.renderDesktopOverview(state.dashboard);
  announceDatabaseChange();
  // A hidden page is passed over here: pageShown resumes the read when the page returns, unless a
  // check is pending by then, which ends here in its turn.
  if (isAndroidFullCatalogMode() && isPageVisible()) resumeCatalogRead({ connectionSettled: true });
}

/** Reads the phone's catalogue on; why it fails stands in place of the products. */
export function resumeCatalogRead(options?: { connectionSettled?: boolean }): void {
  services.resumeAndroidCatalogRead(options).catch((error: unknown) => {
    // pending aborts a running read on purpose, so an abort must not replace the products with a
    // message.
    if (isAbortError(error)) return;
    services.showCatalogueFailure(error instanceof Error ? error.message : String(error));
  });
}

export function renderDatabaseConnectionFeedback(): void {
  const feedback = window.VarnoDatabaseFeedback;
  if (services.localLegacyConnection()) {
    // The store computer works with its older software: there is no connection to wait for.
    feedback?.render({ enabled: false, pending: false, failed: false, needsSetup: false });
    return;
  }
  const connection = state.databaseConnection;
  const isPending = state.databaseDetectionPending === true || !connection;
  const isFailed =
    state.databaseConnectionFailed === true || connection?.mode === 'unavailable' || currentCatalogFailure() !== null;
  // Setup is asked for only once the list of databases has been read: while databaseAccess is
  // null, a missing selection proves nothing.
  feedback?.render({
    enabled: Boolean(currentUser()?.username),
    pending: isPending,
    failed: !isPending && isFailed,
    resourceId: String(connection?.resource_id ?? ''),
    backupInUse: services.usingChosenDatabaseBackup(),
    needsSetup: state.databaseAccess !== null && !selectedDatabaseResource(),
    retry: () => services.retryCurrentDatabaseBackup(),
  });
}

/**
 * The fallback's unknown transport gives the repeat guard an empty identity, so no check is spared
 * on the strength of it.
 */
function network(): unknown {
  return window.VarnoDatabaseFeedback?.networkState(window) ?? { transport: 'unknown', online: isOnline() };
}

async function networkDetails(route: Partial<RouteRecord>): Promise<unknown> {
  const path = `${databasePaths.networkInfo}?resource_id=${encodeURIComponent(route.resource_id ?? '')}`;
  const reply = await services.api<NetworkInfo>(path, { cache: 'no-store', backgroundRead: true });
  return {
    client_public_ip: reply.client_public_ip,
    computer_public_ip: reply.computer_public_ip,
    computer_network_name: reply.computer_network_name,
    computer_adapter_name: reply.computer_adapter_name,
    computer_name: reply.computer_name,
  };
}

/** The page's one connection check, its records and its memory of the network. */
export function createPageDetection(): void {
  provide({
    databaseDetection: createDatabaseDetection({ pending, failed, settled }),
    databaseConnectionTrace: connectionTrace.create({ network, networkDetails }),
    databaseConnectionRepeatGuard: createDatabaseConnectionRepeatGuard({ network }),
    renderDatabaseConnectionFeedback,
  });
}
