import { isAndroidFullCatalogMode, isWindowsFullCatalogMode } from '../../core/host/mode';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { currentUser } from '../../core/rights/scoped-identity';
import { services } from '../../core/services';
import { connectionGeneration } from '../../core/sessions/connection-scope';
import { state } from '../../core/state';
import { isSameId } from '../../core/values/same-id';
import type { ProjectedDatabaseResource } from '../../database/services';
import { grantedRights } from '../phone-copy/granted-rights';
import type { DatabaseBackupApiContext, DatabaseBackupScope } from '../services';

export const withoutLease = 'none';

/** The inquiry shows the chosen database, and the page belongs to the person who signed in. */
function agreesWithPage(accountId: string, resource: ProjectedDatabaseResource | null): boolean {
  const shown = services.inquiryStoreDatabaseResource();
  const signedIn = state.signedInIdentity;
  return (!shown || isSameId(shown.id, resource?.id)) && (!signedIn || isSameId(signedIn.id, accountId));
}

/** Only the computer that keeps the account's own database has a backup of it. */
function isOwnDatabaseHere(resource: ProjectedDatabaseResource | null): boolean {
  const access = state.databaseAccess;
  return (
    isWindowsFullCatalogMode() &&
    access?.local_store_access === true &&
    access.is_store_computer === true &&
    resource?.is_owner === true &&
    isSameId(access.local_resource_id, resource.id)
  );
}

export function currentDatabaseBackupScope(): DatabaseBackupScope {
  const user = currentUser();
  const accountId = String(user?.id ?? '');
  const resource = services.selectedDatabaseResource(state.databaseAccess);
  const android = isAndroidFullCatalogMode();
  const lease = android ? grantedRights(resource) : null;
  const mayRead = android
    ? lease?.permissions?.includes('view_products') === true &&
      state.androidCatalogDeniedScope !== services.androidCatalogScope()
    : isOwnDatabaseHere(resource);
  return {
    accountId,
    resourceId: String(resource?.id ?? ''),
    deviceId: lease?.device_id ?? withoutLease,
    permissionKey: `${lease?.permission_version ?? withoutLease}|${chosenStoreId()}`,
    authorized: mayRead && agreesWithPage(accountId, resource),
    android,
  };
}

/** What the page's data from a backup belong to. */
export function backupScopeKey({ accountId, resourceId, permissionKey, android }: DatabaseBackupScope): string {
  return JSON.stringify([accountId, resourceId, permissionKey, android]);
}

/** Account, database and store: what stays the same while the page tries the database again. */
export function databaseBackupReadOnlyKey(): string {
  const { accountId, resourceId } = currentDatabaseBackupScope();
  return JSON.stringify([accountId, resourceId, chosenStoreId()]);
}

export function databaseBackupApiContext(): DatabaseBackupApiContext {
  return { scope: currentDatabaseBackupScope(), generation: connectionGeneration(), storeId: chosenStoreId() };
}

/** What the page didn't know yet can't have changed: its first replies come before it has an account or a database. */
function isStill<Value extends string | number>(before: Value, now: Value): boolean {
  return !before || before === now;
}

export function databaseBackupApiContextCurrent({ scope, generation, storeId }: DatabaseBackupApiContext): boolean {
  return isStill(generation, connectionGeneration()) && isStill(storeId, chosenStoreId()) && isSameDatabase(scope);
}

/** Neither the account nor the database changed since. */
export function isSameDatabase({ accountId, resourceId }: DatabaseBackupApiContext['scope']): boolean {
  const current = currentDatabaseBackupScope();
  return isStill(accountId, current.accountId) && isStill(resourceId, current.resourceId);
}
