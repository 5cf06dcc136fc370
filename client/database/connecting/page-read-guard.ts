/*
 * Ties the general read guard to this page. It supplies a snapshot of account, database and
 * connection, decides which addresses count as reads of the chosen database, and gives the guard
 * two ways to get a connection: join the check that is running or force a new one. The start
 * function must run before other code can use the guard from the shared services.
 */
import { isAndroidFullCatalogMode } from '../../core/host/mode';
import { provide, services } from '../../core/services';
import { accountScope, connectionGeneration } from '../../core/sessions/connection-scope';
import { databaseOfStore, isCatalogReadPath, requestKind } from '../../core/sessions/request-paths';
import { siteOrigin } from '../../core/site-origin';
import { state } from '../../core/state';
import { accountId, isPageVisible } from '../page-facts';
import type { DatabaseReadContext } from '../services';
import { createDatabaseReadGuard } from './read-guard';

/**
 * Built anew at each call, so the guard can compare the state before and after a wait. The
 * resource id is an empty string when no database is selected.
 */
function context(): DatabaseReadContext {
  return {
    android: isAndroidFullCatalogMode(),
    accountId: accountId(),
    accountScope: accountScope(),
    resourceId: String(services.selectedDatabaseResource()?.id ?? ''),
    hidden: !isPageVisible(),
    pending: state.databaseDetectionPending === true,
    ready: services.databaseConnectionReadyForReuse(),
    session: state.databaseAccessSession,
    generation: connectionGeneration(),
  };
}

/** A list of the inquiry that comes from the chosen database, not from another store. */
function readsChosenDatabase(storeId: string): boolean {
  // Otherwise the store is looked up and protected only if the database behind it is the selected
  // one.
  if (databaseOfStore(storeId)) return true;
  const behind = services.inquiryStoreDatabaseResource(storeId);
  return behind !== null && String(behind.id) === String(services.selectedDatabaseResource()?.id ?? '');
}

function protectedRead(url: string): boolean {
  if (services.databaseRequestRoute(url, 'GET').isDirectDatabaseRequest) return true;
  const kind = requestKind(url, 'GET');
  if (kind.isStoreCatalog || kind.isNamedProductRead) return true;
  // The base address lets relative paths be parsed as well.
  const { pathname, searchParams } = new URL(url, siteOrigin());
  const storeId = searchParams.get('store_id') ?? '';
  // A list without a store_id isn't held back by this last test.
  return isCatalogReadPath(pathname) && storeId !== '' && readsChosenDatabase(storeId);
}

function reconnect(): Promise<unknown> {
  return services.loadDatabaseAccess({ force: true, trigger: 'read-authorization-resume' });
}

async function waitForConnection(): Promise<unknown> {
  // Not within the guard's own call: a check that has just been ended is replaced first.
  await Promise.resolve();
  // Joins a check that is already running, so that waiting reads don't each start one.
  const running = services.databaseDetection.whenSettled();
  if (running) return running;
  services.cancelDatabaseNetworkRefresh();
  return reconnect();
}

/** Product reads on the phone wait for the connection check instead of failing beside it. */
export function startDatabaseReadGuard(): void {
  // The window gets the factory, while the services below get one guard wired to this page.
  window.VarnoDatabaseReadGuard = { create: createDatabaseReadGuard };
  provide({
    databaseReadGuard: createDatabaseReadGuard({
      context,
      protectedRead,
      waitForConnection,
      reconnect,
      // A function, so the error is read when the guard asks and not at start-up.
      lastError: () => state.databaseConnectionError ?? null,
    }),
  });
}
