import type {
  CashierIdentity,
  CashierPasswordEnvelope,
  CashierPasswordKey,
  PaymentMethod,
  RegisterPlatform,
} from './checkout';
import type { Cents, Decimal, Hash, Id, Instant, Percent } from './values';

/** Tills that work without a network know enough to check guesses, and four digits are soon guessed. */
export const shortestCashierPassword = 6;

export interface CashierRecord extends CashierIdentity {
  note: string;
  disabled: boolean;
  /** Without one nobody can sign in under this name. */
  has_password: boolean;
  /** It is from before they had to have `shortestCashierPassword` characters, and still works. */
  has_short_password: boolean;
  /** Where this cashier has a shift that isn't closed; owner and managers may close it (`checkoutPaths.shifts`). */
  at_work: { shift_id: Id; device_name: string; register_code: string; opened_at: Instant } | null;
}

export interface CashierList {
  resource_id: Id;
  supported: boolean;
  /** What a write must name. */
  version: string;
  total: number;
  items: CashierRecord[];
  capabilities: Record<'create' | 'edit' | 'payment_policy' | 'opening_cash', boolean>;
  /** For a new password; comes with what is read. */
  password_key?: CashierPasswordKey;
}

export interface CashierChange {
  resource_id: Id;
  expected_version: string;
  operation_id: Id;
  number: string;
  name: string;
  note: string;
  /** Only a new one. On the shop's network it travels in the envelope, sealed for [`resource_id`, `operation_id`]. */
  password?: string;
  password_envelope?: CashierPasswordEnvelope;
  disabled: boolean;
}

export interface OpeningCashChange {
  resource_id: Id;
  /** Null: the shop has none. */
  total_cents: Cents | null;
  operation_id: Id;
}

export interface PaymentPolicyChange {
  platform: RegisterPlatform;
  /** All that the page knows: a method that isn't named here stays as it is. */
  order?: PaymentMethod[];
  enabled?: PaymentMethod[];
  /** Of the platform. */
  expected_version: Hash;
  operation_id: Id;
}

/** A line or an order that was taken out of the cart. */
export interface CashierDeletionEvent {
  operation_id: Id;
  entry_id: Id;
  receipt_number: string;
  kind: 'item' | 'order';
  occurred_at: Instant;
  total_cents: Cents;
  items: { product_code: string; name: string; quantity: Decimal; unit_price_cents: Cents; total_cents: Cents }[];
}

export interface CashierDeletionReply {
  accepted: true;
  resource_id: Id;
  operation_id: Id;
}

export interface CashierDeletions {
  /** Of 0: nobody had signed in. */
  items: (CashierDeletionEvent & { cashier_id: number; device_name: string })[];
}

/** What each cashier has sold on the day asked for, as the shop's books have it. */
export interface CashierSales {
  items: { cashier_id: number; receipt_count: number; sales_cents: Cents }[];
}

/** A shift that ran on the day asked for, whether or not it is closed by now. */
export interface ShiftRecord {
  shift_id: Id;
  cashier_id: number;
  device_name: string;
  register_code: string;
  opened_at: Instant;
  closed_at: Instant | null;
  receipt_count: number;
  sales_cents: Cents;
  /** Counted less expected; null while it is open. */
  difference_cents: Cents | null;
  notes: string;
}

export interface ShiftRecords {
  items: ShiftRecord[];
}

export type WorkSessionState = 'active' | 'ended' | 'replaced';

export interface WorkSessionActivity {
  entry_id: Id;
}

export interface WorkSessionEnd {
  entry_id: Id;
  reason: 'logout' | 'replaced' | 'closed';
}

export interface WorkSessionReply {
  state: WorkSessionState;
}

/** IVA rates as the tills use them. */
export interface IvaRates {
  resource_id: Id;
  items: { code: string; name: string; percent: Percent | null; disabled: boolean }[];
}

export const cashierPaths = {
  /** Followed by "/" and a cashier's id for an existing one. */
  cashiers: '/api/pos-cashiers',
  openingCash: '/api/pos-cashiers/opening-cash',
  paymentPolicy: '/api/pos-cashiers/payment-policy',
  /** Followed by the resource id and "/activity" or "/end". */
  workSessions: '/api/pos-cashiers/work-sessions/',
  /** With `?day=`, as those below: of today without. */
  shiftRecords: '/api/pos-shifts/records',
  sales: '/api/pos-cashiers/sales',
  deletions: '/api/pos-shifts/deletions',
  ivaRates: '/api/pos-cashiers/mapped-settings/iva',
} as const;
