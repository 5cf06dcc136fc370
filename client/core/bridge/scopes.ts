/*
 * Works out names for local copies and the shop's name from the present user, the chosen database
 * and the offline leases. The state and the leases are read anew at each call, so a name follows a
 * change of user, database or rights. An empty string means that there is no name to use.
 */
import { isAndroidOfflineProductLookup } from '../host/mode';
import { currentUser } from '../rights/scoped-identity';
import { services } from '../services';
import { state } from '../state';
import { teamBackupScope as namedScope, type TeamBackupScope } from './team-backup-scope';

/** Under which names this device may keep and read its copies of the team's and the cashiers' records. */

function isOffline(): boolean {
  // One sign is enough, so a device with a network still counts as offline when its database is
  // unavailable.
  return (
    navigator.onLine === false || state.databaseConnection?.mode === 'unavailable' || isAndroidOfflineProductLookup()
  );
}

/**
 * Collects the facts and leaves the naming to namedScope. The catalogue's lease and the chosen
 * database's lease go in separately, as they may differ.
 */
export function teamBackupScope(): TeamBackupScope {
  const user = currentUser();
  return namedScope({
    panelScope: services.teamPanelScope(),
    offline: isOffline(),
    sessionResourceId: String(state.databaseAccessSession?.resource_id ?? ''),
    catalogLease: services.activeOfflineAuthorizationLease(user, services.catalogFoundationResource()),
    chosenLease: services.activeOfflineAuthorizationLease(
      user,
      services.selectedDatabaseResource(state.databaseAccess),
    ),
  });
}

/** The shop's name for receipts; empty for any database but the chosen one. */
export function cashierStoreName(resourceId: string): string {
  const resource = services.selectedDatabaseResource(state.databaseAccess);
  if (!resourceId || String(resource?.id ?? '') !== String(resourceId)) return '';
  const store = state.dashboard?.stores.find(
    ({ database_resource_id, name, onboarding_resource_view }) =>
      !onboarding_resource_view && String(database_resource_id) === String(resourceId) && name?.trim(),
  );
  // A store with a blank name was passed over above, so the resource's shop_name steps in, and
  // then the empty string.
  return store?.name || resource?.shop_name || '';
}

/** Only the owner's own lease names a copy of the cashier settings. */
export function cashierSettingsBackupContext(): { key: string; offline: boolean } {
  const resource = services.selectedDatabaseResource(state.databaseAccess);
  const lease = services.activeOfflineAuthorizationLease(currentUser(), resource);
  const isTrusted =
    lease !== null &&
    lease.staff_role === 'owner' &&
    lease.permissions.includes('view_products') &&
    Boolean(lease.database_fingerprint && lease.grant_id) &&
    (!resource?.database_fingerprint || resource.database_fingerprint === lease.database_fingerprint);
  // A fingerprint that contradicts the lease's ends here too, while a resource without one
  // doesn't. The offline flag is still reported.
  if (!isTrusted) return { key: '', offline: isOffline() };
  // A change in any of these six values gives another key, and so does another order. As JSON the
  // parts can't run into each other.
  const { user_id, resource_id, database_fingerprint, device_id, grant_id, permission_version } = lease;
  return {
    offline: isOffline(),
    key: JSON.stringify([user_id, resource_id, database_fingerprint, device_id, grant_id, permission_version]),
  };
}
