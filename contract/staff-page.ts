import { calendarPaths } from './calendar';
import type { CashierPasswordKey } from './checkout';
import type { LeaseSigningKey } from './core';
import type { FeaturePermission, JobKey, PersonProfileRecord, TeamPersonRecord } from './people';
import { productRiskPaths } from './product-risk';
import { purchasePaths } from './purchase';
import { salesPaths } from './sales';
import { ratePaths } from './tools';
import type { Id } from './values';

/**
 * The staff's own page. It asks nothing itself: the phone app or the desktop shell keeps the person's session and sends
 * each question, a path and a body, as a POST with `Authorization: Bearer <token>`.
 */

export const staffModules = [
  'products',
  'cashier',
  'purchase_analysis',
  'sales_management',
  'product_risk',
  'exchange_rate',
  'calendar',
  'team',
] as const;
export type StaffModule = (typeof staffModules)[number];

export interface StaffLoginContext {
  role_labels: Record<string, string>;
  people: { id: Id; display_name: string; role: string }[];
  login_revision: string;
  store_name: string;
}

export interface StaffLogin {
  /** Ten digits. */
  login_account: string;
  credential: string;
  login_revision: string;
}

export interface StaffSession {
  token: string;
  operator_id: Id;
  /** `view_products` and `print_labels` among them. */
  permissions: string[];
  /** Only what is true is open. */
  module_visibility: Partial<Record<StaffModule, boolean>>;
  workbench_enabled: boolean;
  supported_paths: string[];
}

/** The first time at a device, or after a forgotten password: the code makes the password that is sent with it. */
export interface StaffActivation {
  account: string;
  password: string;
  code: string;
  device_key: string;
  device_name: string;
  device_info: string;
}

/** Opens the device to the person; the session follows with `staffPaths.login`. */
export interface StaffDeviceReply {
  device_id: Id;
  store_id: Id;
  /** Names the device in every later question. */
  device_token: string;
}

/**
 * The store's computer is asked over plain http, where everybody in the shop's Wi-Fi can listen. What only the person may
 * know travels there in an `envelope`, as a cashier's password does: a record of the secret fields, sealed for [path,
 * canonical JSON of all other fields]. `ticket` is one of the others.
 */
export interface StaffPasswordKey extends CashierPasswordKey, LeaseSigningKey {
  /** Opens one request, within a few minutes. */
  ticket: string;
  /**
   * Base64, over the canonical JSON of the other fields. Any computer can say that it is the store's: the key counts whose
   * signer is the one that the product's server names, over TLS.
   */
  signature: string;
}

/** Of the requests before a session. */
export const staffSecrets: readonly string[] = ['password', 'code', 'credential'];

export interface StaffProduct {
  name: string;
  barcode: string;
  specification: string;
  unit: string;
  retail_price: number;
  stock?: number;
}

export interface StaffAppRequest {
  method: 'GET';
  path: string;
  query: Record<string, never>;
  body: null;
}

export interface StaffTeamList {
  can_create: boolean;
  create_jobs: Partial<Record<JobKey, string>>;
  job_options: Partial<Record<JobKey, string>>;
  items: TeamPersonRecord[];
}

export type StaffPersonDetail = PersonProfileRecord;

export interface StaffPermissionsChange {
  operator_id: Id;
  permissions: FeaturePermission[];
}

export const staffPaths = {
  /** Of the host alone, before anybody has signed in. */
  activate: '/api/employee/device/activate',
  reset: '/api/employee/device/reset',
  signIn: '/api/employee/device/sign-in',
  /** `StaffPasswordKey`, for everybody. */
  passwordKey: '/api/employee/device/password-key',
  loginContext: '/api/employee/login-context',
  login: '/api/employee/login',
  /** What a live session has now. */
  resume: '/api/employee/session/resume',
  /** Followed by "lock", "switch" or "logout". */
  session: '/api/employee/session/',
  labels: '/api/employee/labels',
  lookup: '/api/employee/products/lookup',
  search: '/api/employee/products/search',
  decodeFrame: '/api/employee/barcode-frames/decode',
  app: '/api/employee/app/request',
  teamList: '/api/employee/team/list',
  teamCreate: '/api/employee/team/create',
  teamPerson: '/api/employee/team/person',
  teamSave: '/api/employee/team/save',
  teamPermissions: '/api/employee/team/feature-permissions',
  teamStatus: '/api/employee/team/status',
  teamResetCode: '/api/employee/team/password-reset-code',
} as const;

/** What the modules read through `staffPaths.app`. A module without an address isn't open to anybody yet. */
export const modulePaths: Partial<Record<StaffModule, string>> = {
  purchase_analysis: purchasePaths.resultRuns,
  sales_management: salesPaths.documents,
  product_risk: productRiskPaths.config,
  exchange_rate: ratePaths.dolarHoy,
  calendar: calendarPaths.tasks,
};

/** Of every refusal for a module that isn't open: the page shuts it then. */
export const noModuleAccess = '您没有该功能的访问权限，请联系店主开通。';

/** Where the owner has opened the products for the store's own network, and the question comes from another. */
export const onlyInStore = '您的账号只能在店内网络使用商品，请连接店内的 Wi-Fi 后重试。';

/** The other way round. */
export const onlyOutsideStore = '店内查看商品还没有开通，请联系店主。';
