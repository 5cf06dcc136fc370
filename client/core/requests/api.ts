import { headers as headerNames } from '../../../contract/core';
import { databasePaths } from '../../../contract/database';
import type { DatabaseBackupApiContext } from '../../backup/services';
import type { ReadTimingRequest } from '../../editor-layout/services';
import type { RequestBusyHandle } from '../../ui/services';
import { holdCurrent } from '../current';
import { isAndroidInquiryClient } from '../host/mode';
import { type CatalogRead, services } from '../services';
import { accountScope, connectedResourceId, connectionGeneration } from '../sessions/connection-scope';
import { requestKind } from '../sessions/request-paths';
import { state } from '../state';
import { authorizeCall, postingKeyOf, refuseMissingPermission, refuseOtherProductScope } from './authorization';
import { type ApiCall, type AuthorizedCall, goesToLanHost } from './call';
import { ApiError } from './error';
import { type RepeatableOptions, withJsonBody } from './options';
import { rememberProductMutationRequest } from './own-product-mutations';
import { refusals } from './refusals';
import { answerRefusedReply } from './refused-reply';
import { CutOffReply, readReply } from './reply';
import {
  answerDespiteSilence,
  answerFromCopy,
  answerWithoutReply,
  clientHeaders,
  hasOfflineAnswer,
  hearServer,
  inDoubt,
  newRequestId,
  ReadPlace,
  sendCall,
} from './sending';

const reads = new Set(['GET', 'HEAD', 'OPTIONS']);

/** Counts a write of the phone until it ends: the connection isn't switched under it. */
function countPhoneWrite(path: string, method: string): () => void {
  const isCounted = isAndroidInquiryClient() && !reads.has(method) && path !== databasePaths.sessions;
  if (!isCounted) return () => {};
  state.androidLanRecoveryWrites = (state.androidLanRecoveryWrites ?? 0) + 1;
  return () => {
    state.androidLanRecoveryWrites = Math.max(0, (state.androidLanRecoveryWrites ?? 0) - 1);
  };
}

/** A phone back in the shop returns to its network when it next reads something. */
function resumeLanConnection(method: string): void {
  if (method === 'GET' || method === 'HEAD') services.applyPendingAndroidLanRecovery().catch(() => {});
}

/** Answers the connection that a protected read has waited for; null when it needn't wait. */
async function waitForConnection(path: string, options: RepeatableOptions, trace?: ReadTimingRequest) {
  if (!services.databaseReadGuard.applies(path, options)) return null;
  trace?.phase('检查读取授权');
  const connection = await services.databaseReadGuard.beforeRead(path, options);
  trace?.phase('准备请求与授权');
  return connection;
}

/** Everything that can be refused at once, and what later steps compare against. */
function beginCall(request: Pick<ApiCall, 'path' | 'options' | 'method' | 'trace' | 'guard' | 'repeat'>): ApiCall {
  const { path, options, method } = request;
  refuseMissingPermission(path);
  const { formerDatabase } = options;
  const kind = { ...requestKind(path, method), ...(formerDatabase && { isCheckoutPosting: false }) };
  const requestId = newRequestId();
  const headers = clientHeaders(options.headers, requestId);
  if (kind.isProductWrite) rememberProductMutationRequest(requestId);
  if (kind.isStoreResource) nameStoreResource(headers, formerDatabase);
  const postingKey = postingKeyOf(kind, headers, options);
  const backupContext = services.databaseBackupApiContext();
  const catalogRead = kind.isCatalogRead ? beginCatalogRead(backupContext, options.quietCatalogRead) : null;
  return { ...request, kind, headers, postingKey, backupContext, catalogRead };
}

function nameStoreResource(headers: Headers, resource_id: string = services.currentScopedIdentity().resource_id): void {
  if (resource_id) headers.set(headerNames.databaseResource, resource_id);
  else headers.delete(headerNames.databaseResource);
}

function beginCatalogRead(backupContext: DatabaseBackupApiContext, quiet = false): CatalogRead {
  const sequence = (state.catalogReadSequence ?? 0) + 1;
  state.catalogReadSequence = sequence;
  return { sequence, generation: connectionGeneration(), resourceId: connectedResourceId(), backupContext, quiet };
}

function leaveForSignIn(call: AuthorizedCall): never {
  services.notifyDatabaseBackupDenial({ status: 401 }, call.backupContext);
  services.openSignInPage();
  throw new ApiError(401, { message: refusals.signedOut });
}

/**
 * Before anything goes out, the page may connect anew: the same request of the same user to the same database takes the
 * way that counts by then.
 */
async function authorizeOrRepeat(call: ApiCall): Promise<AuthorizedCall | { repeated: unknown }> {
  const isSameConnection = holdCurrent(connectionGeneration);
  const isSameDatabase = holdCurrent(connectedResourceId, accountScope);
  try {
    return await authorizeCall(call);
  } catch (error) {
    if (isSameConnection() || !isSameDatabase() || call.options.signal?.aborted) throw error;
    return { repeated: await call.repeat({}) };
  }
}

async function answer(call: AuthorizedCall, place: ReadPlace): Promise<unknown> {
  let reply: Response;
  try {
    reply = await sendCall(call, place);
  } catch (error) {
    return answerWithoutReply(call, error);
  }
  call.trace?.phase('读取响应');
  if (reply.status >= 500 && hasOfflineAnswer(call)) return answerFromCopy(call);
  const offline = window.LumatraOffline;
  const { isLanDirect } = call.route;
  // Whatever comes through the server shows that it answers; a gateway's own word doesn't.
  if (!goesToLanHost(call.route) && reply.status < 500) {
    hearServer();
    if (offline?.isOffline) offline.setOfflineMode(false);
  }
  if (reply.status === 401 && !isLanDirect && services.databaseBackupApiContextCurrent(call.backupContext)) {
    return leaveForSignIn(call);
  }
  if (!reply.ok) return answerRefusedReply(call, reply, () => place.release());
  try {
    return await readReply(call, reply);
  } catch (error) {
    if (!(error instanceof CutOffReply)) throw error;
    place.release();
    return answerCutOff(call, error);
  }
}

/** Half a reply is none: a read is sent once more, and then takes the way of one that got no reply at all. */
function answerCutOff(call: AuthorizedCall, error: CutOffReply): Promise<unknown> {
  const { method, options } = call;
  const mayRepeat = method === 'GET' && options.transientRetry !== false && !options.signal?.aborted;
  if (mayRepeat && !options.cutOffRetried) return call.repeat({ cutOffRetried: true });
  if (method === 'GET') return answerWithoutReply(call, error);
  throw inDoubt(call, error);
}

/** The one way to ask the server or the store's database host. */
export async function api<T = unknown>(path: string, asked: RepeatableOptions = {}): Promise<T> {
  const options = withJsonBody(asked);
  const method = (options.method ?? 'GET').toUpperCase();
  const endWrite = countPhoneWrite(path, method);
  resumeLanConnection(method);
  const trace = window.VarnoProductReadTiming?.request(path, options);
  const place = new ReadPlace();
  let busy: RequestBusyHandle | undefined;
  try {
    const guard = await waitForConnection(path, options, trace);
    refuseOtherProductScope(options);
    busy = window.VarnoRequestState?.beginRequest();
    const repeat = (marks: RepeatableOptions) => api(path, { ...options, ...marks });
    const call = await authorizeOrRepeat(beginCall({ path, options, method, trace, guard, repeat }));
    if ('repeated' in call) return call.repeated as T;
    refuseOtherProductScope(options);
    // The contract says what each path answers.
    return (await answerDespiteSilence(call, answer(call, place))) as T;
  } catch (error) {
    trace?.end(true);
    throw error;
  } finally {
    place.end();
    trace?.end();
    busy?.end();
    endWrite();
  }
}
