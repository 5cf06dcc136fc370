import type {
  CashierEntryResult,
  CashierShift,
  CheckoutCatalog,
  CheckoutCatalogProduct,
  CheckoutReceiptUpload,
  MobileRegister,
  PaymentMethod,
  PaymentPolicy,
  PaymentPolicyScope,
  PostingStatus,
  RegisterPlatform,
  ServerReceipt,
  ShiftContext,
  ShiftTotals,
} from '../../contract/checkout';
import type { PromotionRule } from '../../contract/promotions';
import type { Cents, Decimal, Id, Instant } from '../../contract/values';
import type { CartTotals } from '../core/cart-prices/cart';
import type { CurrencyTest } from '../core/current';
import type { ScopedIdentity } from '../core/identity';
import type { ApiOptions } from '../core/requests/options';
import type { MethodPicture } from './payment-methods/pictures';

/** One product in the cart; the camera's scanner shows what it has just brought. */
export interface CheckoutLine {
  readonly name?: string;
  readonly barcode?: string;
  readonly specification?: string | number | null;
  readonly unit?: string;
  readonly unit_price_cents?: number;
  readonly quantity?: number;
}

export interface CheckoutCartLine {
  /** Its key in the cart. */
  id: string;
  /** Empty for what was typed as a price; of a scale's label the product's part. */
  barcode: string;
  name: string;
  specification: string;
  unit: string;
  unit_price_cents: Cents;
  promotion_rules: PromotionRule[];
  /** "backup": from the catalogue on this device; "manual": typed as a price. */
  source: string;
  /** The whole label of a weighed product, else empty. */
  scale_barcode: string;
  quantity: number;
  /** Of a line that an older release kept. */
  product_id?: string;
}

/** The catalogue as it is kept on this device, without its products. */
export type CheckoutCatalogHeader = Partial<Omit<CheckoutCatalog, 'products' | 'source'>> & {
  source?: string;
  /** When the phone's copy was made, and when the catalogue was kept. */
  backed_up_at?: Instant | null;
  cached_at?: Instant;
};

export interface PaymentEntry {
  method: PaymentMethod;
  /** As it was typed: US cents for dollars, else cents. */
  amount_minor: number;
  currency: 'ARS' | 'USD';
  /** Of dollars: pesos for one. */
  exchange_rate?: Decimal;
  /** Of credit: who owes it. */
  customer_ref?: string;
  /** What it counts for in pesos. */
  equivalent_cents: Cents;
}

export interface ValidPayments {
  valid: true;
  payments: PaymentEntry[];
  paid: Cents;
  /** Cash in pesos, and all the rest. */
  cash: Cents;
  transfer: Cents;
  /** Below zero: still missing. Above: the change. */
  difference: Cents;
  fiado: Cents;
  received: Cents;
}

export type PaymentValidation =
  ValidPayments | { valid: false; error: string; paid?: undefined; difference?: undefined };

/** One sale as this device keeps it, and as the phone's own ledger takes it. */
export interface CheckoutReceipt extends PaymentPolicyScope {
  client_receipt_id: Id;
  store_id: Id;
  /** The account's, for whoever signs in at this device later. */
  seller_name?: string;
  created_at: Instant;
  item_count: number;
  total_cents: Cents;
  cash_paid_cents: Cents;
  transfer_paid_cents: Cents;
  payments?: PaymentEntry[];
  /** Without change and credit. */
  received_cents?: Cents;
  fiado_cents?: Cents;
  change_cents?: Cents;
  status: 'pending' | 'uploaded';
  /** To be entered into the shop's books as soon as it has been sent. */
  auto_post?: boolean;
  scale_posting_contract?: string;
  receipt_print_context?: { register?: string; operator?: string };
  payload: CheckoutReceiptUpload;
  /** The text that is sent, to the letter. */
  payload_raw?: string;
  shift_id?: Id | null;

  synced_at?: Instant;
  server_id?: Id;
  posting_status?: PostingStatus;
  pos_register?: string;
  pos_receipt_number?: string;
  posted_at?: Instant | null;
  posting_error?: string;

  /** The server won't take it as it is; `posting_error` says why. */
  upload_refused?: boolean;
  /** Refused while its seller had no right to sell any more: to sign in doesn't help him. */
  seller_shut_out?: boolean;
  /** Somebody has entered it by hand, and nobody sends it any more. */
  settled_at?: Instant;

  /** Printed to try the printer; never kept. */
  receipt_sample?: boolean;
}

/** With `local_offline` it was made on this device, without the shop's server. */
export type CashierEntry = CashierEntryResult & { local_offline?: true };
/** A shift that was opened on this device has no totals yet. */
export type CheckoutShiftContext = Partial<Omit<ShiftContext, 'shift'>> & {
  shift?: (CashierShift & Partial<ShiftTotals>) | null;
  local_offline?: true;
};

/**
 * All that the till works with while the page lives; nobody else touches it. What belongs to an account, a database and
 * a device starts anew with another of them.
 */
export interface CheckoutState {
  /** By line id; the line that was added to last stands last. */
  readonly cart: Map<string, CheckoutCartLine>;
  selectedId: string;
  /** What cashier and customer read. It counts until it is drawn anew, even if an offer begins or ends meanwhile. */
  shownTotals: CartTotals;
  /** By barcode. A new catalogue takes their place in one step. */
  products: Map<string, CheckoutCatalogProduct>;
  catalog: CheckoutCatalogHeader | null;
  /** Whether the shop's database answers; null until it was asked. */
  liveAvailable: boolean | null;
  activated: boolean;
  /** `scopeIdentityKey` under which products and ways to pay were read; the order is that of its till. */
  activeScopeKey: string;
  /** Where their cart is kept on this device. */
  activeCartKey: string;
  syncing: boolean;
  previousTab: HTMLElement | null;
  /** The cart of an older release, which belonged to nobody, may become theirs. */
  legacyScopeAccepted: boolean;
  searchResults: CheckoutCatalogProduct[];
  searchRequestId: number;
  codeResults: CheckoutCatalogProduct[];
  receiptRows: CheckoutReceipt[];
  shiftContext: CheckoutShiftContext | null;
  messageTimer: number | null;
  previousVirtualKeyboardOverlay: boolean | null;

  paymentPolicy?: PaymentPolicy | null;
  paymentPolicyError?: string;
  paymentPolicyWarning?: string;
  /** The payment dialog is on its way; without it whatever still reads for it stops. */
  paymentOpeningTask?: object | null;
  paymentCommitting?: boolean;
  deletionBusy?: boolean;
  /** Raised by every opening and closing of a shift: what was read before is dropped. */
  shiftContextRevision?: number;
  mobileRegister?: MobileRegister | null;
  cashierEntry?: CashierEntry;
  settingsRefreshTask?: { promise?: Promise<void> } | null;
  /** While the categories' keys are on their way to a till that was just opened. Never fails. */
  categoryKeysTask?: Promise<unknown> | null;
  /** The last code that the shop didn't have. */
  missingCode?: string;
  missingBarcodeAlertTask?: { promise?: Promise<void>; isShown?: boolean; isCurrent?: CurrencyTest } | null;
  selectedReceiptIndex?: number;
  /** Raised by every change of account, database or device: running steps end. */
  scopeGeneration?: number;
}

export interface CatalogRefresh {
  quiet?: boolean;
  requestCatalog?(): Promise<CheckoutCatalog>;
  persistCatalog?(catalog: CheckoutCatalog, scope: ScopedIdentity): Promise<boolean>;
  reloadCatalog?(): Promise<void>;
}

/** All but the first two are there once the till has loaded. */
export interface Checkout {
  /** True when the till is showing. */
  open(): Promise<boolean>;
  /** False while something keeps the till open. */
  close(): boolean;
  /** Brings it up to the present account and database, and to what this device has kept of them. */
  activate?(): Promise<void>;
  /** Puts the product into the cart; null when there is none, or when nobody waits for it any more. */
  acceptBarcode?(
    code: string,
    options?: { source?: string; signal?: AbortSignal | undefined; isCurrent?: CurrencyTest },
  ): Promise<CheckoutLine | null>;
  /** Nothing may be added while the customer pays. */
  isPaymentBusy?(): boolean;
  /** The sale is being stored. */
  isPaymentCommitting?(): boolean;
  /** Closes for a product that is looked up, and keeps the order; false while a sale is being stored. */
  suspendForProductLookup?(): boolean;
  /** True when a new catalogue is kept and in use. */
  refreshCatalog?(options?: CatalogRefresh): Promise<boolean>;
  /** Tells by a tone that a code was recognised. */
  scanFeedback?: { prepare(): boolean; play(): void };
  /** The till's inner functions, by name. */
  _test?: Readonly<Record<string, unknown>>;
}

export type CheckoutApi = <Reply = unknown>(path: string, options?: ApiOptions) => Promise<Reply>;

/** Asks who stands at the till. */
export interface CashierEntryDialog {
  /** Null when nobody signed in. Whoever calls while it is open gets the same answer. */
  open(options: {
    api: CheckoutApi;
    scope: () => ScopedIdentity;
    /** With which the present cashier began, when the shop has lost his shift. */
    formerCash?: Cents;
  }): Promise<CashierEntry | null>;
  paint(entry: CashierEntry): void;
}

/** Either of the cashier's two names. */
export interface OfflineEntryRequest {
  resource_id?: Id;
  opening_cash_cents: Cents;
  operation_id: Id;
  cashier_id?: number;
  cashier_number?: string;
}

/** Cashiers who sign in without the shop's server. In the phone app and the desktop shell nothing of it works. */
export interface OfflineCashiers {
  prepareRequest(scope: ScopedIdentity): Promise<{ offline_key: string }>;
  remember(scope: ScopedIdentity, roster: unknown): Promise<true>;
  context(scope: ScopedIdentity): Promise<unknown>;
  enter(scope: ScopedIdentity, request: OfflineEntryRequest, password: string): Promise<CashierEntry>;
  /** Sends the shifts that were opened here; fails when one of them is refused. */
  syncPending(scope: ScopedIdentity, api: CheckoutApi, setAside?: boolean): Promise<unknown>;
  current(scope: ScopedIdentity): Promise<CashierEntry | null>;
  recordOnline(scope: ScopedIdentity, entry: CashierEntry): Promise<unknown>;
  invalidate(scope: ScopedIdentity): Promise<unknown>;
}

/** A sale as the terminal prints it: whole amounts that add up. */
export interface ReceiptPrintModel {
  id: Id;
  resource_id: Id;
  created_at: Instant;
  register: string;
  operator: string;
  /** A trial of the printer, and no sale. */
  sample: boolean;
  items: {
    title: string;
    barcode: string;
    quantity: Decimal;
    unit_cents: Cents;
    total_cents: Cents;
    discount_cents: Cents;
    /** Before the discount. */
    original_cents: Cents;
  }[];
  payments: { method: PaymentMethod; label: string; amount_cents: Cents }[];
  total_cents: Cents;
  change_cents: Cents;
  /** What the customer handed over; the change is still in it. */
  received_cents: Cents;
  /** What he owes. */
  pending_cents: Cents;
}

/** The customer's receipt on terminals that print. On all others nothing happens. */
export interface CheckoutReceiptPaper {
  build(receipt: CheckoutReceipt): ReceiptPrintModel;
  sample(kind?: 'mixed' | 'single' | 'large'): CheckoutReceipt;
  prepare(): void;
  preview(receipt: CheckoutReceipt): Promise<unknown>;
  send(receipt: CheckoutReceipt, reprint?: boolean): Promise<unknown>;
  /** Prints a new sale, once. */
  afterSaved(receipt: CheckoutReceipt): void;
  mountDetail(dialog: HTMLDialogElement, receipt: CheckoutReceipt, isCurrent?: CurrencyTest): void;
  identity(
    register: MobileRegister | null | undefined,
    shift: CheckoutShiftContext | null,
    scope: ScopedIdentity,
  ): { register: string; operator: string };
  /** What the receipt lacks of its payments and the server knows. */
  restorePayments(receipt: CheckoutReceipt, record: Partial<ServerReceipt>): Partial<CheckoutReceipt>;
}

export interface PaymentMethodEntry extends MethodPicture {
  readonly code: PaymentMethod;
  /** Its column in the sales report. */
  readonly reportKey: string;
  readonly label: string;
  readonly currency: 'ARS' | 'USD';
}

export interface PaymentIcons {
  readonly methods: readonly PaymentMethodEntry[];
  /** Markup; empty for what is no method. */
  html(code: string): string;
  element(code: string): HTMLSpanElement;
  imageInfo(code: string): PaymentMethodEntry | null;
}

export interface PaymentMethodSetting {
  code: PaymentMethod;
  enabled: boolean;
}

export interface PaymentOrderEditorOptions<Method extends PaymentMethodSetting = PaymentMethodSetting> {
  /** All twelve in the platform's order, with whatever else the caller keeps in them. */
  methods: readonly Method[];
  canEdit: boolean;
  canSort: boolean;
  isCurrent(): boolean;
  /** The whole list after every change, those that are taken first. */
  onChange(methods: Method[]): void;
  /** Without it this device's. */
  platform?: RegisterPlatform;
}

export interface PaymentOrderEditor {
  readonly element: HTMLElement;
  destroy(): void;
}

/** The order in which a kind of till offers the ways to pay. Without `platform` it is about this device. */
export interface PaymentOrder {
  order(list: unknown): PaymentMethod[];
  platform(): RegisterPlatform;
  columns(platform?: string): number;
  validPlatformPolicy(policy: unknown): boolean;
  enabledForPolicy(policy: PaymentPolicy, platform?: RegisterPlatform): PaymentMethod[];
  forPolicy(policy: PaymentPolicy, platform?: RegisterPlatform): PaymentMethod[];
  editor<Method extends PaymentMethodSetting>(options: PaymentOrderEditorOptions<Method>): PaymentOrderEditor;
}

/** Function keys of older sales software, by method. */
export interface PaymentShortcutLabels {
  readonly keys: Readonly<Record<string, string>>;
}

declare global {
  interface Window {
    OutageCheckout?: Checkout;
    VarnoCashierEntry?: CashierEntryDialog;
    VarnoCashierOffline?: OfflineCashiers;
    VarnoCheckoutReceipt?: CheckoutReceiptPaper;
    VarnoPaymentIcons?: PaymentIcons;
    VarnoPaymentOrder?: PaymentOrder;
    VarnoPaymentShortcutLabels?: PaymentShortcutLabels;
  }
}
