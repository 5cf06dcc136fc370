import type { Decimal, Id, Instant } from './values';

/** Labels that the shop's scale prints: from the tray that was weighed to the receipt that sold it. */

export const scaleLabelRights = ['read', 'scan', 'void', 'manage'] as const;
export type ScaleLabelRight = (typeof scaleLabelRights)[number];

/** How the scale writes its codes. Places count from 1 at the left. */
export interface ScaleLabelRule {
  length: number;
  /** A label begins with one of them. */
  prefixes: string[];
  /** With the prefix. */
  product_start: number;
  product_length: number;
  amount_start: number;
  amount_length: number;
  /** How many digits of the amount are cents. */
  decimals: number;
  /** "ean13": the last of 13 digits follows from the others. */
  check: 'ean13' | 'none';
  currency: 'ARS';
}

/** As most scales here write them: a product's code of seven digits, then whole pesos. */
export const usualScaleRule: ScaleLabelRule = {
  length: 13,
  prefixes: ['20'],
  product_start: 1,
  product_length: 7,
  amount_start: 8,
  amount_length: 5,
  decimals: 0,
  check: 'ean13',
  currency: 'ARS',
};

/** "preview": sales are compared, and nothing is settled by itself. */
export type ScaleSyncMode = 'preview' | 'active' | 'off';

export interface ScaleLabelAccount {
  user_number: string;
  display_name: string;
}

export interface ScaleTrackingSettings {
  configured: boolean;
  store_id: Id;
  /** Of whoever asks. None: everything else answers with nothing, and never with a refusal. */
  permissions: ScaleLabelRight[];
  rule: ScaleLabelRule;
  sync_mode: ScaleSyncMode;
  /** By user number. */
  grants: Record<string, ScaleLabelRight[]>;
  grant_accounts: Record<string, ScaleLabelAccount>;
  /** People of the shop who have no rights here yet. */
  suggested_accounts: Record<string, ScaleLabelAccount>;
}

export interface ScaleSettingsChange {
  rule: ScaleLabelRule;
  confirmed: boolean;
  grants: Record<string, string[]>;
  sync_mode: ScaleSyncMode;
  verified_sales: boolean;
}

export interface ScaleFirstSetup {
  rule: ScaleLabelRule;
  confirmed: true;
  grants: Record<string, string[]>;
  sync_mode: 'preview';
  first_setup_only: true;
}

export interface ScaleSamplePreview {
  amount_minor: number;
  product_name: string;
  product_code: string;
}

export interface ScalePhotoCode {
  found: boolean;
  count: number;
  barcode: string;
  candidates: { barcode: string }[];
}

export interface ScaleTrackingSummary {
  total: number;
  unsold: number;
  today_sold: number;
  overdue: number;
  voided: number;
  exceptions: number;
  /** "pos": what was sold elsewhere and read from the shop's books; "checkout": our own tills. */
  sources: { source: 'pos' | 'checkout'; last_success: Instant | null; error: string }[];
}

export const scaleLabelStates = ['unsold', 'overdue', 'sold', 'voided'] as const;
export type ScaleLabelState = (typeof scaleLabelStates)[number];

export interface ScaleLabelRow {
  id: Id;
  status: ScaleLabelState;
  product_name: string;
  barcode: string;
  created_at: Instant;
  amount_minor: number;
  /** Sales and labels don't agree: nothing is settled until somebody has looked. */
  needs_review: boolean;
  age_seconds: number;
}

export interface ScaleLabelPage {
  items: ScaleLabelRow[];
  page: number;
  total: number;
}

export const scaleLabelsOnPage = 50;

export type ScaleLabelEventType =
  | 'registered'
  | 'overdue'
  | 'sold'
  | 'voided'
  | 'overdue_corrected'
  | 'sale_reversed'
  | 'sale_changed'
  | 'exception_resolved';

export interface ScaleLabelRecord extends ScaleLabelRow {
  product_code: string;
  rule_version: number;
  registered_at: Instant;
  due_at: Instant;
  sold_at: Instant | null;
  receipt_no: string;
  cashier: string;
  register: string;
  match_method: 'barcode' | 'product_code' | null;
  was_overdue: boolean;
  void_reason: string;
  void_note: string;
  /** `detail` is JSON text: `receipt_no`, `reason`, `note`. */
  events: { type: ScaleLabelEventType; created_at: Instant; detail: string }[];
  explanation: ScaleLabelState;
}

export const scaleVoidReasons = ['damaged', 'reprinted', 'wrong_weight', 'other'] as const;
export type ScaleVoidReason = (typeof scaleVoidReasons)[number];

export interface ScaleException {
  id: Id;
  detail: string;
  created_at: Instant;
  context: Partial<{
    receipt_no: string;
    product_code: string;
    barcode: string;
    amount_minor: number;
    quantity: Decimal | number;
    sold_at: Instant;
  }>;
  label_id: Id | null;
}

export interface ScaleRegistration {
  session_id: Id;
  /** The same again is the same label. */
  request_id: string;
  barcode: string;
}

export interface ScaleRegistered {
  label: { id: Id; product_name: string; amount_minor: number; created_at: Instant };
}

/** The photo of a label, in bytes. */
export const largestScalePhoto = 12 * 1024 * 1024;

export const scaleLabelPath = '/api/scale-labels';

/** Below `scaleLabelPath`, whose own address lists labels and, followed by an id, tells one of them. */
export const scaleLabelPaths = {
  settings: '/settings',
  setup: '/setup',
  preview: '/preview',
  photo: '/photo',
  summary: '/summary',
  exceptions: '/exceptions',
  sessions: '/sessions',
  registrations: '/registrations',
} as const;
