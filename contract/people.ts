import type { Id, Instant } from './values';

/** The people of a store, the devices that they work at, and what each of them may do there. */

export const jobKeys = [
  'cashier',
  'stocker',
  'fiambrera',
  'verdulero',
  'carnicero',
  'camionero',
  'custom',
  'manager',
  'owner',
  'stock_clerk',
  'stock',
] as const;
export type JobKey = (typeof jobKeys)[number];

/** What the owner opens to one person. "team" may be given by the owner alone. */
export const featurePermissions = [
  'product_lan_view',
  'product_lan_modify',
  'product_internet_view',
  'product_internet_modify',
  'print_labels',
  'cashier',
  'cashier_discount',
  'cashier_delete',
  'purchase_analysis',
  'sales_management',
  'product_risk',
  'exchange_rate',
  'calendar',
  'team',
] as const;
export type FeaturePermission = (typeof featurePermissions)[number];

/** Of a cashier device: the others make no sense there. */
export const cashierPermissions = ['cashier', 'cashier_discount', 'cashier_delete'] as const;

export const profileFields = ['identity_document', 'start_date', 'gender', 'birth_date', 'contact'] as const;
export type ProfileField = (typeof profileFields)[number];

export const profileFieldLabels: Readonly<Record<ProfileField, string>> = {
  identity_document: '身份证号',
  start_date: '入职时间',
  gender: '性别',
  birth_date: '出生日期',
  contact: '联系方式',
};

export type PersonStatus = 'active' | 'disabled' | 'suspended' | 'deleted' | 'revoked' | 'departed';

/** The card reader that stands beside a till. */
export interface PaymentTerminal {
  bound: boolean;
  model: string;
  serial: string;
  revision: number;
}

export interface PaymentTerminalChange {
  store_id: Id;
  action: 'bind' | 'unbind';
  expected_revision: number;
  serial?: string;
  model?: string;
}

export interface DeviceMetadata {
  binding_state: 'not_bound' | 'bound' | 'disabled';
  device_label: string;
  device_type: string;
  device_model: string;
  client_name: string;
  device_id: string;
  last_lan_seen_at: Instant | null;
}

/** A person with the device that she works at, or a device that signs in at the till. */
export interface TeamPersonRecord {
  id: Id;
  /** The same as `id` for whoever was made here. */
  publicid: Id;
  object_type: 'cashier_device' | 'person';
  kind: string;
  role: string;
  device_name: string;
  /** Of whoever holds the device. */
  display_name: string;
  job_key: JobKey;
  status: PersonStatus;
  staff_number: string;
  username: string;
  user_number: string;
  /** Ten digits; empty for devices of the shop's older program. */
  login_account: string;
  avatar_url: string | null;
  /** Absent: the server didn't say. */
  feature_permissions?: FeaturePermission[];
  can_edit: boolean;
  read_only_device: boolean;
  /** The device's number in the shop's older program. */
  source_device_id: string | null;
  device_metadata?: DeviceMetadata;
  payment_terminal: PaymentTerminal | null;
}

export interface LegacyPendingEntry {
  id: Id;
  operator_id: Id | null;
  display_name: string;
  legacy_name: string;
  number: string;
  job_key: JobKey | '';
  status: PersonStatus;
}

export interface JobDetail {
  label: string;
  spanish: string;
  /** The first staff number of the job. */
  start: string;
}

/** Whom the owner can make, in the order in which they are offered. */
export const jobs = {
  cashier: { label: '收银员', spanish: 'Cajero', start: '1001' },
  stocker: { label: '理货员', spanish: 'Repositor', start: '2001' },
  fiambrera: { label: '冷切员', spanish: 'Fiambrera', start: '3001' },
  verdulero: { label: '蔬果员', spanish: 'Verdulero', start: '5001' },
  carnicero: { label: '肉柜员', spanish: 'Carnicero', start: '6001' },
  camionero: { label: '配送员', spanish: 'Camionero', start: '7001' },
  custom: { label: '自定义岗位', spanish: 'Personalizado', start: '8001' },
  manager: { label: '店长', spanish: 'Encargado', start: '9001' },
} satisfies Partial<Record<JobKey, JobDetail>>;

export interface FeaturePermissionEntry {
  permission_code: FeaturePermission;
  label: string;
}

export interface TeamPeopleList {
  store_id?: Id;
  enabled: boolean;
  upgrade_required: boolean;
  can_create: boolean;
  can_enable: boolean;
  can_manage_devices: boolean;
  can_grant_team: boolean;
  can_manage_payment_terminals: boolean;
  original_devices_sync: 'verified' | 'unavailable' | 'pending';
  items: TeamPersonRecord[];
  legacy_pending: LegacyPendingEntry[];
  job_options: Partial<Record<JobKey, string>>;
  /** "register" is a place at the till rather than a job. */
  job_details: Partial<Record<JobKey | 'register', JobDetail>>;
  field_labels: Partial<Record<ProfileField, string>>;
  access: Partial<Record<ProfileField, { write: boolean }>>;
  feature_permission_catalog: FeaturePermissionEntry[];
  cashier_registers: { id: Id; display_name: string; number: string }[];
  cashier_devices: { id: Id; display_name: string; register_id: Id | null }[];
}

/** Whether a store has a team yet, with its first page when it has. */
export interface StaffWorkspaceReply {
  state: 'ready' | 'not_enabled';
  resource_id: Id;
  store_id: Id;
  can_enable: boolean;
  initial_people?: { version: 1; resource_id: Id; store_id: Id; data: TeamPeopleList };
}

export interface CashierPolicy {
  /** 0 Monday to 6 Sunday. */
  weekdays: number[];
  /** "HH:MM"; "00:00" at the end is midnight. */
  starts_at: string;
  ends_at: string;
  register_ids: Id[];
}

/** Sent again unchanged until its outcome is known. */
export interface PersonCreation {
  store_id: Id;
  display_name: string;
  device_name: string;
  job_key: JobKey;
  feature_permissions: FeaturePermission[];
  fields: Partial<Record<ProfileField, string>>;
  /** Of cashier devices alone. */
  cashier_policy?: CashierPolicy;
  request_id: string;
}

export interface CreationCheck {
  found: boolean;
  profile: TeamPersonRecord | null;
}

export interface RegisterCreation {
  store_id: Id;
  device_id: Id;
  display_name: string;
}

export type ActivationState = 'not_activated' | 'issued' | 'claiming' | 'activated' | 'expired' | 'revoked';

export interface PersonProfileRecord {
  enabled: boolean;
  can_enable: boolean;
  store_id: Id;
  object_type: TeamPersonRecord['object_type'];
  role: string;
  job_key: JobKey;
  display_name: string;
  device_name: string;
  staff_number: string;
  login_account: string;
  status: PersonStatus;
  activation: {
    state: ActivationState;
    activated_at: Instant | null;
    device_name: string;
    device_id: string;
    bound: boolean;
  };
  activation_supported: boolean;
  can_activate: boolean;
  can_reset: boolean;
  can_edit: boolean;
  /** Fields, rights and status. */
  can_manage: boolean;
  can_save: boolean;
  access: Partial<Record<ProfileField, { read: boolean; write: boolean }>>;
  field_labels: Partial<Record<ProfileField, string>>;
  fields: Partial<Record<ProfileField, string>>;
  field_policy: Partial<Record<ProfileField, { write: boolean; export: boolean }>>;
  permissions: FeaturePermission[];
  feature_permission_catalog: FeaturePermissionEntry[];
  can_edit_team_permission: boolean;
  /** The person has no staff number yet; a job brings one. */
  can_assign_number: boolean;
  job_options: Partial<Record<JobKey, string>>;
  revision: number;
}

export interface ProfileSave {
  display_name: string;
  device_name: string;
  expected_revision: number;
  fields: Partial<Record<ProfileField, string>>;
  job_key?: JobKey;
}

/** Four letters and four digits. The same request gets the same code. */
export interface OneTimeCode {
  account: string;
  state: 'issued' | 'expired' | 'revoked' | 'claiming' | 'activated';
  code: string;
  /** Seconds. */
  expires_at: number;
}

export interface ProfileExport {
  display_name: string;
  staff_number: string;
  fields: Partial<Record<ProfileField, string>>;
}

export interface ReplacementCheck {
  reasons: (
    | 'replacement_number_policy_pending'
    | 'device_rebinding_not_implemented'
    | 'active_shift'
    | 'active_legacy_shift'
  )[];
}

/** A phone asks all of these through `teamPaths.relay`. */
export const peoplePaths = {
  /** Followed by a store's id. */
  stores: '/api/identity/stores/',
  createStore: '/api/identity/stores',
  /** Followed by a resource's id. */
  workspaces: '/api/identity/workspaces/',
  /** GET with `store_id`, `search`, `job_key`, `status`; POST makes a person. Followed by "/" and an id for one of them. */
  profiles: '/api/identity/profiles',
  enable: '/api/identity/profiles/enable',
  check: '/api/identity/profiles/check',
  registers: '/api/identity/registers',
} as const;

/** Behind the address of one profile. */
export const profileActions = {
  save: '/save',
  activationCode: '/activation-code',
  resetCode: '/password-reset-code',
  permissions: '/permissions',
  status: '/status',
  export: '/export',
  replacementCheck: '/replacement-check',
  paymentTerminal: '/payment-terminal',
} as const;
