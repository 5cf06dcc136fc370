import type { OfflineAuthorizationLease } from '../../../contract/core';
import type { Id } from '../../../contract/values';
import { isAndroidApp } from '../../core/host/mode';
import { currentUser } from '../../core/rights/scoped-identity';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { ProjectedDatabaseResource } from '../../database/services';

/** The database whose products the phone keeps a copy of; null where it keeps none. */
export function androidProductBackupResource(): ProjectedDatabaseResource | null {
  if (!isAndroidApp() || !window.VarnoAndroid?.getProductBackupStatus) return null;
  const resource = services.selectedDatabaseResource(state.databaseAccess);
  const isOpen = resource?.is_owner || resource?.access_status === 'active';
  return resource?.id && isOpen ? resource : null;
}

/** The products of the connected database can be read now. */
export function androidCatalogOnline(): boolean {
  const mode = state.databaseConnection?.mode;
  const isConnected = mode === 'lan' || mode === 'remote' || mode === 'local';
  return isConnected && navigator.onLine !== false && !window.LumatraOffline?.isOffline;
}

/** What this device may see of the copy; null when that is nothing. */
export function phoneCopyLease(resource: { id: Id } | null): OfflineAuthorizationLease | null {
  const lease = services.activeOfflineAuthorizationLease(currentUser(), resource);
  return lease?.permissions?.includes('view_products') ? lease : null;
}

/** Whose copy it is: the database and the account. Empty while either is unknown. */
export function androidBackupHistoryScope(): string {
  const resourceId = androidProductBackupResource()?.id;
  const accountId = currentUser()?.id;
  return resourceId && accountId ? `${resourceId}|${accountId}` : '';
}
