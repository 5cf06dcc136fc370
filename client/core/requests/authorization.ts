/*
 * Settles, before a request is sent, whether it may go out at all, by which route, and with which
 * session and headers. `beginCall` runs the quick checks and takes the posting key;
 * `authorizeCall` then finds the route, waits for the sessions, compares them with what was meant
 * and writes the headers. The connection and its sessions are shared state that can change during
 * those waits, so identities taken earlier are compared again afterwards.
 */
import { csrfCookie, headers as headerNames } from '../../../contract/core';
import type { DatabaseAccessSession } from '../../../contract/database';
import { accessLost } from '../connection-errors';
import { holdCurrent } from '../current';
import { isWindowsFullCatalogMode } from '../host/mode';
import { requestPermission } from '../rights/device-permissions';
import { type DatabaseRequestRoute, services } from '../services';
import {
  catalogDatabaseSession,
  ensureLanDatabaseSession,
  mobilePostingAuthorization,
} from '../sessions/access-session';
import { accessToken, accountScope, connectedResourceId, connectionGeneration } from '../sessions/connection-scope';
import { cookieValue } from '../sessions/cookie-value';
import { databaseRequestRoute } from '../sessions/database-route';
import type { RequestKind } from '../sessions/request-paths';
import { state } from '../state';
import { type ApiCall, type AuthorizedCall, goesToLanHost, recordCatalogRead } from './call';
import { ApiError } from './error';
import type { RepeatableOptions } from './options';
import { namedCatalogResource, permissionRefusal, refusals } from './refusals';

/**
 * `api` asks this before the call is built and again after authorization, since the page's key may
 * change during the wait. A request without a key passes.
 */
export function refuseOtherProductScope({ productSaveScopeKey }: RepeatableOptions): void {
  if (productSaveScopeKey && productSaveScopeKey !== services.posProductMetadataCacheKey()) {
    throw new Error(refusals.productScope);
  }
}

export function refuseMissingPermission(path: string): void {
  const needed = requestPermission(path);
  if (!needed) return;
  const refusal = permissionRefusal(needed, services.selectedDatabaseResource(), state.databaseConnection?.mode);
  if (refusal) throw refusal;
}

function isPosting(kind: RequestKind): boolean {
  return kind.isCheckoutPosting || kind.isPostingCashier || kind.isCashierPosting;
}

/** The account and database a checkout request was begun under; it isn't sent under any other. */
export function postingKeyOf(kind: RequestKind, headers: Headers, { postingScopeKey }: RepeatableOptions): string {
  if (!isPosting(kind)) return '';
  const { key, resourceId } = services.mobilePostingAuthorizationContext();
  const named = headers.get(headerNames.databaseResource);
  // A cashier request that names no database passes; one that names another than the posting
  // context's stops before a session is fetched for it.
  if (kind.isCashierPosting && named && named !== resourceId) throw new Error(refusals.postingResource);
  if (postingScopeKey && postingScopeKey !== key) throw new Error(refusals.postingScope);
  return key;
}

/** Checkout, cashiers and the store catalogue bring sessions of their own. */
function usesPageSession(call: ApiCall, route: DatabaseRequestRoute): boolean {
  const { kind } = call;
  // A LAN host needs the page's session even for checkout and cashier requests, so this comes
  // before the kinds are looked at.
  if (goesToLanHost(route)) return true;
  return carriesDatabaseSession(call, route) && !isPosting(kind) && !kind.isCashier && !kind.isStoreCatalog;
}

async function preparePageSession(call: ApiCall, route: DatabaseRequestRoute): Promise<void> {
  if (!usesPageSession(call, route)) return;
  try {
    await ensureLanDatabaseSession(route);
  } catch (error) {
    // The request doesn't go out in this case, so the failed session is recorded as the failure of
    // the catalogue read.
    recordCatalogRead(call, error);
    throw error;
  }
}

async function chooseSession({ kind, options, postingKey }: ApiCall): Promise<DatabaseAccessSession | null> {
  if (!isPosting(kind)) return kind.isCashier ? mobilePostingAuthorization() : state.databaseAccessSession;
  const session = await mobilePostingAuthorization(options.postingAuthorizationRetried === true);
  // The account or database may have changed during the wait: a request begun under key A must not
  // take a session fetched under key B.
  if (services.mobilePostingAuthorizationContext().key !== postingKey) throw new Error(refusals.postingScope);
  return session;
}

function refuseReadOnlyDatabase(call: ApiCall, route: DatabaseRequestRoute): void {
  if (!call.kind.isWrite || !route.isDirectDatabaseRequest || !isWindowsFullCatalogMode()) return;
  if (services.databaseBackupReadOnly()) throw new ApiError(409, { message: refusals.readOnlyBackup });
}

/** The store catalogue is reached under a session of its own, whatever the caller asked for. */
function sessionForCatalog(call: ApiCall, route: DatabaseRequestRoute): Promise<DatabaseAccessSession | null> {
  const resourceId = namedCatalogResource(call.path, call.options.body, route.resourceId);
  // `addAuthorization` writes both headers again only when there is a session. Without these
  // deletions a null session would leave the values set earlier on the request.
  call.headers.delete(headerNames.databaseAccess);
  call.headers.delete(headerNames.databaseResource);
  return catalogDatabaseSession(resourceId);
}

function refuseOtherInquiryStore({ namedDatabase }: RequestKind, session: DatabaseAccessSession | null): void {
  if (!namedDatabase) return;
  // Without a session the connected database alone decides. With database 7 named and connected, a
  // session for 8 is still refused.
  const isSame = namedDatabase === connectedResourceId() && (!session || String(session.resource_id) === namedDatabase);
  if (!isSame) throw new Error(refusals.inquiryStore);
}

/** Decides where the request goes and under what session; refuses it when that isn't what the caller meant. */
export async function authorizeCall(call: ApiCall): Promise<AuthorizedCall> {
  const route = databaseRequestRoute(call.path, call.method);
  await preparePageSession(call, route);
  // Reads `state.databaseAccessSession` for ordinary requests, so the page session has to be
  // prepared first.
  let session = await chooseSession(call);
  // Taken before the catalogue session is awaited, so that a change of database or sign-in during
  // that wait shows in these tests.
  const isSameDatabase = holdCurrent(connectedResourceId, accountScope);
  const isSameConnection = holdCurrent(connectionGeneration, connectedResourceId, accountScope);
  refuseReadOnlyDatabase(call, route);
  if (call.kind.isStoreCatalog) session = await sessionForCatalog(call, route);
  refuseOtherInquiryStore(call.kind, session);
  // A missing session counts as '' and so fails against any database that the route names.
  if (goesToLanHost(route) && String(session?.resource_id ?? '') !== route.resourceId) {
    throw accessLost(refusals.lanAuthorization);
  }
  const isSameAccess = holdCurrent(connectionGeneration, connectedResourceId, accessToken);
  const authorized = { ...call, route, session, isSameConnection, isSameDatabase, isSameAccess };
  addAuthorization(authorized);
  return authorized;
}

/**
 * Decides both whether a page session is prepared and whether the session's headers are set. A
 * catalogue read that goes through the server counts only when the read guard returned a
 * connection.
 */
function carriesDatabaseSession({ kind, guard }: ApiCall, route: DatabaseRequestRoute): boolean {
  return (
    route.isDirectDatabaseRequest ||
    Boolean(kind.namedDatabase) ||
    (kind.isCatalogRead && guard !== null) ||
    isPosting(kind) ||
    kind.isCashier ||
    kind.isNamedProductRead ||
    kind.isStoreCatalog
  );
}

function addAuthorization(call: AuthorizedCall): void {
  const { headers, kind, route, session } = call;
  // The token belongs to this page's own origin: no other host may learn it.
  if (kind.isWrite && !goesToLanHost(route)) headers.set(headerNames.csrf, cookieValue(csrfCookie));
  if (session && carriesDatabaseSession(call, route)) {
    headers.set(headerNames.databaseAccess, session.access_token);
    headers.set(headerNames.databaseResource, String(session.resource_id));
  }
}
