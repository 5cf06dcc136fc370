import type { DetailedProduct, PosProduct } from './editor';
import type { Day, Id, Instant, Percent } from './values';

/** A product as the inquiry lists it. Every field but the barcode may be absent, and unknown ones pass through. */
export interface InquiryRow {
  barcode: string;
  gid?: number;
  name?: string;
  /** The name again, for the screens that read it under this one. */
  product_name?: string;
  chinese_name?: string;
  short_name?: string;
  additional_info?: string;
  specification?: string;
  unit?: string;
  category?: string;
  category_code?: string;
  subcategory?: string;
  subcategory_code?: string;
  internal_code?: string;
  source_row?: number;
  retail_price?: number;
  cost_price?: number | null;
  original_price?: number;
  after_tax_price?: number | null;
  promotion_price?: number | null;
  promotion_start_quantity?: number | null;
  stock?: number;
  tax_rate?: Percent;
  total_fee_percent?: Percent | null;
  profit_percent?: Percent | null;
  promotion_info?: string;
  model?: string;
  origin?: string;
  expiration_date?: Day | null;
  similar_code?: string;
  supplier_name?: string;
  supplier_item_code?: string;
  supplier_codes?: string[];
  source_updated_at?: Instant;
  updated_at?: Instant;
}

export interface BarcodeResolution {
  found: boolean;
  /** Exactly null when not found. */
  product: PosProduct | null;
}

export const catalogSearchModes = ['barcode', 'keyword', 'internal', 'similar', 'category', 'supplier'] as const;
export type CatalogSearchMode = (typeof catalogSearchModes)[number];

/** The longest list that one read gives: more than any shop has, for the desktop holds its whole catalogue. */
export const longestProductList = 100_000;
/** Of a search, its matches and the newest changes; people read them page by page. */
export const longestProductPage = 500;

/** Query of the three catalogue reads. Categories are taken by name or by code. */
export interface CatalogListQuery {
  store_id?: Id;
  limit?: number;
  offset?: number;
  category?: string;
  subcategory?: string;
}

/** The columns of the product table. */
export const catalogSortFields = [
  'name',
  'specification',
  'unit',
  'retail_price',
  'cost_price',
  'original_price',
  'barcode',
  'additional_info',
  'supplier_name',
  'supplier_item_code',
  'category',
  'subcategory',
  'source_updated_at',
  'stock',
  'promotion_start_quantity',
  'promotion_price',
  'promotion_info',
  'short_name',
  'tax_rate',
  'model',
  'origin',
  'expiration_date',
  'total_fee_percent',
  'after_tax_price',
  'profit_percent',
  'similar_code',
] as const satisfies readonly (keyof InquiryRow)[];

/** For searches and the newest changes: all that is found is put in this order before the page is cut. */
export interface CatalogOrder {
  sort: (typeof catalogSortFields)[number];
  direction: 'asc' | 'desc';
  /** Whose alphabet counts: "es", "zh". */
  language?: string;
}

export interface CatalogSearchQuery extends CatalogListQuery, Partial<CatalogOrder> {
  q: string;
  mode?: CatalogSearchMode;
  sales_match?: 'true';
}

/** Pages of one search: no barcode comes twice within a snapshot. */
export interface ProductMatches {
  items: InquiryRow[];
  snapshot_id: Id;
  has_more: boolean;
}

export interface ProductCodeReply {
  item: InquiryRow | null;
}

export interface SimilarProducts {
  items: (InquiryRow & { id: Id })[];
  total: number;
}

export interface SalesSummaryBatch {
  items: { [barcode: string]: { sales_30_days: number } };
}

/** What the suppliers call the store's products. */
export interface SupplierRelations {
  relations: { barcode: string; supplier_name: string; item_code: string }[];
}

/** How many products one question reads by their barcodes, and one change gives new retail prices. */
export const mostProductsAtOnce = 50;

export interface BatchReadRequest {
  barcodes: string[];
  include_detail_fields?: boolean;
}

/** In the order asked for; with `include_detail_fields` they are detailed. */
export interface BatchReadReply {
  items: (PosProduct | DetailedProduct)[];
}

export interface RetailChange {
  barcode: string;
  cost_price: number;
  total_fee_percent: Percent;
  profit_percent: Percent;
  retail_price: number;
  expected_updated_at: string;
}

/** All or nothing: one outdated product refuses the whole batch. */
export interface BatchRetailRequest {
  /** The same again gets the first answer again; older pages send none. */
  request_id?: Id;
  items: RetailChange[];
}

export interface BatchRetailReply {
  items: PosProduct[];
  saved_count: number;
}

export interface FrameDecodeReply {
  found: boolean;
  detections: { barcode: string; format: string }[];
}

export const inquiryPaths = {
  /** Followed by the code. */
  barcodeResolution: '/api/pos-barcode-resolution/',
  search: '/api/catalog/products/search',
  list: '/api/catalog/products/list',
  recent: '/api/catalog/products/recent',
  /** One product of a named store. */
  product: '/api/catalog/product',
  matches: '/api/pos-products/matches',
  productCodes: '/api/store/v1/catalog/product-codes',
  similarProducts: '/api/pos-products/similar-products',
  salesSummaryBatch: '/api/pos-products/sales/summary-batch',
  priceSearch: '/api/price-search',
  batchRead: '/api/pos-products/batch-read',
  batchRetail: '/api/pos-products/batch-retail',
  decodeFrame: '/api/barcode-frames/decode',
} as const;
