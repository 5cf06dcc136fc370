import { type DatabaseResource, permissionCodes } from '../../../contract/database';
import { state } from '../../core/state';
import { accountId } from '../page-facts';

/** When the network is back, the page goes on with it until the databases have been listed. */
let hasBegunOffline = false;

/**
 * Without a network nobody lists the account's databases. The signed lease still names the one on which this device may
 * go on working, and the overview that the device kept knows its shop.
 */
export function databaseUnderLease(): DatabaseResource | null {
  hasBegunOffline ||= window.LumatraOffline?.isOffline === true;
  const lease = hasBegunOffline ? window.lumatraOfflineAuthorizationLease : null;
  if (!lease || String(lease.user_id) !== accountId()) return null;
  const id = String(lease.resource_id);
  const store = state.dashboard?.stores.find(({ database_resource_id }) => String(database_resource_id) === id);
  const isOwner = lease.staff_role === 'owner';
  const permissions = permissionCodes.filter((code) => lease.permissions.includes(code));
  const mayRead = permissions.includes('view_products');
  const scopes = { lan_read: mayRead, lan_write: false, remote_read: false, remote_write: false };
  return {
    id,
    name: store?.name ?? '',
    shop_name: store?.name ?? '',
    database_name: '',
    database_fingerprint: lease.database_fingerprint,
    owner_user_id: store?.owner_user_id ?? '',
    owner_username: store?.owner_username ?? '',
    ...(!isOwner && { grant_id: lease.grant_id }),
    is_owner: isOwner,
    access_status: isOwner ? 'owner' : 'active',
    effective_access_scopes: scopes,
    granted_access_scopes: scopes,
    permissions,
    developer_remote_allowed: true,
    permission_version: lease.permission_version,
    registered: true,
    online: false,
    connection_online: false,
    computer_name: '',
    lan_url: store?.database_lan_url ?? '',
    lan_urls: [],
    lan_ready: false,
    product_count: store?.row_count ?? 0,
  };
}
