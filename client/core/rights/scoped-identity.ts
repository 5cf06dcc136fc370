import { csrfCookie, type User } from '../../../contract/core';
import { type ScopedIdentity, services } from '../services';
import { cookieValue } from '../sessions/cookie-value';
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

/**
 * Changes with the sign-in, the chosen database, the rights there and the way to it: what was asked under another one is
 * dropped. A JSON list; `core/bridge/team-backup-scope.ts` names its places.
 */
export function teamPanelScope(): string {
  const resource = services.selectedDatabaseResource(state.databaseAccess);
  const { databaseConnection: connection, databaseAccessSession: session } = state;
  const parts = [
    currentUser()?.id,
    cookieValue(csrfCookie),
    resource?.id,
    resource?.database_fingerprint,
    resource?.grant_id || resource?.owner_user_id,
    resource?.grant_version ?? session?.grant_version,
    session?.permission_version,
    connection?.mode,
    connection?.base_url,
    connection?.resource_id,
    session?.resource_id,
  ];
  return JSON.stringify(parts.map((part) => String(part ?? '')));
}

/** Under which account and database the checkout and the store's labels keep their data on this device. */
export function lumatraOutageAccountContext(): { account_key: string; resource_id: string } {
  const { account_key, resource_id } = currentScopedIdentity();
  return { account_key, resource_id };
}
