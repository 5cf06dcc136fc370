import type { InquiryRow } from './inquiry';
import type { Decimal, Id, Instant, Percent } from './values';

/** LOCKED marks links that the client may not change. */
export type SupplierSource = 'LUMATRA' | 'MS_GYSLIST' | 'ES_GYSLIST' | 'LOCKED';

export interface SupplierRecord {
  resource: Id;
  source: SupplierSource;
  /** Digits. */
  id: string;
  revision: string;
  code: string;
  name: string;
  address: string;
  contact: string;
  phone: string;
  mobile: string;
  email: string;
  website: string;
  note: string;
  stopped: boolean;
}

/** A supplier of one product, with the product's number and name there. */
export interface SupplierLink extends SupplierRecord {
  item_code: string;
  item_name: string;
  unresolved: boolean;
}

export interface SupplierSelection {
  resource: Id;
  source: SupplierSource;
  id: string;
  code: string;
  item_code?: string;
  item_code_expected?: string;
}

export interface CatalogChoice {
  provider_id: Id;
  catalog_sha256: string;
  ean: string;
  candidate_id: string;
}

export interface SupplierUpsert {
  resource: Id;
  source: SupplierSource;
  id: string;
  code: string;
  item_code: string;
  item_code_expected: string;
  item_name: string;
  item_name_expected: string;
  linked_expected: boolean;
  catalog_choice_expected?: CatalogChoice;
}

export interface SupplierRemoval {
  resource: Id;
  source: SupplierSource;
  id: string;
  code: string;
  item_code_expected: string;
  item_name_expected: string;
}

/** Refused as a whole when a link isn't as expected. */
export interface SupplierChanges {
  upsert: SupplierUpsert[];
  remove: SupplierRemoval[];
}

export interface SupplierListReply {
  protocol: 1;
  resource: Id;
  items: SupplierRecord[];
  total: number;
  assigned: SupplierLink[];
  next_code: string;
  database_kind: 'own' | 'legacy';
  catalog_version: number;
  supplier_changes_version: 1;
  supplier_item_names_version: 1;
}

export interface SupplierChoicesReply {
  protocol: 1;
  resource: Id;
  items: SupplierRecord[];
  has_more: boolean;
  next_cursor: string;
  physical_binding_generation: string;
}

export interface SupplierItems {
  resource: Id;
  supplier_code: string;
  item_code: string;
  items: InquiryRow[];
  total: number;
}

/** The currency a product is bought in. */
export type Purchase =
  | {
      currency: 'USD';
      cost_usd: Decimal;
      carton_usd: Decimal | null;
      rate: Decimal;
      use_shared: false;
      rate_version: '';
      cost_source: 'unit' | 'carton';
    }
  | { currency: 'ARS' };

export type PurchaseResultStatus =
  '超高利润' | '高利润' | '好利润' | '利润机会' | '普通' | '缺货' | '待复核' | '未匹配' | '价格异常';

export interface PriceTier {
  unit_price: number;
  minimum_quantity: number;
  label: string;
}

/** One supplier's offer beside the store's own figures. */
export interface PurchaseResultRow {
  id: number;
  result_status: PurchaseResultStatus;
  match_barcode: string;
  display_code: string;
  ean: string;
  supplier_key: string;
  database_name: string;
  specification: string;
  unit: string;
  supplier_name: string;
  retail_price: number;
  unit_price: number;
  min_quantity: number;
  price_tiers: PriceTier[];
  product_profit_percent: Percent;
  cost_change_percent: Percent;
  reference_cost: number;
  profit: number;
  /** A fraction: 0.25 is 25 %. */
  markup: number;
  in_stock: boolean;
  stock_unknown: boolean;
  product_url: string;
  source_page: string;
  identifiers: string[];
  database_barcode: string;
  /** The store's own figures: only those that were asked for. */
  store_stock?: number;
  sales_30_days?: number;
  sales_60_days?: number;
  sales_180_days?: number;
  cost_price?: number;
  total_fee_percent?: Percent;
  store_profit_percent?: Percent;
  after_tax_price?: number;
  /** Price search only. */
  supplier?: string;
  branches?: { name: string; account: string }[];
  captured_at?: Instant;
}

/** One reading of a supplier's prices. */
export interface ResultRun {
  id: Id;
  name: string;
  supplier: string;
  branch: string | null;
  started_at: Instant;
  finished_at?: Instant;
  status: 'queued' | 'running' | 'completed' | 'partial' | 'failed' | 'needs_attention';
  processed_count: number;
  total_count: number;
  matched_count: number;
  review_count: number;
  unmatched_count: number;
  message: string;
  error: string | null;
  /** Not to be shown offline any longer. */
  expires_at: Instant;
}

export interface ResultRunIndex {
  runs: ResultRun[];
  schema_version: number;
  generated_at: Instant;
}

export interface CrawlStarted {
  run_id: Id;
}

/** What happened to a supplier's product when one barcode was taken from it. */
export interface SkuUnbound {
  removed: boolean;
  /** Another barcode counts for the profit now. */
  primary_moved: boolean;
  primary_barcode: string | null;
  remaining_count: number;
}

export const purchasePaths = {
  /** Followed by the run's id. */
  crawlerRuns: '/api/crawler-runs',
  /** Followed by the schedule's id, then by `/toggle`. */
  crawlerSchedules: '/api/crawler-schedules',
  /** Followed by the binding's id, then by `/primary`. */
  skuBindings: '/api/sku-bindings',
  resultRuns: '/api/result-runs',
  /** What the offline copy downloads. */
  resultRunIndex: '/api/result-runs/index',
  results: '/api/purchase-results',
  promotionCombos: '/api/promotion-combos',
  priceSearch: '/api/price-search',
  suppliers: '/api/pos-suppliers',
  supplierChoices: '/api/pos-suppliers/choices',
  /** The products that a supplier sells under an item code. */
  supplierItems: '/api/pos-suppliers/item-search',
  productPurchase: '/api/pos-products/purchase',
} as const;
