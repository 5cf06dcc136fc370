/*
 * Describes what is asked and answered over the wire for sales reports and monthly taxes. Queries
 * for receipts and for their lines build on `SalesQuery`, so they share its dates, filters and
 * paging. The ways of paying run through `amountNames` into `SalesAmounts`, from which a single
 * receipt and the summary both take one amount per way. `TaxOutput` and `TaxInput` have addresses
 * of their own and are joined in `TaxInvoiceMonth`. Besides the types, only the sort keys, the
 * payment names and `salesPaths` exist at run time.
 */
import type { PaymentMethod } from './checkout';
import type { PosProduct } from './editor';
import type { CatalogSearchMode } from './inquiry';
import type { Day, Id, Instant, Minute, Month, Percent } from './values';

/** `register`, `operator` and `payment_method` take one code or the JSON text of a sorted list. */
export interface SalesQuery {
  start_date: Day;
  end_date: Day;
  /**
   * Sorting gives one choice one text: picking "2" and then "1" yields `["1","2"]`, just as
   * picking them the other way round does.
   */
  register?: string;
  operator?: string;
  payment_method?: string;
  start_at?: Minute;
  end_at?: Minute;
  page?: number;
  page_size?: number;
  sort_direction?: 'asc' | 'desc';
}

/** By which the server puts lists in order that are too long for a page to do it; else the newest comes first. */
export const documentSortKeys = [
  'sold_at',
  'register',
  'receipt_no',
  'operator',
  'sale_amount',
  'discount_amount',
  'item_count',
  'payments',
] as const;
/**
 * `name` is no field of `SalesDetailLine`, so a row can't simply be indexed with the chosen key.
 */
export const detailSortKeys = [
  'sold_at',
  'barcode',
  'name',
  'product_name',
  'unit_price',
  'quantity',
  'line_amount',
] as const;

export interface SalesDocumentsQuery extends SalesQuery {
  receipt_query?: string;
  amount_query?: string;
  /**
   * Follows the list above, so a key added there is allowed here at once. `payments` has no field
   * of that name in `SalesDocument`.
   */
  sort_key?: (typeof documentSortKeys)[number];
}

/** Of one receipt, or of the products that are looked for. */
export interface SalesDetailsQuery extends SalesQuery {
  receipt_no?: string;
  barcode?: string;
  product_name?: string;
  search_mode?: CatalogSearchMode;
  sort_key?: (typeof detailSortKeys)[number];
}

/** Columns that a shop uses as it likes. They were keys of an older till. */
export const ownPayments = ['f9', 'f10', 'f11'] as const;
/**
 * A method added to `PaymentMethod` stops `amountNames` from compiling until it has a report name
 * there.
 */
export type ReportedPayment = PaymentMethod | (typeof ownPayments)[number];

/** Under which name each way of paying stands in the reports. */
export const amountNames = {
  qr: 'qr_amount',
  transfer: 'transfer_amount',
  pvs: 'pvs_amount',
  mercado_pago: 'mercado_pago_amount',
  point: 'point_amount',
  cuenta_dni: 'cuenta_dni_amount',
  pesos: 'cash_amount',
  dollars: 'usd_amount',
  credit: 'card_amount',
  debit: 'debit_card_amount',
  fiado: 'on_account_amount',
  coupon: 'voucher_amount',
  f9: 'f9_amount',
  f10: 'f10_amount',
  f11: 'f11_amount',
} as const satisfies Record<ReportedPayment, string>;
/**
 * `as const` keeps the names as literals: `pesos` gives `cash_amount`, which `SalesAmounts` then
 * requires as a number.
 */
export type AmountName = (typeof amountNames)[ReportedPayment];

/** Pesos, but for `usd_amount`. */
export interface SalesAmounts extends Record<AmountName, number> {
  /**
   * Null is not zero dollars. The type doesn't tie it to `usd_rate_verified`, so both have to be
   * looked at.
   */
  usd_equivalent_amount: number | null;
  usd_rate_verified: boolean;
}

export interface SalesDocument extends SalesAmounts {
  id: Id;
  receipt_no: string;
  register: string;
  operator: string;
  operator_name: string;
  operator_short_name: string;
  /** "YYYY-MM-DD HH:MM:SS", store time. */
  sold_at: string;
  /** Pieces and kilos together, as in all reports. */
  item_count: number | null;
  sale_amount: number;
  discount_amount: number;
}

export interface RegisterOption {
  /**
   * `SalesQuery.register` takes no null, so an option without a code can't be passed on as a
   * filter as it stands.
   */
  code: string | null;
  name: string;
  note: string;
  selectable: boolean;
  checkout_permitted: boolean;
}

export interface SalesSummary extends SalesAmounts {
  sale_amount: number;
  average_amount: number;
  receipt_count: number;
  /**
   * Always a number here, while a single receipt may have null.
   */
  item_count: number;
}

export interface SalesDocuments {
  items: SalesDocument[];
  total: number;
  page: number;
  page_size: number;
  has_more: boolean;
  summary: SalesSummary;
  multi_select: 1;
  /** The filters as they were sent; "" when absent. */
  applied_filters: { register: string; operator: string; payment_method: string };
  payment_method: string;
  start_at?: Minute;
  end_at?: Minute;
  operators: string[];
  /**
   * A code without a label gives undefined at run time, although the type promises a string.
   */
  operator_labels: { [code: string]: string };
  operator_filter_enabled: boolean;
  operator_roster_available: boolean;
  register_roster_verified: boolean;
  registers: string[];
  register_options: RegisterOption[];
}

export interface Holiday {
  date: Day;
  name: string;
}

export interface SalesPoint {
  position: number;
  plot_position?: number;
  /**
   * Never null by its type, so 0 alone doesn't tell a quiet hour from one that is still to come or
   * isn't loaded. The flags below do.
   */
  sale_amount: number;
  receipt_count: number | null;
  is_future: boolean;
  is_boundary: boolean;
  is_loaded: boolean;
  is_excluded: boolean;
  is_weekend?: boolean;
  starts_at?: string;
  ends_at?: string;
  hour?: number;
  hour_label?: string;
  date?: string;
  axis_label?: string;
  weekday?: string;
  ordered_at?: Instant;
  holidays?: Holiday[];
}

export interface SalesTrend {
  start_date: Day;
  end_date: Day;
  granularity: 'hour' | 'day' | 'month';
  as_of: Instant;
  sale_amount: number;
  points: SalesPoint[];
  /**
   * `granularity` has no value for half hours; only the presence of this list shows that there are
   * any.
   */
  half_hour_points?: SalesPoint[];
  start_at?: Minute;
  end_at?: Minute;
}

export interface PeriodComparisonQuery {
  start_date: Day;
  end_date: Day;
  period_count: number;
  register?: string;
  operator?: string;
  /** A week when absent. */
  unit?: 'day' | 'month';
}

export interface SalesPeriod {
  /**
   * Marks the period itself, so that nobody has to rely on its place in the list.
   */
  is_current: boolean;
  label: string;
  detail_label: string;
  start_date: Day;
  end_date: Day;
  sale_amount: number;
  holidays: Holiday[];
  points: SalesPoint[];
}

export interface PeriodComparison {
  /**
   * Here the week is named, though the query expresses it by leaving `unit` out.
   */
  unit: 'day' | 'week' | 'month';
  /**
   * The step between points, apart from the length of a period: days may be compared hour by hour.
   */
  granularity: 'hour' | 'day' | 'month';
  periods: SalesPeriod[];
}

export interface SalesDetailLine {
  record_id: Id;
  line_id: Id;
  receipt_no: string;
  register: string;
  operator_name: string;
  sold_at: string;
  barcode: string;
  product_name: string;
  full_product_name: string;
  specification: string;
  unit: string;
  entry_source: 'scan' | 'manual' | 'no_barcode';
  quantity: number;
  unit_price: number;
  line_amount: number;
  /** The same as `line_amount`. */
  amount: number;
  original_price: number;
  original_retail_price: number;
  discount_amount: number;
  surcharge_amount: number;
  /**
   * Null counts as 0 in a JavaScript sum, so a total over such lines looks complete when it isn't.
   */
  profit_amount: number | null;
  category_code: string;
  category_name: string;
  expiration_date: Day | null;
  batch_expiry_verified: boolean;
  has_promotion?: boolean;
  promotion_group_id: Id | null;
  promotion_snapshot: { type: string; description: string } | null;
  is_gift: boolean;
  /**
   * May be null even when `is_gift` is true, so grouping gifts under their line needs a place for
   * those without one.
   */
  gift_of_line_id: Id | null;
  /**
   * The line has its own name, unit and prices, and can be shown when this is null.
   */
  current_product: PosProduct | null;
}

/** Equal on every page. */
export interface SalesDetailTotals {
  /**
   * Totals must not be added up over pages: three pages that each say 40 lines mean 40, not 120.
   */
  line_count: number;
  product_count: number;
  amount: number;
  quantity: number;
  /** What the whole receipt came to; of a search the same as `amount`. */
  receipt_amount: number;
}

export interface SalesDetails {
  items: SalesDetailLine[];
  total: number;
  page: number;
  page_size: number;
  totals: SalesDetailTotals;
}

export interface CategorySales {
  items: { category_code: string; category_name: string; amount: number; quantity: number }[];
  summary: { amount: number; quantity: number; category_count: number };
}

export interface TaxOutbound {
  total_amount: number;
  tax_amount: number;
  invoice_total: number;
}

/** Platform amounts that were never entered are null. */
export interface TaxInbound {
  inbound_total: number;
  inbound_tax: number;
  bank_deposit_total: number;
  mercado_pago: number | null;
  cuenta_dni: number | null;
  other_platform: number | null;
  updated_at: Instant;
}

export interface TaxInboundRequest {
  /**
   * Travels in the body, because `saveTaxInput` has no month in its address.
   */
  month: Month;
  inbound_total: number;
  inbound_tax: number;
  bank_deposit_total: number;
  /**
   * Left out when not entered, whereas `TaxInbound` has null: a form filled from there must drop
   * the nulls. 0 is an entered amount.
   */
  mercado_pago?: number;
  cuenta_dni?: number;
  other_platform?: number;
}

/** Unrounded. */
export interface TaxComparison {
  output_tax: number;
  input_tax: number;
  tax_difference: number;
  output_invoice_total: number;
  bank_deposit_total: number;
  tax_difference_percent: Percent | null;
  bank_deposit_percent: Percent | null;
}

export interface TaxOutput {
  month: Month;
  start_date: Day;
  end_date: Day;
  outbound: TaxOutbound;
}

export interface TaxInput {
  month: Month;
  start_date: Day;
  end_date: Day;
  inbound: TaxInbound | null;
  /** Where one signs in at the tax agency, if the server's settings name an address. */
  arca: { sign_in_url?: string };
}

/**
 * Both parents declare the month and its two dates, and their types must stay compatible for this
 * to compile. `comparison` is there even when `inbound` is null.
 */
export interface TaxInvoiceMonth extends TaxOutput, TaxInput {
  comparison: TaxComparison;
}

export interface TaxTrend {
  /** Twelve. */
  points: { month: Month; tax_amount: number }[];
}

/**
 * Addresses that end in a slash need something after it; `taxInput` and `saveTaxInput` differ by
 * that slash alone. The staff page's `modulePaths` also takes `documents` from here.
 */
export const salesPaths = {
  documents: '/api/pos-sales/documents',
  dailyTrend: '/api/pos-sales/daily-trend',
  periodComparison: '/api/pos-sales/period-comparison',
  details: '/api/pos-sales/details',
  receiptLines: '/api/pos-sales/receipt-lines',
  categories: '/api/pos-sales/categories',
  /** Followed by the month. */
  taxMonths: '/api/tax-invoices/months/',
  taxOutput: '/api/pos-sales/tax-output/',
  taxInput: '/api/tax-invoices/input/',
  saveTaxInput: '/api/tax-invoices/input',
  taxTrend: '/api/tax-invoices/trend',
  taxTrendLan: '/api/pos-sales/tax-trend',
} as const;
