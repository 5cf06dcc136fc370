import type { LeaseSigningKey, OfflineAuthorizationLease, User } from './core';
import type { ShopAccounts } from './crawlers';
import type { Id, Instant, KnownRefusal } from './values';

export interface AccessScopes {
  lan_read: boolean;
  lan_write: boolean;
  remote_read: boolean;
  remote_write: boolean;
  lan_access?: boolean;
  owner_remote?: boolean;
}

/** What an account is in somebody else's shop, at all its devices. Only who works there sells. */
export const shopRoles = ['external', 'employee', 'manager'] as const;
export type ShopRole = (typeof shopRoles)[number];

/** What an owner grants one account or device; writing implies reading. */
export interface DeviceGrantPermissions {
  permission_policy: 'product_reports_v1';
  lan_read: boolean;
  lan_write: boolean;
  lan_reports: boolean;
  remote_read: boolean;
  remote_write: boolean;
  remote_reports: boolean;
}

export const permissionCodes = [
  'view_products',
  'create_product',
  'edit_product',
  'batch_price',
  'edit_stock',
  'delete_product',
  'write',
  'manage_suppliers',
  'view_cost',
  'view_stock',
  'view_sales',
  'view_reports',
  'print_labels',
  'checkout_sale',
  'backup_products',
  'full_access',
] as const;
export type PermissionCode = (typeof permissionCodes)[number];

export type AccessStatus =
  'owner' | 'active' | 'pending' | 'pending_owner_review' | 'rejected' | 'revoked' | 'expired' | 'suspended';

export interface NetworkPermissions {
  lan: PermissionCode[];
  remote: PermissionCode[];
}

export interface DatabaseResource {
  id: Id;
  name: string;
  shop_name: string;
  database_name: string;
  database_fingerprint: string;
  owner_user_id: Id;
  owner_username: string;
  is_owner: boolean;
  access_status: AccessStatus;
  effective_access_scopes: AccessScopes;
  /** People who don't own the database are judged by these alone. */
  granted_access_scopes: AccessScopes;
  requested_access_scopes?: AccessScopes;
  /** Owned databases list them too. */
  permissions: PermissionCode[];
  /** Only for people who don't own the database. */
  network_permissions?: NetworkPermissions;
  developer_remote_allowed: boolean;
  grant_id?: Id;
  grant_version?: number;
  permission_version: string;
  registered: boolean;
  online: boolean;
  connection_online: boolean;
  /** Its computer serves another shop by now: a sentence that says which one. */
  replaced?: string;
  computer_name: string;
  lan_url: string;
  lan_urls: string[];
  lan_ready: boolean;
  product_count: number;
  /** Of the first level. */
  category_count?: number;
  updated_at?: Instant;
}

export interface DatabaseAccessSession {
  /** New each time. */
  access_token: string;
  resource_id: Id;
  remote: boolean;
  expires_at: Instant;
  permissions: PermissionCode[];
  permission_version: string;
  grant_version: number;
  offline_lease?: OfflineAuthorizationLease;
  lease_signing_key?: LeaseSigningKey;
}

export interface DeviceGrantRecord {
  id: Id;
  resource_id: Id;
  staff_role: ShopRole;
  status: AccessStatus;
  display_status?: AccessStatus;
  is_owner: boolean;
  permissions: PermissionCode[];
  network_permissions?: NetworkPermissions;
  granted_access_scopes: AccessScopes;
  requested_access_scopes?: AccessScopes;
  developer_remote_allowed: boolean;
  user_id: Id;
  username: string;
  display_name: string;
  user_number: string;
  /** Names the picture below `teamPaths.avatars`; empty without one. */
  avatar_url: string;
  device_name: string;
  device_model: string;
  device_id: string;
  grant_version: number;
  last_used_at: Instant | null;
  can_edit: boolean;
  can_change_state: boolean;
  can_delete: boolean;
}

/** The shop's older point-of-sale software and how well its data arrive. */
export interface PosSyncStatus {
  store_id: Id;
  configured: boolean;
  enabled: boolean;
  connection_online?: boolean;
  connection_checked_at: Instant | null;
  last_completed_at: Instant | null;
  last_row_count: number;
  last_error: string | null;
  status: 'running' | 'completed' | 'failed';
  processed: number;
  total: number;
  message: string;
  error: string;
  detail?: string;
}

/** The shop's computer that serves its database. */
export interface DatabaseHost {
  registered: boolean;
  online: boolean;
  connection_online: boolean;
  ready: boolean;
  database_verified: boolean | null;
  computer_name: string;
  database_name: string;
  product_count: number;
  checked_at: Instant | null;
  completed_at: Instant | null;
  error: string | null;
  /** As in `DatabaseResource`. */
  replaced?: string;
}

export interface InquiryStore {
  id: Id;
  name: string;
  label?: string;
  owner_user_id: Id;
  owner_username: string;
  database_resource_id: Id;
  database_access_granted: boolean;
  database_is_owner: boolean;
  database_lan_url: string;
  lan_url: string;
  row_count: number;
  source_type: 'own' | 'shared' | 'merged';
  can_upload: boolean;
  is_featured?: boolean;
  /** The client adds the rest. This entry stands for a database that no listed store has. */
  onboarding_resource_view?: boolean;
  database_access_status?: AccessStatus;
  database_access_scopes?: Partial<AccessScopes>;
}

export const auditEventTypes = [
  'pairing_code_created',
  'pairing_activated',
  'pairing_revoked_by_user',
  'pairing_requested',
  'grant_approved',
  'grant_rejected',
  'grant_revoked',
  'grant_deleted',
  'grant_suspended',
  'grant_resumed',
  'access_session_created',
  'access_allowed',
  'access_denied',
] as const;
export type AuditEventType = (typeof auditEventTypes)[number];

export interface AuditEvent {
  type: AuditEventType;
  message: string;
  actor_name: string;
  device_name: string;
  created_at: Instant;
  allowed: boolean;
}

/** Flags count when they are exactly true. */
export interface DatabaseAccessData {
  resources: DatabaseResource[];
  resource_limit: number;
  local_resource_id: Id | null;
  local_store_access: boolean;
  is_store_computer: boolean;
  local_legacy_connection: PosSyncStatus | null;
  grants: DeviceGrantRecord[];
  audit_events: AuditEvent[];
  host_pairing: boolean;
  host_detected: boolean;
  host_bound: boolean;
  authorization_available: boolean;
  authorization_resources: { id: Id; name: string }[];
  authorization_allowed: boolean;
  authorization_locked: boolean;
  can_revoke_grants: boolean;
  grants_per_resource: boolean;
  grant_cards: boolean;
  can_change_grant_state: boolean;
  grant_state_supported: boolean;
  can_delete_grants: boolean;
}

export interface NetworkInfo {
  public_url: string;
  local_url: string;
  client_public_ip: string;
  computer_public_ip: string;
  computer_network_name: string;
  computer_adapter_name: string;
  computer_name: string;
}

export interface LanProbeReply {
  resource_id: Id;
  ready: boolean;
}

export interface HostConnectionReply {
  resource_id: Id;
  connected: boolean;
}

export interface SummaryPart {
  name: string;
  product_count: number;
  last_sync_at: Instant | null;
}

/** Purchases, and the accounts at wholesalers, are told to the shop's owner only. */
export interface Dashboard extends Partial<ShopAccounts> {
  /** The shop that it tells of: the one that the request names, else the account's own. */
  resource_id: Id | null;
  current_user: User;
  stores: InquiryStore[];
  fallback_stores: InquiryStore[];
  pos_sync: PosSyncStatus | null;
  local_legacy_connection: PosSyncStatus | null;
  own_database_host: DatabaseHost | null;
  own_pos_store_id: Id | null;
  remote_connected: boolean;
  /** False hides; a missing one counts as allowed. */
  features: Partial<Record<FeatureName, boolean>>;
  summary: { product_count: number; database: SummaryPart; legacy_database: SummaryPart };
  categories: { code: string; name: string }[];
  counts: Record<string, number>;
  latest_run: { id: Id; status: string } | null;
  /** The latest accounts were lost, and a copy is in use. Until the owner has read it. */
  accounts_put_back?: string;
}

export type FeatureName =
  | 'price_search'
  | 'purchase_analysis'
  | 'purchase_management'
  | 'second_retail_suggestion'
  | 'supplier_management'
  | 'tax_invoice_query';

/** Who signed in long ago does so again before he lets anybody else in. */
export const freshSignInRequired: KnownRefusal = { code: 'FRESH_SIGN_IN_REQUIRED', texts: ['重新登录'] };
/** The access to a database has run out, or was given for rights that have changed since. */
export const staleGrant: KnownRefusal = { code: 'GRANT_STALE', texts: ['商品数据库访问授权'] };
/** It is another database's, or another account's. */
export const foreignGrant: KnownRefusal = { code: 'GRANT_OF_OTHERS', texts: ['当前授权不属于'] };

export const databasePaths = {
  access: '/api/database-access',
  sessions: '/api/database-access/sessions',
  pairingCodes: '/api/database-access/pairing-codes',
  claimPairingCode: '/api/database-access/pairing-codes/claim',
  /** Followed by the resource id. */
  resources: '/api/database-access/resources/',
  grants: '/api/database-access/grants',
  /** Followed by the resource id; answered by the server and by the database host. */
  connections: '/api/database-access/connections/',
  networkInfo: '/api/network-info',
  lanProbe: '/api/local-pos-node/probe',
  dashboard: '/api/dashboard',
  /** The owner has read that the accounts were put back. */
  accountsPutBack: '/api/account/put-back',
  ownHost: '/api/database-hosts/own',
  claimHost: '/api/local-pos-node/claims',
  hostBinding: '/api/local-pos-node/binding',
} as const;
