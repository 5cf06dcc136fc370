import { csrfCookie, type User } from '../../../contract/core';
import type { ScopedIdentity } from '../identity';
import { services } from '../services';
import { cookieValue } from '../sessions/cookie-value';
import { activeOfflineAuthorizationLease } from '../sessions/lease-bookkeeping';
import { whoseIs } from '../sessions/whose';
import { state } from '../state';

/** The overview names the signed-in user before the account page has been read. */
export function currentUser(): User | null {
  return state.dashboard?.current_user ?? state.account;
}

const textOf = (value: unknown): string => String(value ?? '');

/** What the page knows at this moment; each text is empty until then. */
function learntIdentity(): Pick<ScopedIdentity, 'account_key' | 'store_id' | 'resource_id'> {
  const user = currentUser();
  return {
    account_key: textOf(user?.id || user?.user_number || user?.username),
    store_id: textOf(user?.store_id || state.dashboard?.own_pos_store_id),
    resource_id: textOf(services.selectedDatabaseResource(state.databaseAccess)?.id),
  };
}

/** The account's databases have been listed, and none of them is for this device. */
const hasNoDatabase = (resourceId: string): boolean => resourceId === '' && Boolean(state.databaseAccess?.resources);

/** The last known one, as far as it still holds. */
function lastIdentity({ account_key, resource_id }: { account_key: string; resource_id: string }) {
  const { lastKnownIdentity: last } = state;
  if (!last || hasNoDatabase(resource_id)) return null;
  const whose = whoseIs([last.account_key, last.resource_id], [account_key, resource_id]);
  return whose === 'another' ? null : last;
}

/**
 * Whose shop this page works for, and under what rights: the one answer for sign-in, connection, orders and sales. What
 * isn't known at the moment is as it was last. An authorization that has run out or was taken away counts for nothing, but
 * the device and its rights stay named: whoever gets it back goes on where he was.
 */
export function currentScopedIdentity(): ScopedIdentity {
  const learnt = learntIdentity();
  const last = lastIdentity(learnt);
  const account_key = learnt.account_key || (last?.account_key ?? '');
  const resource_id = learnt.resource_id || (last?.resource_id ?? '');
  const lease = activeOfflineAuthorizationLease({ id: account_key }, { id: resource_id });
  const identity = {
    account_key,
    store_id: learnt.store_id || (last?.store_id ?? ''),
    resource_id,
    device_id: textOf(lease?.device_id ?? last?.device_id),
    permission_version: textOf(lease?.permission_version ?? last?.permission_version),
    lease_id: textOf(lease?.lease_id),
    lease_valid: lease !== null,
    permissions: Array.isArray(lease?.permissions) ? lease.permissions : [],
    offline_lease: lease,
  };
  if (account_key && resource_id) state.lastKnownIdentity = identity;
  return identity;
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

/**
 * The labels' requests go out under the page's session. Right after another window has chosen another shop, that is still
 * the session of `former_resource_id`.
 */
export function labelAccountContext(): ReturnType<NonNullable<Window['labelAccountContext']>> {
  const context = lumatraOutageAccountContext();
  const connected = String(state.databaseAccessSession?.resource_id ?? '');
  return connected && connected !== context.resource_id ? { ...context, former_resource_id: connected } : context;
}
