/*
 * Builds complete server records for tests, all describing one small store that agrees with
 * itself: the owner has id '1', the database id '7', and the dashboard's current user is that
 * owner. Each function returns a new object with the caller's changes spread last, so a test names
 * only what matters to it. The spread is shallow: a nested object given in the changes replaces
 * the default one whole.
 */
import type { User } from '../../contract/core';
import type { Dashboard, DatabaseAccessData, DatabaseHost, DatabaseResource } from '../../contract/database';

/** For tests: what the server says of a small store, changed where a case needs it. */

export function storeDatabase(changes: Partial<DatabaseResource> = {}): DatabaseResource {
  // Used for both the effective and the granted scopes, so by default the two are one object. A
  // test that wants them to differ should pass its own object for one of them, not alter this one
  // in place.
  const scopes = {
    lan_read: true,
    lan_write: true,
    remote_read: true,
    remote_write: true,
    lan_access: true,
    owner_remote: true,
  };
  // The fingerprint follows the id: a change to id '8' gives 'fingerprint-8', so two databases in
  // one test are not taken for the same one.
  return {
    id: '7',
    name: '好运超市',
    shop_name: '好运超市',
    database_name: 'varno',
    database_fingerprint: `fingerprint-${changes.id ?? '7'}`,
    owner_user_id: '1',
    owner_username: 'lin',
    is_owner: true,
    access_status: 'owner',
    effective_access_scopes: scopes,
    granted_access_scopes: scopes,
    permissions: ['view_products', 'create_product'],
    developer_remote_allowed: true,
    permission_version: '1',
    registered: true,
    online: true,
    connection_online: true,
    computer_name: 'CAJA-1',
    lan_url: 'http://192.168.1.20:3001',
    lan_urls: [],
    lan_ready: true,
    product_count: 5000,
    ...changes,
  };
}

export function accessData(changes: Partial<DatabaseAccessData> = {}): DatabaseAccessData {
  // Starts from an owner with one database and no store computer. The flags for pairing and grants
  // are off, so a test has to switch on what it relies on.
  return {
    resources: [storeDatabase()],
    resource_limit: 1,
    local_resource_id: null,
    local_store_access: false,
    is_store_computer: false,
    local_legacy_connection: null,
    grants: [],
    audit_events: [],
    host_pairing: false,
    host_detected: false,
    host_bound: false,
    authorization_available: false,
    authorization_resources: [],
    authorization_allowed: false,
    authorization_locked: false,
    can_revoke_grants: false,
    grants_per_resource: false,
    grant_cards: false,
    can_change_grant_state: false,
    grant_state_supported: false,
    can_delete_grants: false,
    ...changes,
  };
}

const capabilities = {
  developer_access: false,
  manage_database: true,
  manage_devices: true,
  manage_staff: true,
  own_database: true,
  work_offline: true,
};

/**
 * One constant shared by the tests that import it, and by the dashboards that overview builds;
 * copy it with a spread instead of changing it.
 */
export const storeOwner: User = {
  id: '1',
  username: 'lin',
  user_number: '100001',
  role: 'owner',
  display_name: 'Lin',
  developer_access: false,
  store_id: null,
  staff_role: 'owner',
  capabilities,
  is_store_computer: false,
  local_store_access: false,
  client_surface: { mode: 'client', enabled: true },
};

/**
 * A host in full order: online, ready and verified, with no error.
 */
export function databaseHost(changes: Partial<DatabaseHost> = {}): DatabaseHost {
  return {
    registered: true,
    online: true,
    connection_online: true,
    ready: true,
    database_verified: true,
    computer_name: 'CAJA-1',
    database_name: 'varno',
    product_count: 5000,
    checked_at: '2026-09-07T12:00:00Z',
    completed_at: null,
    error: null,
    ...changes,
  };
}

export function overview(changes: Partial<Dashboard> = {}): Dashboard {
  // Serves as both database and legacy_database in the summary, so the two are the same object
  // within one dashboard.
  const part = { name: '', product_count: 0, last_sync_at: null };
  return {
    resource_id: null,
    current_user: storeOwner,
    stores: [],
    fallback_stores: [],
    pos_sync: null,
    local_legacy_connection: null,
    own_database_host: null,
    own_pos_store_id: null,
    remote_connected: true,
    features: {},
    summary: { product_count: 0, database: part, legacy_database: part },
    categories: [],
    counts: {},
    latest_run: null,
    ...changes,
  };
}
