import type { User } from '../../../contract/core';
import { type ScopedIdentity, services } from '../services';
import { activeOfflineAuthorizationLease } from '../sessions/lease-bookkeeping';
import { state } from '../state';

/** The overview names the signed-in user before the account page has been read. */
export function currentUser(): User | null {
  return state.dashboard?.current_user ?? state.account;
}

/** Whose data the page shows right now, and under what rights. */
export function currentScopedIdentity(): ScopedIdentity {
  const user = currentUser();
  const resource = services.selectedDatabaseResource(state.databaseAccess);
  const lease = activeOfflineAuthorizationLease(user, resource);
  return {
    account_key: String(user?.id || user?.user_number || user?.username || ''),
    store_id: String(user?.store_id || state.dashboard?.own_pos_store_id || ''),
    resource_id: String(resource?.id ?? ''),
    device_id: String(lease?.device_id ?? ''),
    permission_version: String(lease?.permission_version ?? ''),
    lease_id: String(lease?.lease_id ?? ''),
    lease_valid: lease !== null,
    permissions: Array.isArray(lease?.permissions) ? lease.permissions : [],
    offline_lease: lease,
  };
}

/** Under which account and database the checkout and the store's labels keep their data on this device. */
export function lumatraOutageAccountContext(): { account_key: string; resource_id: string } {
  const { account_key, resource_id } = currentScopedIdentity();
  return { account_key, resource_id };
}
