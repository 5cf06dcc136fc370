import { randomUUID } from 'node:crypto';
import type { OfflineAuthorizationLease } from '../../contract/core';
import { staffRole } from '../core/users';
import type { Shop } from '../shop';
import { type AccountRights, accountRights, type Caller } from './grants';

/** A long weekend without a connection must not close the shop. */
const lastsMs = 7 * 86_400_000;

/**
 * What a device may go on doing without a connection; nothing for those who neither read products nor sell. A phone keeps
 * a copy of the whole shop and shows of it what this permits: the rights are those of the network where the device is.
 */
export function issueLease(shop: Shop, caller: Caller, rights: AccountRights): OfflineAuthorizationLease | undefined {
  const { permissions } = rights;
  if (!permissions.includes('view_products') && !permissions.includes('checkout_sale')) return undefined;
  const now = shop.now();
  return shop.leases.sign({
    lease_id: randomUUID(),
    user_id: caller.accountId,
    resource_id: rights.resource.id,
    device_id: caller.deviceId,
    grant_id: rights.grant?.id ?? `owner-${rights.resource.id}`,
    grant_version: rights.grant?.version ?? rights.resource.version,
    permission_version: rights.permissionVersion,
    permissions: [...permissions],
    staff_role: staffRole(rights) ?? 'employee',
    database_fingerprint: rights.resource.database_fingerprint,
    cashier_signing_key: shop.cashierGrants.key,
    issued_at: new Date(now).toISOString(),
    expires_at: new Date(now + lastsMs).toISOString(),
  });
}

/** Whether a device's authorization still says what the account may do. */
export function isLeaseCurrent(shop: Shop, caller: Caller, lease: Record<string, unknown>): boolean {
  if (!shop.leases.isGenuine(lease)) return false;
  const { user_id, device_id, resource_id, permission_version, expires_at } = lease;
  if (user_id !== caller.accountId || device_id !== caller.deviceId) return false;
  if (typeof resource_id !== 'string' || typeof expires_at !== 'string') return false;
  if (Date.parse(expires_at) <= shop.now()) return false;
  return [false, true].some(
    (remote) => accountRights(shop.db, resource_id, caller, remote)?.permissionVersion === permission_version,
  );
}
