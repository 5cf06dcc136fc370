import type { PosProduct, ProductForm } from './editor';
import type { Purchase } from './purchase';
import type { SupplierSelection } from './suppliers';
import type { Decimal, Hash, Id, Instant, Percent } from './values';

export interface CategoryRecord {
  id: Id;
  name: string;
  parent_id: Id | null;
  /** "1:code" or "2:parent:code", the codes percent-encoded. */
  legacy_key?: string;
  active: boolean;
  record_version: number;
  /** 2100 is 21 %. */
  tax_rate_bp: number;
  /** Null where there is none; missing for those who may not know it. */
  default_profit_percent?: Percent | null;
  default_unit: string;
  sync_state: 'synced' | 'pending';
}

export interface CategoryCreateRequest {
  resource_id: Id;
  request_id: Id;
  parent_id: Id | null;
  name: string;
  tax_rate_bp: number;
  default_unit: string;
  default_profit_percent: Percent | null;
  active: true;
}

export interface CategoryUpdateRequest {
  resource_id: Id;
  request_id: Id;
  record_version: number;
  name: string;
  tax_rate_bp: number;
  /** Missing, it stays as it is. */
  default_profit_percent?: Percent | null;
}

export interface CategoryReply {
  category: CategoryRecord;
}

export interface CategoryDeleteRequest {
  resource_id: Id;
  category_id: Id;
  expected_version: number;
  request_id: Id;
}

export interface CategoryOrderRequest {
  categories: string[];
  /** The codes below each first-level code. */
  subcategories: { [code: string]: string[] };
  expected_version: string;
  operation_id: Id;
}

export interface CategoryOrder {
  categories: { code: string }[];
  subcategories: { category_code: string; code: string }[];
  version: string;
  order_mode: 'pos_codes' | 'order_only';
  held_operation?: CategoryOrderRequest;
  reload_required?: boolean;
  codes_updated?: boolean;
}

export interface UnitRecord {
  code: string;
  name: string;
  chinese_name: string;
  spanish_name: string;
}

export interface UnitOperation {
  kind: 'update' | 'order' | 'restore';
  payload: unknown;
  operation_id: Id;
}

export interface UnitList {
  units: UnitRecord[];
  version: string;
  pending_operations: UnitOperation[];
}

export interface UnitUpdateRequest extends UnitRecord {
  expected_version: string;
  operation_id: Id;
}

export interface UnitOrderRequest {
  codes: string[];
  expected_version: string;
  operation_id: Id;
}

/** Without `confirm` the reply is a preview. */
export interface UnitRestoreRequest {
  expected_version: string;
  selections: { [standardName: string]: string };
  confirm?: true;
  operation_id?: Id;
}

export interface UnitChange {
  status: 'completed' | 'preview';
  units: UnitRecord[];
  version: string;
  message?: string;
}

export interface UnitCreateRequest {
  name: string;
  chinese_name: string;
  spanish_name: string;
}

export interface UnitCreateReply {
  name: string;
  /** False when the unit existed. */
  created: boolean;
}

/** Of a unit. */
export interface CodeDeleteRequest {
  code: string;
  expected_version: string;
  operation_id: Id;
}

export interface CatalogDeleteReply {
  status: 'completed';
}

export interface CategoryShortcut {
  /** A to Z, or one of / * [ ]. */
  key: string;
  category_id: number;
  name: string;
}

export interface CategoryShortcutConfig {
  resource_id: Id;
  supported: boolean;
  message?: string;
  version: Hash;
  can_edit: boolean;
  items: CategoryShortcut[];
  categories: { id: number; name: string }[];
}

export interface CategoryShortcutReply extends CategoryShortcutConfig {
  status: 'completed';
  operation_id: Id;
}

export interface CategoryShortcutRequest {
  entries: { key: string; category_id: number }[];
  expected_version: Hash;
  operation_id: Id;
}

/** What a supplier's price list may be; `accept` of the file input. */
export const priceTableFiles = '.xlsx,.xls,.csv,.txt';
export const largestPriceTable = 20 * 1024 * 1024;

/** The reply to a form with the parts `file` and `sheet`, its place from 0. */
export interface PriceTable {
  sheets: string[];
  /** The one that `rows` were read from. */
  sheet: number;
  /** Numbers have all their digits and a point with at most four decimals; a cell over several rows stands in each. */
  rows: string[][];
  row_count: number;
  warnings: string[];
  /** Row and column, from 0, of each cell that held a number. */
  numeric_cells: [number, number][];
  file_name: string;
}

/** Products that one change takes; an import takes any number. */
export const mostBatchProducts = 50;

/** Retail prices end in whole pesos, tens and so on. */
export const retailRoundings = ['none', 'unit', 'ten', 'fifty', 'hundred'] as const;
export type RetailRounding = (typeof retailRoundings)[number];

/** An import has the mode "import", null and "none": its prices stand in its rows. */
export interface BatchPriceRule {
  mode: 'fixed' | 'percent' | 'amount' | 'import';
  basis: 'cost' | 'carton' | null;
  linked_value: Decimal | null;
  retail_value: Decimal | null;
  retail_rounding: RetailRounding;
}

/** Empty texts clear. */
export interface BatchFieldChanges {
  similar_code?: string;
  unit_code?: string;
  category_code?: string;
  subcategory_code?: string;
  product_form?: ProductForm;
  supplier_selection?: SupplierSelection;
  specification?: number;
  carton_quantity?: number;
  total_fee_percent?: Percent;
  profit_percent?: Percent;
  pallet_carton_count?: number;
  package_weight_kg?: number;
  carton_length_cm?: number;
  carton_width_cm?: number;
  carton_height_cm?: number;
}

export interface BatchImportRow {
  barcode: string;
  name?: string;
  short_name?: string;
  category_code?: string;
  unit_code?: string;
  specification?: Decimal;
  stock?: Decimal;
  inventory_delta?: Decimal;
  cost_price?: Decimal;
  carton_price?: Decimal;
  retail_price?: Decimal;
  carton_quantity?: Decimal;
  usd_cost?: Decimal;
  usd_carton?: Decimal;
}

export interface BatchPriceChange {
  barcodes: string[];
  rule: BatchPriceRule;
  /** Prices below cost then need `confirm_below_cost`. */
  validate_below_cost: boolean;
  expected_category_snapshot?: Hash;
  changes?: BatchFieldChanges;
  import_rows?: BatchImportRow[];
  create_missing?: boolean;
  require_new_product_fields?: boolean;
  /** Members of the rows that products of the shop keep as they are. */
  new_product_fields?: (keyof BatchImportRow)[];
}

export type BatchIssue = string | { message: string; code: string };

export interface BatchPreviewItem {
  barcode: string;
  /** As the list has it, where that has other zeros in front. */
  listed_barcode?: string;
  name: string;
  updated_at?: Instant;
  is_new: boolean;
  original: PosProduct | null;
  /** Real changes only. */
  changes: { [field: string]: unknown };
  /** Anything here also stands in `blocking_errors`. */
  errors: BatchIssue[];
  warnings: BatchIssue[];
  blocking_errors: BatchIssue[];
  rounded_retail: number;
  /** Only where rounding has made another price of it. */
  unrounded_retail?: number;
  /** Judged by what the product costs with its taxes and charges. */
  retail_below_cost?: boolean;
  /** The product was bought in dollars; with its new cost in pesos it no longer is. */
  has_note?: boolean;
  supplierLabel?: string;
  /** How an imported product is bought from now on; absent when that stays as it is. */
  purchase?: Purchase;
}

export interface BatchPreview {
  preview_id: Id;
  rule: BatchPriceRule;
  items: BatchPreviewItem[];
  /** This alone allows saving. */
  save_available: boolean;
  save_block_reason?: 'PRODUCTS_REFUSED' | 'NOTHING_CHANGED';
  /** Why not, in words. */
  message?: string;
  has_error?: boolean;
  total_count: number;
  modified_count: number;
  /** Anything but 0 forbids saving. */
  error_count: number;
  inventory_count: number;
  created_count: number;
  requires_negative_confirmation: boolean;
  import_permissions: string[];
}

export interface BatchSaveRequest {
  preview_id: Id;
  print_label: boolean;
  confirm_below_cost: boolean;
  confirm_negative_stock?: boolean;
  import_permissions?: string[];
}

export interface BatchSaveReply {
  items: PosProduct[];
  /** The first answer again: nothing was written or printed twice. */
  replayed: boolean;
  saved_count: number;
  label_count: number;
}

/** Products whose prices move together. */
export interface SimilarCodes {
  items: { code: string; product_count: number }[];
}

export interface RecentSimilarCodes {
  items: { code: string }[];
}

export const catalogPaths = {
  categories: '/api/store/v1/catalog/categories',
  categoriesDelete: '/api/store/v1/catalog/categories/delete',
  posCategories: '/api/pos-categories',
  categoryOrder: '/api/pos-categories/order',
  shortcuts: '/api/pos-categories/shortcuts',
  units: '/api/pos-units',
  unitsManage: '/api/pos-units/manage',
  unitsOrder: '/api/pos-units/order',
  unitsRestore: '/api/pos-units/restore',
  unitsDelete: '/api/pos-units/delete',
  readPriceTable: '/api/price-tables/read',
  batchPreview: '/api/pos-products/batch-preview',
  batchSave: '/api/pos-products/batch-save',
  similarCodes: '/api/pos-products/similar-codes',
  recentSimilarCodes: '/api/pos-products/similar-codes/recent',
  similarCodeUsage: '/api/pos-products/similar-codes/usage',
} as const;
