import { databasePaths } from '../../../contract/database';
import { isAndroidInquiryClient } from '../host/mode';
import { services } from '../services';
import { ensureLanDatabaseSession } from '../sessions/access-session';
import { safeLanBaseUrl } from '../sessions/lan-address';
import { sparesProductBackup } from '../sessions/request-paths';
import { state } from '../state';
import { type AuthorizedCall, goesToLanHost, recordCatalogRead } from './call';
import { ApiError, readRefusal } from './error';
import { findOtherWay } from './lost-host';
import { refusals, refusedReplyText } from './refusals';
import { readBackupJsonResponse, reportServerTiming } from './reply';
import { leavesDoubt } from './sending';

async function readFailure(call: AuthorizedCall, reply: Response): Promise<ApiError> {
  let body: unknown;
  try {
    body = await readBackupJsonResponse(reply, call.options.onBackupResponseBytes);
    reportServerTiming(call, body);
  } catch {
    // Gateways answer with pages of their own; the status says enough.
  }
  return new ApiError(reply.status, readRefusal(body, refusedReplyText(reply.status, leavesDoubt(call))));
}

const sessionRejectedByHost = 'LAN_SESSION_REJECTED';

/** The session has run out after all, or was given for rights that have changed since. */
function isOutdatedSession({ route, method, session, options, guard }: AuthorizedCall, failure: ApiError): boolean {
  const isRefusedOnLan = goesToLanHost(route) && failure.code === sessionRejectedByHost;
  // On the phone the read guard has had the last word on what came through the server.
  const isRefusedByServer = !goesToLanHost(route) && failure.code === 'GRANT_STALE' && guard === null;
  const mayRepeat = method === 'GET' && session !== null && !options.lanAuthorizationRetried;
  return failure.status === 403 && (isRefusedOnLan || isRefusedByServer) && mayRepeat;
}

/** A fresh session for a read to be sent again, unless the page has another connection to the same database by now. */
async function renewSession({ route, session, isSameConnection, isSameDatabase }: AuthorizedCall): Promise<void> {
  const isSameHost = () => !goesToLanHost(route) || safeLanBaseUrl(state.databaseConnection?.base_url) === route.base;
  const isSameWay = () => isSameConnection() && isSameHost();
  if (isSameWay()) {
    await ensureLanDatabaseSession(route, { rejectedToken: session?.access_token }).catch((error: unknown) => {
      if (isSameWay()) throw error;
    });
  }
  if (!isSameDatabase()) throw new Error(refusals.connectionChanged);
}

/**
 * The page works on the store's network, and this request went through the server, as printing does. Owners open the two
 * separately: a refusal of the one says nothing about the other.
 */
function wentBesideConnection({ route }: AuthorizedCall): boolean {
  return state.databaseConnection?.mode === 'lan' && !route.isLanDirect;
}

/** A refused session is of no more use, unless the page has another one by now. */
function dropRefusedAccess(call: AuthorizedCall, failure: ApiError): void {
  const { kind, route, session, options, isSameAccess } = call;
  if (failure.status !== 403 || !session || !isSameAccess()) return;
  if (kind.isCashier) {
    services.scopedCapabilityRuntime.clear({ tutorial: false });
    if (state.postingSession?.session === session) state.postingSession = null;
  }
  if (!route.isDirectDatabaseRequest || options.preserveDatabaseSessionOnForbidden || wentBesideConnection(call))
    return;
  const { resource_id, resource_name } = state.databaseConnection ?? {};
  services.clearResourceScopedAccessState();
  state.databaseConnection = {
    mode: 'unavailable',
    label: '数据库拒绝访问',
    reason: failure.message,
    resource_id,
    resource_name,
  };
  services.renderOwnDatabaseStatus(state.dashboard);
  services.findDatabaseAgain().catch(() => {
    // The page goes on looking with each look at the status.
  });
}

/** Whether the refusal says that the store's products aren't for this device: that of a setting or a change doesn't. */
function deniesProducts(call: AuthorizedCall): boolean {
  const { path, kind, route, options } = call;
  if (
    options.preserveDatabaseSessionOnForbidden ||
    options.formerDatabase ||
    sparesProductBackup(path, isAndroidInquiryClient())
  )
    return false;
  if (path === databasePaths.sessions || kind.isCatalogRead) return true;
  const isRead = !kind.isWrite && (route.isDirectDatabaseRequest || kind.isNamedProductRead);
  return isRead && !wentBesideConnection(call);
}

function reportDenial(call: AuthorizedCall, failure: ApiError): void {
  const { backupContext } = call;
  if (failure.status !== 401 && !(failure.status === 403 && deniesProducts(call))) return;
  if (services.databaseBackupApiContextCurrent(backupContext)) {
    services.notifyDatabaseBackupDenial(failure, backupContext);
  }
}

/**
 * Sends the request once more where a fresh authorization may help; else fails with what the server said. A write is
 * repeated only for the checkout, whose refused requests have changed nothing.
 */
export async function answerRefusedReply(
  call: AuthorizedCall,
  reply: Response,
  readDone: () => void,
): Promise<unknown> {
  const { path, options, guard, kind } = call;
  const failure = await readFailure(call, reply);
  readDone();
  if (await services.databaseReadGuard.recover(guard, path, options, failure)) {
    return call.repeat({ databaseReadAuthorizationRetried: true, lanAuthorizationRetried: true });
  }
  if (isOutdatedSession(call, failure)) {
    await renewSession(call);
    return call.repeat({ lanAuthorizationRetried: true });
  }
  // Another shop's computer may have the address by now.
  if (failure.code === sessionRejectedByHost && (await findOtherWay(call))) {
    return call.repeat({ lostHostRetried: true });
  }
  if (failure.status === 403 && kind.isCheckoutPosting && !options.postingAuthorizationRetried) {
    return call.repeat({ postingAuthorizationRetried: true, postingScopeKey: call.postingKey });
  }
  dropRefusedAccess(call, failure);
  recordCatalogRead(call, failure);
  reportDenial(call, failure);
  throw failure;
}
