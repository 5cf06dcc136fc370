import { isAndroidInquiryClient } from '../host/mode';
import { services } from '../services';
import { ensureLanDatabaseSession } from '../sessions/access-session';
import { safeLanBaseUrl } from '../sessions/lan-address';
import { sparesProductBackup } from '../sessions/request-paths';
import { state } from '../state';
import { type AuthorizedCall, goesToLanHost, recordCatalogRead } from './call';
import { ApiError, readRefusal } from './error';
import { refusals, refusedReplyText } from './refusals';
import { readBackupJsonResponse, reportServerTiming } from './reply';

async function readFailure(call: AuthorizedCall, reply: Response): Promise<ApiError> {
  let body: unknown;
  try {
    body = await readBackupJsonResponse(reply, call.options.onBackupResponseBytes);
    reportServerTiming(call, body);
  } catch {
    // Gateways answer with pages of their own; the status says enough.
  }
  return new ApiError(reply.status, readRefusal(body, refusedReplyText(reply.status)));
}

function isRefusedLanSession({ route, method, session, options }: AuthorizedCall, failure: ApiError): boolean {
  return (
    failure.status === 403 &&
    failure.code === 'LAN_SESSION_REJECTED' &&
    method === 'GET' &&
    goesToLanHost(route) &&
    session !== null &&
    !options.lanAuthorizationRetried
  );
}

async function renewLanSession({ route, session, isSameConnection }: AuthorizedCall): Promise<void> {
  const refuseOtherHost = () => {
    const isSameHost = safeLanBaseUrl(state.databaseConnection?.base_url) === route.base;
    if (!isSameConnection() || !isSameHost) throw new Error(refusals.connectionChanged);
  };
  refuseOtherHost();
  await ensureLanDatabaseSession(route, { rejectedToken: session?.access_token });
  refuseOtherHost();
}

/** A refused session is of no more use, unless the page has another one by now. */
function dropRefusedAccess({ kind, route, session, options, isSameAccess }: AuthorizedCall, failure: ApiError): void {
  if (failure.status !== 403 || !session || !isSameAccess()) return;
  if (kind.isCashier) {
    services.scopedCapabilityRuntime.clear({ tutorial: false });
    if (state.postingSession?.session === session) state.postingSession = null;
  }
  if (route.isDirectDatabaseRequest && !options.preserveDatabaseSessionOnForbidden) {
    const { resource_id, resource_name } = state.databaseConnection ?? {};
    services.clearResourceScopedAccessState();
    state.databaseConnection = {
      mode: 'unavailable',
      label: '数据库拒绝访问',
      reason: failure.message,
      resource_id,
      resource_name,
    };
  }
}

function reportDenial({ path, backupContext }: AuthorizedCall, failure: ApiError): void {
  if (failure.status !== 401 && failure.status !== 403) return;
  if (failure.status === 403 && sparesProductBackup(path, isAndroidInquiryClient())) return;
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
  if (isRefusedLanSession(call, failure)) {
    await renewLanSession(call);
    return call.repeat({ lanAuthorizationRetried: true });
  }
  if (failure.status === 403 && kind.isCheckoutPosting && !options.postingAuthorizationRetried) {
    return call.repeat({ postingAuthorizationRetried: true, postingScopeKey: call.postingKey });
  }
  dropRefusedAccess(call, failure);
  recordCatalogRead(call, failure);
  reportDenial(call, failure);
  throw failure;
}
