import type { Day, Decimal, Id, Instant, Minute } from './values';

export const paymentDirections = ['income', 'expense'] as const;
export type PaymentDirection = (typeof paymentDirections)[number];

export const paymentStatuses = [
  'approved',
  'pending',
  'in_process',
  'authorized',
  'in_mediation',
  'rejected',
  'cancelled',
  'refunded',
  'charged_back',
] as const;
export type PaymentStatus = (typeof paymentStatuses)[number];

/** What the status "failures" asks for. */
export const failedPaymentStatuses = [
  'rejected',
  'cancelled',
  'refunded',
  'charged_back',
] as const satisfies readonly PaymentStatus[];

/** The ways by which money is collected. */
export const paymentChannels = [
  'transfer',
  'point',
  'qr',
  'pix',
  'payment_link',
  'checkout',
  'point_tap',
  'online',
  'unknown',
] as const;
export type PaymentChannel = (typeof paymentChannels)[number];

/** Where the payer's money came from. */
export const fundingSources = [
  'bank_account',
  'account_money',
  'credit_card',
  'debit_card',
  'prepaid_card',
  'mercado_cards',
  'consumer_credits',
  'other_wallet',
  'unknown',
] as const;
export type FundingSource = (typeof fundingSources)[number];

/** The filters of which several codes may be chosen at once. */
export const multiSelectFilters = ['direction', 'status', 'store', 'pos'] as const;
export type MultiSelectFilter = (typeof multiSelectFilters)[number];

/** "" is no filter. Where several may be chosen, their codes stand side by side with commas. */
export interface MPRecordsQuery {
  start: Day | Minute;
  end: Day | Minute;
  merchant: string;
  direction: string;
  store: string;
  pos: string;
  query_mode: 'amount' | 'reference';
  /** A method's code, or one of the groups "transfer", "qr" and "cards". */
  method: string;
  /** A status, or "failures". */
  status: string;
  /** An amount as it is written in Argentina, or a reference. */
  query: string;
  page: number;
  page_size: number;
  /** The newest `event_sequence` that the client knows; without it no events are due. */
  after?: number;
  summary_only?: boolean;
  channel?: string;
  funding_source?: string;
}

/** One movement, known by `merchant_id` and `id` together. Amounts are whole hundredths of `currency`. */
export interface MPPaymentRecord {
  id: string;
  merchant_id: Id;
  timestamp: Instant;
  direction: PaymentDirection;
  status: PaymentStatus;
  status_label: string;
  amount_minor: number;
  /** What was received; 0 for money paid out. */
  income_minor: number;
  refunded_minor: number;
  /** Null until the provider has settled it. */
  fee_minor: number | null;
  /** What arrives in the account once fees, taxes and refunds are off; null while one of them isn't known. */
  net_minor: number | null;
  currency: string;
  channel: PaymentChannel;
  channel_label: string;
  method: string;
  method_label: string;
  external_reference: string;
  payment_method: string;
  payment_type_id: string;
  provider_payment_type: string;
  operation_type: string;
  description: string;
  counterparty_name: string;
  counterparty_name_source: string;
  /** A data URL, or "". */
  counterparty_avatar_data: string;
  funding_source: FundingSource;
}

/** `sequence` is its place in the order in which movements became known. */
export type MPPaymentEvent = MPPaymentRecord & { sequence: number };

export interface MPAccount {
  id: Id;
  name: string;
  /** Where the provider tells of payments; "" for all but the owner. */
  notification_url: string;
  profile: MPAccountProfile;
}

export interface MPAccountProfile {
  display_name: string;
  official_name: string;
  alias: string;
  cvu: string;
  /** A data URL, or "". */
  avatar_data: string;
  avatar_url: string;
  /** Whether the provider gave the value, or somebody typed it here. */
  sources: { alias: MPProfileSource; cvu: MPProfileSource };
}

export type MPProfileSource = 'provider' | 'manual';

interface MPDirectionCounts {
  currency: string;
  /** All movements of this direction. */
  count: number;
  /** Of these, the ones that went through. */
  success_count: number;
}

/** The sum stands in the field of its own direction only. */
export type MPDirectionSummary = MPDirectionCounts &
  ({ direction: 'income'; income_minor: number } | { direction: 'expense'; expense_minor: number });

export type MPDirectionChannelSummary = MPDirectionSummary & { channel: PaymentChannel };

/** Names by code. */
export interface MPLabels {
  [code: string]: string;
}

export interface MPRecordsSnapshot {
  items: MPPaymentRecord[];
  accounts: MPAccount[];
  /** As it was asked. The `items` of a summary are left out. */
  summary_only: boolean;
  total: number;
  page: number;
  page_size: number;
  has_more: boolean;
  events: MPPaymentEvent[];
  event_sequence: number;
  has_more_events: boolean;
  change_cursor: number;
  /**
   * By currency: what came in and wasn't given back, and how many payments made it up. Of money that went out only where
   * nothing else was asked for; so too `by_channel`, `by_method` and `daily`.
   */
  totals: { [currency: string]: { amount_minor: number; count: number } };
  by_channel: { channel: PaymentChannel; amount_minor: number; currency: string }[];
  by_method: { method: string; amount_minor: number; currency: string }[];
  daily: { date: Day; amount_minor: number; currency: string }[];
  summary_version: typeof summaryVersion;
  /** At most one row for a currency and direction. */
  by_direction: MPDirectionSummary[];
  /** Adds up to `by_direction` exactly. */
  by_direction_channel: MPDirectionChannelSummary[];
  channels: MPLabels;
  methods: MPLabels;
  /** Statuses of the same name are one choice: "pending,in_process". */
  statuses: MPLabels;
  /** Of the chosen account. */
  stores: MPLabels;
  /** Of the chosen stores. */
  pos_terminals: MPLabels;
  /** Why there are no stores or terminals to choose from; "" when there are. */
  location_note: string;
  /** An account is connected. */
  configured: boolean;
  /** The chosen dates have been read from the provider to the end. */
  complete: boolean;
  /** The last reading failed, and this is what was known before it. */
  stale: boolean;
  syncing: boolean;
  last_synced: Instant | '';
  last_error: { message: string } | null;
  delivery: { mode: 'webhook' | 'polling' };
  /** Where the provider keeps its customers' pictures; "" where nobody has said so, and none are fetched. */
  picture_domain: string;
  /** The movements were made up to show the product; no provider stands behind them. */
  demonstration: boolean;
  filter_multi_select: true;
  filter_multi_select_supported: true;
  multi_select_filters: MultiSelectFilter[];
  selected_filters: Record<MultiSelectFilter, string[]>;
  channel_multi_select: true;
  selected_channels: string[];
  collection_channel_version: typeof collectionChannelVersion;
  funding_source_version: typeof fundingSourceVersion;
  selected_funding_sources: string[];
}

export const summaryVersion = 1;
export const collectionChannelVersion = 2;
export const fundingSourceVersion = 1;

export interface MPChanges {
  /** Something is newer than the position that was asked about. */
  changed: boolean;
  cursor: number;
  syncing: boolean;
}

export interface MPSyncRequest {
  start: Day | Minute;
  end: Day | Minute;
}

export interface MPAccountRequest {
  merchant_id: Id;
  name: string;
  display_name: string;
  alias: string;
  cvu: string;
  /** Never sent back. "" keeps the one that an account already has. */
  access_token: string;
}

export interface MPAccountReply {
  notification_url: string;
}

/** Where a deduction was read: the provider's monthly report, or the payment itself. */
export const chargeSources = {
  taxesDisaggregated: 'settlement_report.TAXES_DISAGGREGATED',
  chargesDetails: 'payment.charges_details',
  taxDetail: 'settlement_report.TAX_DETAIL',
} as const;
export type ChargeSource = (typeof chargeSources)[keyof typeof chargeSources];

export const refundSources = {
  payment: 'payment.refunds',
  settlementReport: 'settlement_report.REFUNDS',
} as const;
export type RefundSource = (typeof refundSources)[keyof typeof refundSources];

export interface MPFinancialCharge {
  name: string;
  kind: 'fee' | 'tax';
  source: ChargeSource;
  original_minor: number;
  /** How much of it was given back; null when that isn't known. */
  refunded_minor: number | null;
}

export interface MPTaxLine {
  name: string;
  source: ChargeSource;
  amount_minor: number;
  official_rate_percent?: Decimal;
}

export interface MPRefund {
  id: string;
  payment_id: string;
  source: RefundSource;
  status: string;
  date_created: Instant | null;
  amount_minor: number;
}

export interface MPPaymentDetail extends MPPaymentRecord {
  fee_known?: boolean;
  refunded_known?: boolean;
  /** Every fee and tax of the payment is in `financial_charges`. */
  financial_charges_complete: boolean;
  refunds_complete: boolean;
  /** At most 100. */
  financial_charges: MPFinancialCharge[];
  tax_lines: MPTaxLine[];
  refunds: MPRefund[];
  /** When the money can be spent. */
  money_release_at: Instant | null;
  /** "released", "pending", or what else the provider says. */
  money_release_status: string;
  date_approved: Instant | null;
  date_created: Instant | null;
  payment_method_id: string;
  status_detail: string;
  /** In Chinese, or "". */
  rejection_reason: string;
  installments: number;
  counterparty_nickname: string;
  counterparty_id: string;
  counterparty_tax_id: string;
  counterparty_tax_id_type: string;
  counterparty_alias: string;
  counterparty_cvu: string;
  counterparty_cbu: string;
  counterparty_identifier: string;
  card_issuer_name: string;
  card_brand_name: string;
  card_last_four: string;
  card_last_four_hidden: boolean;
  card_is_virtual: boolean;
  store_id: string;
  store_name: string;
  pos_id: string;
  pos_name: string;
}

export interface MPPaymentDetailReply {
  payment: MPPaymentDetail;
}

/** How long a question for changes is held open, at most, in seconds. */
export const changesWait = 20;

export const paymentNoticesBase = '/api/payment-notices';
export const paymentNoticePaths = {
  records: `${paymentNoticesBase}/records`,
  changes: `${paymentNoticesBase}/changes`,
  sync: `${paymentNoticesBase}/sync`,
  account: `${paymentNoticesBase}/account`,
  /** Followed by the account's and the movement's id. */
  detail: `${paymentNoticesBase}/detail/`,
} as const;
