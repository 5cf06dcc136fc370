import { type DatabaseAccessSession, databasePaths } from '../../../contract/database';
import { accessLost, isConnectionFailure, isTimeOut } from '../connection-errors';
import { type CurrencyTest, holdCurrent } from '../current';
import { isRecord } from '../json-record';
import type { ApiOptions } from '../requests/options';
import { type DatabaseRequestRoute, type PostingAuthorizationContext, services } from '../services';
import { siteOrigin } from '../site-origin';
import { state } from '../state';
import { accessToken, accountScope, connectedResourceId, connectionGeneration } from './connection-scope';
import { isServedByHostOf, ownsDatabase } from './database-route';
import { safeLanBaseUrl } from './lan-address';
import { SharedRequest } from './shared-request';

/** A session with less time left is renewed rather than used. */
const sessionReserveMs = 60_000;
/** Every request that needs the session waits for it, so it must not wait for ever itself. */
const sessionRequestLimitMs = 20_000;
/** The page has heard nobody before, and goes on with what the device keeps. */
const offlineRequestLimitMs = 5000;

const scopeChanged = '商品数据库或账号已变化，请重试。';
const unusableSession = '商品数据库授权无效，请重新连接后再试。';

const pageSessions = new SharedRequest<DatabaseAccessSession>();
const catalogSessions = new SharedRequest<DatabaseAccessSession>();
const postingSessions = new SharedRequest<DatabaseAccessSession>();

/** Whether the session opens this database, on this way, for more than another minute. */
export function sessionServes(
  session: Partial<DatabaseAccessSession> | null | undefined,
  purpose: { resourceId: string; remote: boolean; withoutToken?: boolean },
  now = Date.now(),
): session is DatabaseAccessSession {
  return (
    String(session?.resource_id ?? '') === purpose.resourceId &&
    session?.remote === purpose.remote &&
    (Boolean(session.access_token) || purpose.withoutToken === true) &&
    Date.parse(String(session.expires_at)) - now > sessionReserveMs
  );
}

type SessionOptions = Pick<ApiOptions, 'signal' | 'preserveDatabaseSessionOnForbidden'> & {
  /** The device is on the store's network: its offline authorization is to hold what the owner gives it there. */
  inStore?: boolean;
};

export async function requestSession(
  resourceId: string,
  remote: boolean,
  { inStore, ...options }: SessionOptions = {},
): Promise<DatabaseAccessSession> {
  const limitMs = window.LumatraOffline?.isOffline ? offlineRequestLimitMs : sessionRequestLimitMs;
  const ask = (): Promise<DatabaseAccessSession> =>
    services.api<DatabaseAccessSession>(databasePaths.sessions, {
      method: 'POST',
      json: { resource_id: resourceId, remote, in_store: inStore },
      connectionDetection: true,
      signal: AbortSignal.timeout(limitMs),
      changesNothing: true,
      ...options,
    });
  try {
    return await ask().catch((error: unknown) => {
      // One connection that breaks mustn't keep somebody from his till.
      if (!isConnectionFailure(error) || isTimeOut(error) || !navigator.onLine) throw error;
      return ask();
    });
  } catch (error) {
    // Perhaps the owner has closed the shop to this device, and not only this way there: then the lease ends, too.
    if (isRecord(error) && error.status === 403) {
      window.LumatraOffline?.reconcileOfflineLease().catch(() => {});
    }
    throw error;
  }
}

/**
 * For what goes through the server wherever the page is. Owners open the store's network and the internet separately:
 * who is refused on the internet goes on reading products in the store.
 */
function requestFurtherSession(resourceId: string, remote: boolean): Promise<DatabaseAccessSession> {
  const isOtherWay = remote && state.databaseConnection?.mode === 'lan';
  const inStore = isOtherWay || undefined;
  return requestSession(resourceId, remote, { inStore, preserveDatabaseSessionOnForbidden: isOtherWay });
}

function refuseUnless(isCurrent: CurrencyTest): void {
  if (!isCurrent()) throw new Error(scopeChanged);
}

function presentResourceId(): string {
  return connectedResourceId() || String(state.databaseAccessSession?.resource_id ?? '');
}

/** A connection check asks for a session: requests that come to the same way meanwhile wait for it, too. */
export function shareLanSession(
  resourceId: string,
  base: string,
  request: () => Promise<DatabaseAccessSession>,
): Promise<DatabaseAccessSession> {
  return pageSessions.start([resourceId, base, connectionGeneration(), accountScope()], request);
}

/**
 * The session for a request's way; a refused token isn't used again. To a database host elsewhere on the store's network
 * no request goes without one. On other ways the page's own, if it has one, is replaced before it runs out.
 */
export async function ensureLanDatabaseSession(
  route: DatabaseRequestRoute,
  { rejectedToken = '' }: { rejectedToken?: string } = {},
): Promise<DatabaseAccessSession | null> {
  const present = state.databaseAccessSession;
  const isElsewhere = route.base !== '' && route.base !== siteOrigin();
  if (!isElsewhere && !present) return null;
  const isSameSignIn = holdCurrent(connectionGeneration, accountScope);
  const isCurrent = () =>
    isSameSignIn() &&
    presentResourceId() === route.resourceId &&
    (!isElsewhere || safeLanBaseUrl(state.databaseConnection?.base_url) === route.base);
  refuseUnless(isCurrent);

  const purpose = { resourceId: route.resourceId, remote: !isElsewhere && present?.remote === true };
  if (sessionServes(present, purpose) && present.access_token !== rejectedToken) return present;

  const request = async () => {
    const session = await requestSession(purpose.resourceId, purpose.remote);
    refuseUnless(isCurrent);
    if (!sessionServes(session, purpose)) throw accessLost(unusableSession);
    const kept = await services.rememberDatabaseAccessSession(session, isCurrent);
    refuseUnless(isCurrent);
    return kept ?? session;
  };
  const scope = [route.resourceId, route.base, connectionGeneration(), accountScope()];
  const session = await (pageSessions.running(scope) ?? pageSessions.start(scope, request));
  refuseUnless(isCurrent);
  return session;
}

/** The store catalogue always goes through the server; null on the database host itself, which needs no session. */
export async function catalogDatabaseSession(resourceId: string): Promise<DatabaseAccessSession | null> {
  const isCurrent = holdCurrent(presentResourceId, accessToken, connectionGeneration, accountScope);
  if (!resourceId || presentResourceId() !== resourceId) throw new Error(scopeChanged);
  const { databaseConnection: connection, databaseAccess: access, databaseAccessSession: present } = state;
  const isOwnHost = connection?.mode === 'lan' && safeLanBaseUrl(connection.base_url) === siteOrigin();
  if (isOwnHost && isServedByHostOf(resourceId, access) && ownsDatabase(resourceId, access)) return null;

  const purpose = { resourceId, remote: true };
  if (sessionServes(present, purpose)) return present;
  const scope = [resourceId, accessToken(), connectionGeneration(), accountScope()];
  const session = await (catalogSessions.running(scope) ??
    catalogSessions.start(scope, () => requestFurtherSession(resourceId, true)));
  refuseUnless(isCurrent);
  if (!sessionServes(session, purpose)) throw accessLost(unusableSession);
  return session;
}

export function mobilePostingAuthorizationContext(): PostingAuthorizationContext {
  const resourceId = String(services.selectedDatabaseResource(state.databaseAccess)?.id ?? '');
  if (!resourceId) throw new Error('还没有选择商品数据库，请先连接数据库。');
  const { account_key: account, store_id: store } = services.currentScopedIdentity();
  if (!account) throw new Error('还没有读到当前账号，请稍后重试。');
  const remote = !isServedByHostOf(resourceId, state.databaseAccess);
  return { resourceId, remote, key: JSON.stringify([account, store, resourceId, remote]) };
}

function postingKey(): string {
  try {
    return mobilePostingAuthorizationContext().key;
  } catch {
    return '';
  }
}

/** The session for checkout and cashier requests; by force a fresh one. */
export async function mobilePostingAuthorization(force = false): Promise<DatabaseAccessSession> {
  const { resourceId, remote, key } = mobilePostingAuthorizationContext();
  const purpose = { resourceId, remote, withoutToken: true };
  if (!force) {
    const { postingSession: last, databaseAccessSession: present } = state;
    if (last?.key === key && sessionServes(last.session, purpose)) return last.session;
    if (sessionServes(present, purpose)) return present;
    const running = postingSessions.running([key]);
    if (running) return running;
  }
  const isCurrent = () => postingKey() === key;
  return postingSessions.start([key], async (isNewest) => {
    const reply = await requestFurtherSession(resourceId, remote);
    if (!sessionServes(reply, purpose)) throw accessLost(unusableSession);
    const session = await services.rememberOfflineAuthorizationLease(reply, isCurrent);
    refuseUnless(isCurrent);
    if (isNewest()) state.postingSession = { key, session };
    return session;
  });
}
