import type { Database } from 'better-sqlite3';
import type { StaffRole } from '../../contract/core';
import type { AccessStatus, PermissionCode } from '../../contract/database';
import type { Id } from '../../contract/values';
import { notFound } from '../requests/errors';
import { allPermissions, type GrantRights, heldRights, networkPermissions } from './rights';

export interface Resource {
  id: Id;
  store_id: Id;
  name: string;
  shop_name: string;
  database_name: string;
  database_fingerprint: string;
  /** Null while its computer belongs to no account. */
  owner_id: Id | null;
  computer_name: string;
  /** Kept by a computer other than this machine's own host. */
  elsewhere: 0 | 1;
  /** Shared with the shop's older program. */
  legacy: 0 | 1;
  version: number;
  created_at: number;
  updated_at: number;
}

/** The rights of one account's device in one store. */
export interface Grant {
  id: Id;
  resource_id: Id;
  account_id: Id;
  status: AccessStatus;
  version: number;
  staff_role: Exclude<StaffRole, 'owner'> | null;
  rights: GrantRights;
  requested_rights: GrantRights | null;
  device_id: string;
  device_name: string;
  device_model: string;
  /** People of the shop work at any of its devices; others only at the one that was paired. */
  any_device: 0 | 1;
  created_at: number;
  last_used_at: number | null;
}

export type GrantRow = Omit<Grant, 'rights' | 'requested_rights'> & { rights: string; requested_rights: string | null };

export function findStore(db: Database, storeId: Id): Resource | undefined {
  return db.prepare<[Id], Resource>('SELECT * FROM resources WHERE store_id = ?').get(storeId);
}

export function grantOf(row: GrantRow): Grant {
  return {
    ...row,
    rights: heldRights(JSON.parse(row.rights), row.staff_role !== null),
    requested_rights: row.requested_rights === null ? null : JSON.parse(row.requested_rights),
  };
}

export const allResources = (db: Database): Resource[] => db.prepare<[], Resource>('SELECT * FROM resources').all();

export function findResource(db: Database, id: Id): Resource | undefined {
  return db.prepare<[Id], Resource>('SELECT * FROM resources WHERE id = ?').get(id);
}

export function requireResource(db: Database, id: Id): Resource {
  const resource = findResource(db, id);
  if (!resource) throw notFound('没有找到该商品数据库。');
  return resource;
}

/** Who asks: an account at one of its devices. */
export interface Caller {
  accountId: Id;
  deviceId: string;
}

/** The grant that counts for this device; an active one before one that was withdrawn. */
export function findGrant(db: Database, resourceId: Id, { accountId, deviceId }: Caller): Grant | undefined {
  const row = db
    .prepare<[Id, Id, string], GrantRow>(
      `SELECT * FROM grants WHERE resource_id = ? AND account_id = ? AND (any_device OR device_id = ?)
       ORDER BY status = 'active' DESC, created_at DESC LIMIT 1`,
    )
    .get(resourceId, accountId, deviceId);
  return row && grantOf(row);
}

/** What an account may do in a store now, over one kind of network. */
export interface AccountRights {
  resource: Resource;
  isOwner: boolean;
  grant?: Grant;
  permissions: readonly PermissionCode[];
  /** Changes with every change of the rights, and so ends the sessions that were opened under the old ones. */
  permissionVersion: string;
}

/** Nothing when the account has no rights in the store, or they are suspended or withdrawn. */
export function accountRights(
  db: Database,
  resourceId: Id,
  caller: Caller,
  remote: boolean,
): AccountRights | undefined {
  const resource = findResource(db, resourceId);
  if (!resource) return undefined;
  if (resource.owner_id === caller.accountId) {
    return {
      resource,
      isOwner: true,
      permissions: allPermissions,
      permissionVersion: `owner-${resource.version}`,
    };
  }
  const grant = findGrant(db, resourceId, caller);
  if (grant?.status !== 'active') return undefined;
  const permissions = networkPermissions(grant.rights, grant.staff_role !== null)[remote ? 'remote' : 'lan'];
  if (permissions.length === 0) return undefined;
  // Not in the lists of a grant: there devices take it for the right to the reports too.
  if (permissions.includes('edit_product')) permissions.push('write');
  return { resource, isOwner: false, grant, permissions, permissionVersion: `${grant.id}-${grant.version}` };
}

/** On whichever network. */
export const hasAccess = (db: Database, resourceId: Id, caller: Caller): boolean =>
  permissionVersion(db, resourceId, caller) !== undefined;

/** The same for one right. */
export function hasPermission(db: Database, resourceId: Id, caller: Caller, permission: PermissionCode): boolean {
  return [false, true].some((remote) =>
    accountRights(db, resourceId, caller, remote)?.permissions.includes(permission),
  );
}

/** The same on each network; nothing for those without access. */
export function permissionVersion(db: Database, resourceId: Id, caller: Caller): string | undefined {
  const rights = accountRights(db, resourceId, caller, false) ?? accountRights(db, resourceId, caller, true);
  return rights?.permissionVersion;
}

/** Changes with the rights of this device and, for the owner, with those of every other. */
export function accessVersion(db: Database, resourceId: Id, caller: Caller): string {
  if (findResource(db, resourceId)?.owner_id !== caller.accountId) {
    const grant = findGrant(db, resourceId, caller);
    return grant ? `${grant.id}-${grant.version}` : '';
  }
  const versions = db
    .prepare<[Id], string>("SELECT id || '-' || version FROM grants WHERE resource_id = ? ORDER BY id")
    .pluck();
  return versions.all(resourceId).join();
}

/** The store that a request means when it names none: the account's own, else the first one open to it. */
export function firstResource(db: Database, { accountId, deviceId }: Caller): Id | undefined {
  return db
    .prepare<[Id, Id, string, Id], Id>(
      `SELECT id FROM resources LEFT JOIN settings ON settings.name = 'host_resource_id' AND settings.value = id
       WHERE owner_id = ?
          OR id IN (SELECT resource_id FROM grants WHERE account_id = ? AND status = 'active' AND (any_device OR device_id = ?))
       ORDER BY owner_id = ? DESC, settings.value IS NULL, created_at`,
    )
    .pluck()
    .get(accountId, accountId, deviceId, accountId);
}
