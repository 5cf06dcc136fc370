import type { OfflineAuthorizationLease } from './core';
import { editorPaths } from './editor';
import type { OfflineGrantEnvelope } from './offline-cashiers';
import type { PromotionRule } from './promotions';
import type { Cents, Decimal, Hash, Id, Instant, KnownRefusal } from './values';

export const paymentMethods = [
  'qr',
  'transfer',
  'pvs',
  'mercado_pago',
  'point',
  'cuenta_dni',
  'pesos',
  'dollars',
  'credit',
  'debit',
  'fiado',
  'coupon',
] as const;
export type PaymentMethod = (typeof paymentMethods)[number];

const usualPlaces: Readonly<Record<PaymentMethod, number>> = {
  pesos: 1,
  transfer: 2,
  qr: 3,
  cuenta_dni: 4,
  debit: 5,
  credit: 6,
  mercado_pago: 7,
  point: 8,
  pvs: 9,
  coupon: 10,
  fiado: 11,
  dollars: 12,
};

/** What most people pay with comes first. */
export const usualPaymentOrder: readonly PaymentMethod[] = [...paymentMethods].sort(
  (one, other) => usualPlaces[one] - usualPlaces[other],
);

/** Of a list that an older or newer release may have written: those that this one has too. */
export const knownPayments = (codes: readonly string[]): PaymentMethod[] =>
  codes.flatMap((code) => paymentMethods.find((known) => known === code) ?? []);

/** The same with all that this release has: what the other didn't know comes last. */
export const fullPaymentOrder = (codes: readonly string[]): PaymentMethod[] => [
  ...knownPayments(codes),
  ...usualPaymentOrder.filter((code) => !codes.includes(code)),
];

export const registerPlatforms = ['android', 'windows'] as const;
export type RegisterPlatform = (typeof registerPlatforms)[number];

export interface PaymentPolicyScope {
  account_key: Id;
  resource_id: Id;
  device_id: Id;
  permission_version: string;
  lease_id: Id;
}

/**
 * How the shop is paid: each platform has its own order and its own choice of the methods. A page and a server of different
 * releases know different ones: read the lists with `knownPayments` and `fullPaymentOrder`.
 */
export interface PaymentPolicy {
  resource_id: Id;
  store_id: Id;
  /** That of the lease it was asked with. */
  scope: PaymentPolicyScope;
  version: string | null;
  can_edit: boolean;
  methods: { code: PaymentMethod; enabled: boolean }[];
  platform_ordering_supported: boolean;
  platform_orders: Record<RegisterPlatform, PaymentMethod[]>;
  platform_versions: Record<RegisterPlatform, Hash>;
  platform_enabled_supported: boolean;
  platform_enabled: Record<RegisterPlatform, PaymentMethod[]>;
}

export interface CheckoutCatalogProduct {
  barcode: string;
  name: string;
  specification: string;
  unit: string;
  /** Pesos. */
  retail_price: number;
  /** Those of the product alone; the offers on whole purchases stand once in the catalogue's `purchase_rules`. */
  promotion_rules: PromotionRule[];
  source_updated_at: Instant;
  checkout_details_complete: boolean;
}

/** How many barcodes one question for the catalogue may name. */
export const mostNamedProducts = 200;

/** With `?barcodes=779…,779…` only these, as far as the shop has them; with none only `purchase_rules`. */
export interface CheckoutCatalog {
  store_id: Id;
  /** Of the whole shop. */
  product_count: number;
  source: 'server';
  products: CheckoutCatalogProduct[];
  /** They hold for every product. */
  purchase_rules: PromotionRule[];
}

/** Of `editorPaths.status`: whether the shop's database answers. */
export interface LiveDatabaseStatus {
  connection_online: boolean;
  database_online: boolean;
}

export interface UploadedPayment {
  method: PaymentMethod;
  /** Of dollars: US cents. */
  amount_minor: number;
  exchange_rate?: Decimal;
  customer_ref?: string;
}

export interface CheckoutReceiptLine {
  barcode: string;
  name: string;
  specification: string;
  unit: string;
  unit_price: Decimal;
  quantity: number;
  line_total: Decimal;
  discount_amount: Decimal;
  promotion_info: string;
  promotion_rule_id: string;
  /** Of a line that a scale's label priced. */
  scale_barcode: string;
  /** "manual": typed without a barcode. */
  source: string;
}

/** Sent with the header `Idempotency-Key`, which is its `client_receipt_id`. */
export interface CheckoutReceiptUpload {
  client_receipt_id: Id;
  store_id: Id;
  /** "TD-YYYYMMDD-HHMMSS-xxxxxxxx". */
  receipt_number: string;
  created_at: Instant;
  paid_amount: Decimal;
  cash_paid_amount: Decimal;
  transfer_paid_amount: Decimal;
  shift_id: Id | null;
  cashier_entry_id: Id | null;
  offline_authorization_lease: OfflineAuthorizationLease | null;
  payments?: UploadedPayment[];
  items: CheckoutReceiptLine[];
}

export interface ServerReceiptItem {
  barcode: string;
  name: string;
  specification: string;
  unit: string;
  unit_price_cents: Cents;
  quantity: number;
  line_total_cents: Cents;
  discount_cents: Cents;
  promotion_info: string;
  promotion_rule_id: string;
  scale_barcode: string;
  source: string;
}

/** "posted" is final as long as the shop has its books; a posting that failed may be asked for again. */
export type PostingStatus = 'pending' | 'posted' | 'not_posted' | 'failed';

export interface ServerReceipt {
  id: Id;
  client_receipt_id: Id;
  store_id: Id;
  device_id: Id;
  shift_id: Id | null;
  receipt_number: string;
  created_at: Instant;
  total_cents: Cents;
  cash_paid_cents: Cents;
  transfer_paid_cents: Cents;
  change_cents: Cents;
  fiado_cents: Cents;
  /** What came in and stayed: without change and credit. */
  received_cents: Cents;
  paid_cents: Cents;
  payments: UploadedPayment[] | null;
  item_count: number;
  items: ServerReceiptItem[];
  posting_status: PostingStatus;
  pos_register: string;
  pos_receipt_number: string;
  posted_at: Instant | null;
  posting_error: string;
  /** How far the shop's books had come with this answer: the chapter and a number in it, "17…-204". */
  books_place: string;
}

/** Codes of refusals. Nobody has signed in at the till who could have made the sale. */
export const cashierRequired = 'CASHIER_REQUIRED';
/** The store's computer serves another shop by now, so nobody would enter what is sold here. */
export const shopReplaced = 'SHOP_REPLACED';
/** A copy of the shop's data was put back since a till was told its place in the books. */
export const booksRestored = 'BOOKS_RESTORED';

/** A till's question after that: which of these sales are in the books still? At most `mostAskedSales`. */
export interface KnownSalesQuestion {
  client_receipt_ids: Id[];
}
export const mostAskedSales = 500;

export interface KnownSales {
  /** They have to be sent again. */
  unknown: Id[];
  /** They have only to be entered again. */
  not_posted: Id[];
  books_place: string;
}

export interface CashierIdentity {
  id: number;
  number: string;
  name: string;
}

export interface CashierShift {
  id: Id;
  resource_id: Id;
  /** The account at the till, whichever cashier works there. */
  user_id: Id;
  device_id: Id;
  store_id: Id;
  register_code: string;
  opening_cash_cents: Cents;
  status: 'open' | 'closed';
  opened_at: Instant;
}

export interface PaymentMethodTotal {
  equivalent_cents: Cents;
  /** Of dollars: US cents. */
  amount_minor?: number;
}

export interface ShiftTotals {
  /** The cash that must be in the drawer beside the opening cash. */
  current_cash_sales_cents: Cents;
  cash_sales_cents: Cents;
  other_received_cents: Cents;
  fiado_cents: Cents;
  receipt_count: number;
  payment_method_totals: Partial<Record<PaymentMethod, PaymentMethodTotal>>;
}

export interface ShiftContext {
  /** Owners and managers may sell without a shift. */
  requires_open_shift: boolean;
  resource: { id: Id };
  store_id: Id;
  user_id: Id;
  staff: { register_code: string; operator_code: string; cashier_code: string };
  shift: (CashierShift & ShiftTotals) | null;
}

export interface MobileRegister {
  register_code: string;
  device_name: string;
}

export interface ShiftOpening {
  resource_id: Id;
  store_id: Id | null;
  register_code: string;
  /** Pesos. */
  opening_cash: number;
}

export interface ShiftOpeningReply {
  shift: CashierShift;
  message?: string;
}

export interface ShiftClosing {
  /** Pesos. */
  counted_cash: number;
  notes: string;
  /** Sales of this shift that the till still has to send. */
  unsent_receipts?: Id[];
}

export interface ShiftClosingReply {
  /** Counted less expected. */
  shift: { difference_cents: Cents };
}

/** Seals a password on its way: RSA-OAEP with SHA-256, around a key for AES-256-GCM. */
export interface CashierPasswordKey {
  key_id: string;
  /** Base64. */
  spki: string;
  /** Unix seconds. */
  expires_at: number;
}

/**
 * All but the key's id in Base64. Additional data: the JSON text of [resource_id, actor_id, device_id, operation_id,
 * cashier id or "number:" and the number, opening_cash_cents, key_id]. Content: `{"password": …}`.
 */
export interface CashierPasswordEnvelope {
  key_id: string;
  wrapped_key: string;
  nonce: string;
  ciphertext: string;
}

export interface CashierAvailability {
  /** Cashiers who have an open shift, here or elsewhere. */
  occupied_ids: number[];
  /** Whose shift on this device goes on. */
  resume_id: number | null;
  /** Nobody can sign in while this says why. */
  blocked_reason: string;
}

export interface CashFloat {
  resource_id: Id;
  configured: boolean;
  total_cents: Cents;
}

/** What a device needs to let a cashier sign in. Asked with `rosterQuery`. */
export interface CashierEntryContext {
  resource_id: Id;
  actor_id: Id;
  device_id: Id;
  password_key: CashierPasswordKey;
  items: CashierIdentity[];
  items_included: boolean;
  list_required: boolean;
  supports_cashier_number: boolean;
  database_offline: boolean;
  cashier_availability: CashierAvailability;
  current_shift?: CashierShift;
  opening_cash: CashFloat;
  /** When it was asked with an `offline_key`. */
  offline_grant_envelope?: OfflineGrantEnvelope;
}

export interface RosterQuery {
  resource_id: Id;
  include_items: boolean;
  refresh: boolean;
  /** The device's public key, Base64: RSA-OAEP of 2048 bits with SHA-256. */
  offline_key?: string;
}

/** In a drawer. */
export const mostCash: Cents = 99_999_999_999_999;

export type CashierEntryRequest = {
  resource_id: Id;
  opening_cash_cents: Cents;
  /** Repeats give the first answer. */
  operation_id: Id;
  password_envelope: CashierPasswordEnvelope;
} & ({ cashier_id: number } | { cashier_number: string });

export interface CashierEntryResult {
  entry_id: Id;
  shift: CashierShift;
  cashier: CashierIdentity;
  opening_cash_cents: Cents;
}

export const entryRefusals = {
  /** The same operation came with another cashier or amount. */
  changed: { code: 'REQUEST_CHANGED', texts: ['同一次收银登录内容发生变化'] },
  keyExpired: { code: 'PASSWORD_KEY_EXPIRED', texts: ['密码验证连接已过期'] },
  cashierAtWork: { code: 'CASHIER_AT_WORK', texts: ['已在另一台设备开班', '这位收银员已开班'] },
  shiftOpen: { code: 'SHIFT_OPEN', texts: ['已有活动班次'] },
  /** The shift that is open there has another cashier, account or amount. */
  shiftConflict: { code: 'SHIFT_CONFLICT', texts: ['已开班', '班次冲突'] },
} as const satisfies Record<string, KnownRefusal>;

export interface SpeechPack {
  installed: boolean;
  download_available: boolean;
  supported: boolean;
  size_bytes: number;
}

/** `X-Lumatra-Scale-Posting`: the lines of scale labels count one piece at the label's amount. */
export const scalePosting = { header: 'X-Lumatra-Scale-Posting', contract: 'unit-v1' } as const;

/** The till's time as it sends a sale: its clock may be wrong, and has dated the sale. */
export const saleClock = 'X-Lumatra-Sale-Clock';
export const booksPlaces = 'books_places';

export const checkoutPaths = {
  /** Followed by the lease's id. */
  paymentPolicy: '/api/outage-checkout/payment-policy/',
  catalog: '/api/outage-checkout/catalog',
  liveStatus: editorPaths.status,
  /**
   * GET: the newest 200 of the open shift; refused as `booksRestored` unless the books still have all places named in
   * `booksPlaces`, joined by ",". A posting: followed by "/", the `client_receipt_id` and "/post".
   */
  receipts: '/api/outage-checkout/receipts',
  /** POST: a `KnownSalesQuestion`. */
  knownSales: '/api/outage-checkout/known-sales',
  entry: '/api/outage-checkout/entry',
  /** An `OfflineEntrySync`; answers as the entry does. */
  offlineEntry: '/api/outage-checkout/entry-offline-sync',
  roster: '/api/pos-cashiers/roster',
  register: '/api/pos-shifts/register',
  /** Followed by the resource id. */
  shiftStatus: '/api/pos-shifts/status/',
  /** POST opens one. Closing: followed by "/", its id and "/close". */
  shifts: '/api/pos-shifts',
  speechPack: '/api/outage-checkout/speech-pack',
} as const;
