import type { Decimal, Id, Instant, Percent } from './values';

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

/** The wholesalers whose prices can be read, by the key that stands for each. */
export const supplierNames: Readonly<Record<string, string>> = {
  carrefour: 'Carrefour',
  vital: 'Vital',
  nini: 'Nini',
  luvik: 'Luvik',
  compreahora: 'Compre Ahora',
  mondelez: 'Mondelez',
  tokin: 'Tokin',
  serenissima: 'La Serenísima',
  maxiconsumo: 'Maxiconsumo',
};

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
  /** Null while the offer belongs to no product of the store. */
  retail_price: number | null;
  unit_price: number;
  min_quantity: number;
  price_tiers: PriceTier[];
  /** Null like all that follows from it where the store's product has none. */
  product_profit_percent: Percent | null;
  cost_change_percent: Percent | null;
  reference_cost: number | null;
  profit: number | null;
  /** A fraction: 0.25 is 25 %. */
  markup: number | null;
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

/** What the table of the analysis shows, from left to right, and can be put in order by. */
export const purchaseColumns = [
  'ean',
  'database_name',
  'specification',
  'unit',
  'supplier_name',
  'retail_price',
  'reference_cost',
  'unit_price',
  'cost_change_percent',
  'profit',
  'markup',
  'stock',
  'min_quantity',
  'store_stock',
  'sales_30_days',
  'sales_60_days',
  'sales_180_days',
  'source',
  'cost_price',
  'total_fee_percent',
  'store_profit_percent',
  'after_tax_price',
] as const;
export type PurchaseColumnKey = (typeof purchaseColumns)[number];

/** What `results` is asked for; all of it as text. The answer has at most `limit` rows, in an order that stays from page to page. */
export interface PurchaseResultsQuery {
  include_store_metrics: boolean;
  /** Those of the store's own figures that the rows shall have, with commas between. */
  store_metric_fields: string;
  limit: number;
  offset: number;
  /** The newest run when absent. */
  run_id?: Id;
  /** Only these rows, with commas between; nothing else is asked then. */
  ids?: string;
  q?: string;
  /** One of `purchaseColumns`. */
  sort?: string;
  direction?: 'asc' | 'desc';
  /** Only rows with an offer that is at most so many percent above the reference cost. */
  cost_change_limit?: number;
}

/** Several products that a supplier sells cheaper together. */
export interface PromotionCombo {
  status: string;
  name: string;
  description: string;
  /** What there is to say when no item is listed. */
  note: string;
  /** Only those that are included are listed. */
  items: { name: string; quantity: number; included: boolean }[];
  purchase_total: number;
  /** Null, like what follows from it, unless the store sells all that is included. */
  sales_total: number | null;
  profit: number | null;
  /** A fraction: 0.25 is 25 %. */
  markup: number | null;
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

/** Of one supplier. */
export const mostSchedules = 8;

/** Sent to `crawlerSchedules`. */
export interface CrawlerScheduleRequest {
  supplier: string;
  branch: string | null;
  /** With its offset; of one that repeats the first time. */
  scheduled_for: Instant;
  repeat_mode: 'once' | 'daily' | 'weekly';
  /** 0 is Monday. */
  weekdays: number[];
}

export interface CrawlerSchedule extends CrawlerScheduleRequest {
  id: Id;
  enabled: boolean;
  status: 'pending' | 'queued' | 'running' | 'completed' | 'partial' | 'failed' | 'missed';
  error: string | null;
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
  /** Followed by the schedule's id, then by `/toggle`, which may say in `enabled` what the schedule is to become. */
  crawlerSchedules: '/api/crawler-schedules',
  /** Followed by the binding's id, then by `/primary`. */
  skuBindings: '/api/sku-bindings',
  resultRuns: '/api/result-runs',
  /** What the offline copy downloads. */
  resultRunIndex: '/api/result-runs/index',
  results: '/api/purchase-results',
  /** The spreadsheet of the run that `run_id` names. */
  resultExport: '/api/export.xlsx',
  promotionCombos: '/api/promotion-combos',
  priceSearch: '/api/price-search',
  suppliers: '/api/pos-suppliers',
  supplierDeletePreview: '/api/pos-suppliers/delete-preview',
  supplierDelete: '/api/pos-suppliers/delete',
  supplierChoices: '/api/pos-suppliers/choices',
  /** Told apart by `catalog_action`. */
  supplierCatalogs: '/api/pos-suppliers/catalogs',
  publishedCatalogs: '/supplier-catalog-sources.json',
  /** One table; `provider_id` and `sha256` name it. */
  publishedCatalog: '/api/public/supplier-catalogs',
  /** The products that a supplier sells under an item code. */
  supplierItems: '/api/pos-suppliers/item-search',
  productPurchase: '/api/pos-products/purchase',
} as const;
