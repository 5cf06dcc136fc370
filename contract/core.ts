import type { DatabaseResource } from './database';
import type { Id, Instant } from './values';

export type StaffRole = 'owner' | 'manager' | 'employee';

/** Whether this page runs on the store's computer or on one of its clients. */
export interface ClientSurface {
  mode: 'store_host' | 'detecting' | 'client';
  enabled: boolean;
  lan_url?: string;
}

/** The rights that depend on the chosen store database. */
export interface ScopedCapabilityFlags {
  manage_database: boolean;
  manage_devices: boolean;
  manage_staff: boolean;
  own_database: boolean;
  work_offline: boolean;
}

export interface ScopedCapabilities extends ScopedCapabilityFlags {
  resource_id: Id;
  staff_role: StaffRole | null;
}

export interface User {
  id: Id;
  username: string;
  /** Six digits; the second identity field everywhere. */
  user_number: string;
  role: 'owner' | 'member';
  display_name: string;
  /** Address of the picture; another picture has another address. */
  avatar_url?: string | null;
  developer_access: boolean;
  store_id: Id | null;
  staff_role: StaffRole | null;
  capabilities: ScopedCapabilityFlags & { developer_access: boolean };
  /** This page is served by the store's database host. */
  is_store_computer: boolean;
  /** May use this computer's own store database. */
  local_store_access: boolean;
  client_surface: ClientSurface;
  authorized_lan_database?: DatabaseResource;
}

export interface LoginDeviceIdentity {
  device_key: string;
  device_name: string;
  device_info: string;
}

export interface OfflineAuthorizationLease {
  lease_id: Id;
  user_id: Id;
  resource_id: Id;
  device_id: Id;
  grant_id: Id;
  grant_version: number;
  permission_version: string;
  permissions: string[];
  staff_role: StaffRole;
  database_fingerprint: string;
  /** Signs `OfflineCashierGrant`s. Older leases don't name it. */
  cashier_signing_key?: LeaseSigningKey;
  issued_at: Instant;
  expires_at: Instant;
  signing_key_id: string;
  /** Base64, 32 bytes. */
  public_key: string;
  signature_algorithm: 'Ed25519';
  /** Base64, 64 bytes, over the canonical JSON of the lease without this field. */
  signature: string;
}

export interface LeaseSigningKey {
  signature_algorithm: 'Ed25519';
  signing_key_id: string;
  public_key: string;
}

export interface AuthStatus {
  authenticated: boolean;
  official_account_required: boolean;
  next: '/app' | '/database-setup';
  is_local_store: boolean;
  has_accounts: boolean;
  setup_allowed: boolean;
  client_surface: ClientSurface;
  /** The script is the provider's own unless another is named. */
  turnstile: { required: boolean; site_key: string; script_url?: string };
  /** Where the page asks for the districts of a province. */
  georef_url: string;
}

/** The pages' own protection lets its script run where a captcha is asked for. */
export const captchaProvider = 'https://challenges.cloudflare.com';

export interface SignInRequest extends LoginDeviceIdentity {
  username: string;
  password: string;
  client_platform: string;
  client_version: string;
  turnstile_token?: string;
}

export interface SignInReply {
  user: User;
  next: string;
  /** Of offline authorizations: a device accepts it with the password. */
  lease_signing_key: LeaseSigningKey;
}

export interface RecoverPasswordRequest {
  identifier: string;
  recovery_code: string;
  new_password: string;
  turnstile_token?: string;
}

export interface RegisterRequest {
  username: string;
  password: string;
  /** Eleven digits. */
  cuit: string;
  legal_name: string;
  provincia: string;
  partido: string;
  address_detail: string;
  wechat_id: string;
  phone_number: string;
  turnstile_token?: string;
}

export interface RegisterReply {
  username: string;
  user_number: string;
}

export interface UsernameAvailability {
  available: boolean;
  occupied: boolean;
  message: string;
}

/** The address service's answer to `{georef_url}/api/departamentos?provincia&campos=nombre&max=200`. */
export interface Departments {
  departamentos: { nombre: string }[];
}

export interface DesktopAuthorizeReply {
  /** On the store's computer: 127.0.0.1 or another loopback address, port 3001 to 3011, `desktopCallbackPath`. */
  redirect_url: string;
}

export interface DesktopAuthorizeRequest {
  state: string;
  challenge: string;
  port: number;
  hardware_notice_version?: 1;
}

export interface PlatformStatus {
  mode?: 'client' | 'host_pending' | 'database_host' | 'devices_closed';
}

/** What a shop's database holds. All of them are told, in this order, when nobody knows what has changed. */
export const changeKinds = ['categories', 'units', 'suppliers', 'product', 'promotions', 'sales'] as const;

/** The data of a change event; `request_id` is the writer's own request. */
export interface DatabaseChange {
  kind: (typeof changeKinds)[number];
  barcode?: string;
  mutation: { request_id: string };
}

export const desktopCallbackPath = '/desktop-auth/callback';

export const csrfCookie = 'tarvel_csrf';

export const headers = {
  csrf: 'X-CSRF-Token',
  apiVersion: 'X-Lumatra-API-Version',
  clientPlatform: 'X-Lumatra-Client-Platform',
  clientVersion: 'X-Lumatra-Client-Version',
  requestId: 'X-Lumatra-Request-Id',
  databaseAccess: 'X-Lumatra-Database-Access',
  databaseResource: 'X-Lumatra-Database-Resource',
  proxyTiming: 'X-Lumatra-Proxy-Timing',
  serverTiming: 'X-Lumatra-Server-Timing',
  traceId: 'X-Lumatra-Trace-Id',
  serverVersion: 'X-Lumatra-Server-Version',
} as const;

export const corePaths = {
  authStatus: '/api/auth/status',
  login: '/api/auth/login',
  setup: '/api/auth/setup',
  me: '/api/auth/me',
  logout: '/api/auth/logout',
  recoverPassword: '/api/auth/recover-password',
  usernames: '/api/auth/usernames/',
  register: '/api/auth/register',
  desktopStart: '/api/auth/desktop/start',
  desktopAuthorize: '/api/auth/desktop/authorize',
  platformStatus: '/api/platform/status',
  capabilities: '/api/database-access/capabilities/',
  reconcileLease: '/api/database-access/offline-lease/reconcile',
  /** Followed by the resource id and `/events`. */
  resources: '/api/database-access/resources/',
  account: '/api/account',
} as const;
