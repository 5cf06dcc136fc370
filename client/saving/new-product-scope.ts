import type { OfflineAuthorizationLease } from '../../contract/core';
import { currentUser } from '../core/rights/scoped-identity';
import { services } from '../core/services';
import { state } from '../core/state';
import type { ProjectedDatabaseResource } from '../database/services';
import type { OfflineNewProductScope } from './services';

/** Whose new products this device may keep. Whatever belongs to another account or shop is neither seen nor sent. */

const changesProducts = ['write', 'edit_product'];

function isOfDatabase(lease: OfflineAuthorizationLease, { database_fingerprint }: ProjectedDatabaseResource): boolean {
  const prints = [lease.database_fingerprint, database_fingerprint];
  return !prints.every(Boolean) || prints[0] === prints[1];
}

function mayCreate(lease: OfflineAuthorizationLease, resource: ProjectedDatabaseResource): boolean {
  const { permissions, staff_role } = lease;
  const listed = resource.effective_permissions ?? resource.permissions ?? [];
  return (
    permissions.includes('view_products') &&
    isOfDatabase(lease, resource) &&
    (staff_role === 'owner' ||
      (resource.is_owner && changesProducts.every((right) => permissions.includes(right))) ||
      permissions.includes('create_product') ||
      listed.includes('create_product'))
  );
}

/** For whom the phone's last lease granted it: each connection brings a new one, and while it is verified there is none. */
let grantedKey = '';

function isGrantedOnPhone(key: string, resource: ProjectedDatabaseResource): boolean {
  const lease = services.activeOfflineAuthorizationLease(currentUser(), resource);
  if (!lease) return Boolean(state.pendingLeaseVerification) && grantedKey === key;
  const isGranted = mayCreate(lease, resource);
  grantedKey = isGranted ? key : '';
  return isGranted;
}

/** Null while nobody may create products here without the database. */
export function offlineNewProductScope(): OfflineNewProductScope | null {
  const scope = services.currentDatabaseBackupScope();
  const resource = services.selectedDatabaseResource(state.databaseAccess);
  const { accountId, resourceId, deviceId, authorized, android } = scope;
  if (!accountId || !resourceId || !authorized || !resource) return null;
  const key = JSON.stringify([accountId, resourceId, deviceId, resource.database_fingerprint ?? '']);
  return !android || isGrantedOnPhone(key, resource) ? { ...scope, key } : null;
}
