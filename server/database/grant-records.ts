/*
 * Reads grants for the owner of the databases they concern and turns them into the records that he
 * gets to see. Ownership is settled in the queries, by joining resources and comparing owner_id,
 * and the grant routes rely on this. The same record serves the list and the answer to a change.
 */
import type { Database } from 'better-sqlite3';
import type { DeviceGrantRecord } from '../../contract/database';
import type { Id } from '../../contract/values';
import { hasAvatar } from '../account/pictures/avatars';
import { findAccount } from '../core/accounts';
import { notFound } from '../requests/errors';
import { type Grant, type GrantRow, grantOf } from './grants';
import { instant, permissionsAnywhere } from './resources';
import { accessScopes, networkPermissions } from './rights';
import { shopRole } from './shop-roles';

/** The grants on every database that an account owns, for its owner to see and change. */
export function grantsOfOwner(db: Database, ownerId: Id): DeviceGrantRecord[] {
  // The oldest come first, whatever their status, so ended grants are among them. A database whose
  // owner_id is null matches no owner.
  return db
    .prepare<[Id], GrantRow>(
      `SELECT grants.* FROM grants JOIN resources ON resources.id = grants.resource_id
       WHERE resources.owner_id = ? ORDER BY grants.created_at`,
    )
    .all(ownerId)
    .map((row) => grantRecord(db, grantOf(row)));
}

/** A grant on someone else's database is as good as absent. */
export function ownedGrant(db: Database, id: Id, ownerId: Id): Grant {
  const row = db
    .prepare<[Id, Id], GrantRow>(
      `SELECT grants.* FROM grants JOIN resources ON resources.id = grants.resource_id
       WHERE grants.id = ? AND resources.owner_id = ?`,
    )
    .get(id, ownerId);
  if (!row) throw notFound('此授权已不存在，请刷新后核对。');
  return grantOf(row);
}

/**
 * Takes the grant as it is handed over and doesn't read it again: after a change the caller passes
 * the new values. An account that isn't found gives empty names, not an error.
 */
export function grantRecord(db: Database, grant: Grant): DeviceGrantRecord {
  const account = findAccount(db, grant.account_id);
  const networks = networkPermissions(grant.rights, grant.staff_role !== null);
  // One that is pending, rejected or revoked can't be edited. The route that approves and edits
  // makes the same test, so change both together.
  const live = grant.status === 'active' || grant.status === 'suspended';
  return {
    id: grant.id,
    resource_id: grant.resource_id,
    staff_role: shopRole(grant),
    status: grant.status,
    is_owner: false,
    permissions: permissionsAnywhere(networks),
    network_permissions: networks,
    granted_access_scopes: accessScopes(grant.rights),
    ...(grant.requested_rights ? { requested_access_scopes: accessScopes(grant.requested_rights) } : {}),
    developer_remote_allowed: true,
    user_id: grant.account_id,
    username: account?.username ?? '',
    display_name: account?.display_name ?? '',
    user_number: account?.user_number ?? '',
    avatar_url: hasAvatar(db, grant.account_id) ? grant.account_id : '',
    device_name: grant.device_name,
    device_model: grant.device_model,
    device_id: grant.device_id,
    grant_version: grant.version,
    last_used_at: grant.last_used_at === null ? null : instant(grant.last_used_at),
    can_edit: live,
    can_change_state: live,
    can_delete: live,
  };
}
