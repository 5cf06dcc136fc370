import type { Id } from '../../../contract/values';
import type { DatabaseConnectionState } from '../../database/services';
import { type DatabaseRequestRoute, services } from '../services';
import { siteOrigin } from '../site-origin';
import { state } from '../state';
import { safeLanBaseUrl } from './lan-address';
import { isCatalogReadPath, isDatabasePath, isNeverLan } from './request-paths';

/** What the account's databases say about this page's own computer. */
export interface HostFacts {
  is_store_computer?: boolean;
  local_resource_id?: Id | null;
  resources?: { id: Id; is_owner: boolean }[];
}

/** What the way of a request depends on. */
export interface RouteSurroundings {
  /** This page's own origin. */
  origin: string;
  connection: DatabaseConnectionState | null;
  access: HostFacts | null;
  sessionResourceId: string;
  /** The database behind a store of the inquiry; empty when the store isn't on the list. */
  databaseBehindStore(storeId: string): string;
}

/** This page is served by the computer that holds the database. */
export function isServedByHostOf(resourceId: string, access: HostFacts | null): boolean {
  return access?.is_store_computer === true && resourceId !== '' && String(access.local_resource_id) === resourceId;
}

export function ownsDatabase(resourceId: string, access: HostFacts | null): boolean {
  return (
    access?.resources?.some((resource) => String(resource.id) === resourceId && resource.is_owner === true) ?? false
  );
}

export function routeRequest(address: string, method: string, around: RouteSurroundings): DatabaseRequestRoute {
  const { connection, origin } = around;
  const url = new URL(address, origin);
  const isLan = connection?.mode === 'lan';
  const connectedId = String(connection?.resource_id ?? '');

  const storeId = method === 'GET' && isCatalogReadPath(url.pathname) ? url.searchParams.get('store_id') : null;
  const isStoreRead = Boolean(isLan && storeId && connectedId && around.databaseBehindStore(storeId) === connectedId);
  const isDirectDatabaseRequest = isStoreRead || isDatabasePath(url.pathname);

  const base = isDirectDatabaseRequest && isLan && !isNeverLan(url.pathname) ? safeLanBaseUrl(connection.base_url) : '';
  // The host serves one database and knows no stores.
  if (isStoreRead) url.searchParams.delete('store_id');
  return {
    isDirectDatabaseRequest,
    isLanDirect: base !== '',
    isLocalOwnerDirect:
      base === origin && isServedByHostOf(connectedId, around.access) && ownsDatabase(connectedId, around.access),
    base,
    resourceId: connectedId || around.sessionResourceId,
    requestUrl: base ? new URL(url.pathname + url.search, `${base}/`).href : address,
  };
}

function databaseBehindStore(storeId: string): string {
  if (!state.dashboard?.stores.some((store) => String(store.id) === storeId)) return '';
  return String(services.inquiryStoreDatabaseResource(storeId)?.id ?? '');
}

/** How a request reaches the chosen database as the page is connected now. */
export function databaseRequestRoute(path: string, method = 'GET'): DatabaseRequestRoute {
  return routeRequest(path, method, {
    origin: siteOrigin(),
    connection: state.databaseConnection,
    access: state.databaseAccess,
    sessionResourceId: String(state.databaseAccessSession?.resource_id ?? ''),
    databaseBehindStore,
  });
}
