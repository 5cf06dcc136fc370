/*
 * Builds the record by which a device sees a store database: the shop and its computer on one
 * side, what this caller may do there on the other. Ownership is checked before grants, and a
 * caller with neither gets no record. The list of a caller's databases is made from these same
 * records, and ownResource then picks the owner's one out of such a list.
 */
import type { Database } from 'better-sqlite3';
import type { AccessStatus, DatabaseResource, PermissionCode } from '../../contract/database';
import type { Id } from '../../contract/values';
import { findAccount } from '../core/accounts';
import { replacedText } from '../host/replaced-shop';
import type { Shop } from '../shop';
import { type Caller, findGrant, findResource, type Grant, type Resource } from './grants';
import { accessScopes, allPermissions, networkPermissions, ownerScopes } from './rights';

export const instant = (ms: number): string => new Date(ms).toISOString();

/** The store databases that an account may see: its own, and those for which this device was paired. */
export function resourcesOf(shop: Shop, caller: Caller): DatabaseResource[] {
  // UNION drops duplicates, so a database that is both owned and granted is listed once. Grants of
  // every status count, which is how a pending or suspended one still shows up. Owned databases
  // come first, then the rest by name.
  return shop.db
    .prepare<[Id, Id, string], { id: Id }>(
      `SELECT id FROM resources WHERE owner_id = ?
       UNION
       SELECT resource_id FROM grants WHERE account_id = ? AND (any_device OR device_id = ?)`,
    )
    .all(caller.accountId, caller.accountId, caller.deviceId)
    .flatMap(({ id }) => resourceRecord(shop, id, caller) ?? [])
    .sort((a, b) => Number(b.is_owner) - Number(a.is_owner) || a.name.localeCompare(b.name));
}

/** The account's own database; of several the chosen one, else the one on this computer. */
export function ownResource(
  shop: Shop,
  resources: readonly DatabaseResource[],
  chosen?: Id,
): DatabaseResource | undefined {
  // A chosen id that isn't among the owned ones is no error; the search moves on to this
  // computer's database, then to the first in the list. Without any owned database the result is
  // undefined.
  const own = resources.filter((resource) => resource.is_owner);
  return own.find(({ id }) => id === chosen) ?? own.find(({ id }) => id === shop.host.resourceId) ?? own[0];
}

/**
 * Unlike accountRights, this also returns a record for a grant that isn't active, so a record
 * alone is no proof of access: look at access_status.
 */
export function resourceRecord(shop: Shop, id: Id, caller: Caller): DatabaseResource | undefined {
  const resource = findResource(shop.db, id);
  if (!resource) return undefined;
  if (resource.owner_id === caller.accountId) return { ...described(shop, resource), ...ownerRights(resource) };
  const grant = findGrant(shop.db, id, caller);
  return grant && { ...described(shop, resource), ...grantedRights(grant) };
}

/**
 * The fields that depend on who asks. described leaves out exactly these keys, so neither half of
 * a record can overwrite the other.
 */
type Rights = Pick<
  DatabaseResource,
  | 'is_owner'
  | 'access_status'
  | 'effective_access_scopes'
  | 'granted_access_scopes'
  | 'requested_access_scopes'
  | 'permissions'
  | 'network_permissions'
  | 'developer_remote_allowed'
  | 'grant_id'
  | 'grant_version'
  | 'permission_version'
>;

/**
 * The version has the same form as in accountRights, such as "owner-3" for version 3, so that the
 * two can be compared.
 */
function ownerRights(resource: Resource): Rights {
  return {
    is_owner: true,
    access_status: 'owner',
    effective_access_scopes: ownerScopes,
    granted_access_scopes: ownerScopes,
    permissions: [...allPermissions],
    developer_remote_allowed: true,
    permission_version: `owner-${resource.version}`,
  };
}

/**
 * Status is passed on but not applied: scopes and permissions are those written in the grant, even
 * while it is pending. The extra 'write' that accountRights adds is left out here.
 */
function grantedRights(grant: Grant): Rights {
  const scopes = accessScopes(grant.rights);
  const networks = networkPermissions(grant.rights, grant.staff_role !== null);
  return {
    is_owner: false,
    access_status: grant.status satisfies AccessStatus,
    effective_access_scopes: scopes,
    granted_access_scopes: scopes,
    ...(grant.requested_rights ? { requested_access_scopes: accessScopes(grant.requested_rights) } : {}),
    permissions: permissionsAnywhere(networks),
    network_permissions: networks,
    developer_remote_allowed: true,
    grant_id: grant.id,
    grant_version: grant.version,
    permission_version: `${grant.id}-${grant.version}`,
  };
}

/**
 * Filtering the full list keeps its order and names each code once: view_products on both networks
 * and edit_product on the LAN alone give two entries.
 */
export function permissionsAnywhere(networks: { lan: PermissionCode[]; remote: PermissionCode[] }): PermissionCode[] {
  return allPermissions.filter((code) => networks.lan.includes(code) || networks.remote.includes(code));
}

/** The shop and the computer that keeps its database. Only this machine's own host answers on the store's network. */
function described(shop: Shop, resource: Resource): Omit<DatabaseResource, keyof Rights> {
  // For a database on another computer the LAN address is empty, the list of addresses has no
  // entries and lan_ready is false, whatever state this machine's host is in.
  const here = shop.host.resourceId === resource.id;
  const { productCount, categories } = shop.stores.summary(resource.id);
  const lanUrl = here ? shop.host.url : '';
  const replaced = replacedText(shop, resource);
  return {
    id: resource.id,
    name: resource.name,
    shop_name: resource.shop_name,
    database_name: resource.database_name,
    database_fingerprint: resource.database_fingerprint,
    owner_user_id: resource.owner_id ?? '',
    owner_username: ownerName(shop.db, resource),
    registered: true,
    online: shop.host.isOnline(resource),
    connection_online: shop.host.reaches(resource),
    ...(replaced ? { replaced } : {}),
    computer_name: resource.computer_name,
    lan_url: lanUrl,
    lan_urls: lanUrl ? [lanUrl] : [],
    lan_ready: here && shop.host.lan === 'ready',
    product_count: productCount,
    category_count: categories.length,
    updated_at: instant(resource.updated_at),
  };
}

/**
 * Empty when the database belongs to no account or the account isn't found.
 */
const ownerName = (db: Database, { owner_id }: Resource): string =>
  (owner_id && findAccount(db, owner_id)?.username) || '';
