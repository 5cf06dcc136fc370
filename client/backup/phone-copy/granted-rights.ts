import type { OfflineAuthorizationLease } from '../../../contract/core';
import type { Id } from '../../../contract/values';
import { currentUser } from '../../core/rights/scoped-identity';
import { services } from '../../core/services';
import { state } from '../../core/state';

let granted: OfflineAuthorizationLease | null = null;

function grantsTheSame(one: OfflineAuthorizationLease, other: OfflineAuthorizationLease): boolean {
  const fields = ['user_id', 'resource_id', 'device_id', 'permission_version'] as const;
  const permissions = [one, other].map((lease) => lease.permissions.toSorted().join());
  return fields.every((field) => one[field] === other[field]) && permissions[0] === permissions[1];
}

/**
 * Under which lease the phone shows a database's products. Each connection brings a new one, and while the phone verifies
 * it there is none: as long as they grant the same, the first one stands for all of them, and the list under the user's
 * thumb stays. Whoever reads the copy needs the lease that is in force.
 */
export function grantedRights(resource: { id: Id } | null): OfflineAuthorizationLease | null {
  const user = currentUser();
  const lease = services.activeOfflineAuthorizationLease(user, resource);
  if (lease) {
    if (!granted || !grantsTheSame(granted, lease)) granted = lease;
    return granted;
  }
  const isBeingRenewed = Boolean(state.pendingLeaseVerification);
  const isOfThese =
    String(granted?.user_id) === String(user?.id) && String(granted?.resource_id) === String(resource?.id);
  return isBeingRenewed && isOfThese ? granted : null;
}
