import type { InquiryRow } from './inquiry';
import type { Decimal, Hash, Id, Instant, Percent } from './values';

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

/** Sent to `suppliers`; without `id` and `revision` it is a new supplier. Answered with the `SupplierRecord`. */
export interface SupplierWrite extends SupplierRecord {
  /** One for each form that is sent off: sent again after a lost answer, it is written once. */
  request_id: Id;
}

/** Sent to `supplierDeletePreview`. */
export type SupplierIdentity = Pick<SupplierRecord, 'resource' | 'source' | 'id' | 'revision' | 'code'>;

export interface SupplierDeletePreview {
  /** Stands for the supplier and its products as they are now. */
  delete_version: Hash;
  affected_products: number;
}

/** Sent to `supplierDelete`. */
export interface SupplierDeletion extends SupplierIdentity {
  delete_version: Hash;
  confirmed_first: true;
  confirmed_final: true;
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

/** A package that a supplier's own table offers under the product's barcode. */
export interface CatalogCandidate {
  id: string;
  item_code: string;
  item_name: string;
  brand: string;
  packaging: { name: string };
  container: { name: string; returnable?: boolean };
}

/** Several packages under one barcode: only the user can tell which one he buys. */
export interface CandidateGroup {
  supplier: SupplierRecord;
  provider_id: Id;
  catalog_sha256: Hash;
  /** False for one that can only be looked at. */
  selectable: boolean;
  default_candidate_id: null;
  candidates: CatalogCandidate[];
}

/** What the suppliers' tables say of one product; asked for at `supplierCatalogs` with the action `match`. */
export interface CatalogMatches {
  /** Where the tables tell packages apart. */
  protocol?: 2;
  resource: Id;
  matches: SupplierLink[];
  ambiguous: unknown[];
  unavailable: unknown[];
  candidate_groups?: CandidateGroup[];
  review_required_groups?: CandidateGroup[];
}

/** A supplier's own table of item codes, and what this shop has made of it. */
export interface CatalogProvider {
  id: Id;
  name: string;
  published_version: string;
  /** Empty while the shop hasn't downloaded it. */
  downloaded_version: string;
  downloaded: boolean;
  /** It can be downloaded. */
  available: boolean;
  catalog_updated_at: string;
  catalog_schema_version: number;
  /** Barcodes with one package, with several, and with some that nobody has checked yet. */
  matchable_count: number;
  packaging_count: number;
  pending_review_count: number;
  /** Of tables that don't tell packages apart. */
  unmatched_count?: number;
  supplier: SupplierRecord | null;
  job: CatalogJob | null;
}

/** Answers the action `sources`. */
export interface CatalogSources {
  resource: Id;
  /** From 1 on products keep their save time when codes are filled in. */
  preserve_product_time: number;
  providers: CatalogProvider[];
}

/** Answers the action `refresh`. */
export interface CatalogRefresh {
  resource: Id;
  /** There is a newer one of a table that the shop has. */
  has_updates: boolean;
}

/** Goes on only when it is asked to, a few products at a time. */
export interface CatalogJob {
  id: Id;
  /** Paused ones wait for what `message` says. */
  state: 'running' | 'paused' | 'completed';
  processed: number;
  total: number;
  changed: number;
  unchanged: number;
  /** Products that have another code already, which stays. */
  skipped: number;
  /** Products with several packages: the user picks one in the editor. */
  packaging_count: number;
  pending_review_count: number;
  catalog_schema_version: number;
  message: string;
  /** What was left as it was, and why; empty while it is running. */
  details: { ean: string; message: string }[];
  supplier: SupplierRecord;
}

export type CatalogJobReply = CatalogJob & { resource: Id };

type CatalogTarget = Pick<SupplierRecord, 'resource' | 'source' | 'id' | 'code'>;

/** Sent to `supplierCatalogs`. */
export type CatalogWrite = { resource: Id; catalog_schema_version?: 2 } & (
  | { catalog_action: 'refresh' }
  | { catalog_action: 'download' | 'start'; provider_id: Id }
  | { catalog_action: 'bind'; provider_id: Id; target: CatalogTarget | null }
  | { catalog_action: 'continue'; job_id: Id; limit: number }
);

/** The tables that can be downloaded, as the program publishes them. */
export interface PublishedCatalogs {
  schema_version: 1;
  status: 'published';
  providers: { id: Id; name: string; version: string; sha256: Hash; row_count: number; url: string }[];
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
  /** A column of the analysis, such as `unit_price`. */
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
  /** Followed by the schedule's id, then by `/toggle`. */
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
