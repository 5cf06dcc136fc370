import type { PermissionCode } from './database';
import type { Purchase } from './purchase';
import type { ProductSaveRecord } from './saving';
import type { SupplierLink } from './suppliers';
import type { Day, Decimal, Hash, Id, Instant, KnownRefusal, Percent } from './values';

export const productForms = ['NORMAL', 'STOPPED', 'LABELLED_WEIGHT_WITH_EXPIRY', 'DIRECT_SCALE'] as const;
export type ProductForm = (typeof productForms)[number];

export const netUnits = ['kg', 'g', 'L', 'mL', 'm', 'm²', 'm³', 'cm3'] as const;
export type NetUnit = (typeof netUnits)[number];

export interface PosProduct {
  /** 1 to 32 digits. */
  barcode: string;
  gid: number;
  name: string;
  chinese_name: string;
  short_name: string;
  additional_info: string;
  specification_text?: string;
  category_code: string;
  subcategory_code: string;
  unit_code: string;
  unit: string;
  specification: number;
  /** Like the other numbers that may be null: nobody has given one, which is not the same as 0. */
  carton_quantity: number | null;
  safe_stock: number | null;
  promotion_start_quantity: number | null;
  total_fee_percent: Percent | null;
  profit_percent: Percent | null;
  retail_price: number;
  cost_price: number | null;
  carton_price: number | null;
  promotion_price: number | null;
  after_tax_price: number | null;
  suggested_retail_price: number | null;
  last_price: number;
  stock: number;
  product_form: ProductForm;
  pallet_carton_count: number | null;
  package_weight_kg: number | null;
  carton_length_cm: number | null;
  carton_width_cm: number | null;
  carton_height_cm: number | null;
  /** Its presence, even empty, says that the database knows similar codes. */
  similar_code?: string;
  /** Legacy databases only. */
  legacy_note?: string;
  is_disabled: boolean;
  label_pending: boolean;
  supplier: { name: string } | null;
  /** The same record as `supplier`. */
  editor_supplier: { name: string } | null;
  supplier_name: string;
  supplier_item_code: string;
  model: string;
  origin: string;
  category: string;
  subcategory: string;
  tax_rate: Percent;
  internal_code: string;
  expiration_date: Day | null;
  /** The version that a write must name. */
  updated_at: Instant;
  source_updated_at: Instant;
  details_complete: boolean;
}

/** What the shop pays for a product, and what it adds: only for who may know the costs. */
export const costFields = [
  'cost_price',
  'carton_price',
  'total_fee_percent',
  'after_tax_price',
  'profit_percent',
  'suggested_retail_price',
] as const satisfies readonly (keyof PosProduct)[];
type CostField = (typeof costFields)[number];

/** A product with what else a device's copy keeps of it. */
export interface DetailedProduct extends PosProduct {
  note: string;
  net_quantity: Decimal | null;
  net_unit: NetUnit | null;
}

/** As a device copies it: who may not know the costs gets none, not even empty ones. */
export type ProductOfCopy = Omit<DetailedProduct, CostField> & Partial<Pick<DetailedProduct, CostField>>;

export interface PosProductEditorDetails {
  gid: number;
  resource: Id;
  database_resource_id: Id;
  version: number;
  stock: number;
  inventory_supported: boolean;
  inventory_only: boolean;
  product_save_supported: boolean;
  shared_save_version: 1;
  note: string;
  legacy_note: string;
  chinese_name: string;
  internal_code: string;
  supplier: { source: string; name: string } | null;
  net_quantity: Decimal | null;
  net_unit: NetUnit | null;
  carton_length_cm: number | null;
  carton_width_cm: number | null;
  carton_height_cm: number | null;
  pallet_carton_count: number | null;
  package_weight_kg: number | null;
  /** Unfinished saves. */
  recovery: ProductSaveRecord[];
}

/** The reply to `?scope=net`. */
export interface PosProductNetDetails {
  gid: number;
  resource: Id;
  version: number;
  net_quantity: Decimal | null;
  net_unit: NetUnit | null;
  chinese_name: string;
}

export type EditorStage = 'product_context' | 'extension_read' | 'purchase_context' | 'assigned_suppliers';

/** What a reply cost the computer of the database, in milliseconds, and how busy that computer is. */
export interface ServerTiming {
  node_version: string;
  node_handler_ms: number;
  editor_stages: { readonly [stage in EditorStage]?: number };
  host_load: { cpu_percent?: number; available_mb: number; memory_percent: number };
}

/** Everything that the editor needs of one product, in one reply. */
export interface PosProductEditorContext {
  protocol: 1;
  /** As asked. */
  generation: string;
  barcode: string;
  product: PosProduct;
  details: PosProductEditorDetails;
  resource: Id;
  database_resource_id: Id;
  status: { state: 'ready' | 'unavailable' };
  save_ready: boolean;
  permissions: PermissionCode[];
  purchase_context: { state: 'verified' | 'denied'; purchase: Purchase | null };
  physical_binding_generation: string;
  supplier_resource: Id;
  assigned_suppliers: SupplierLink[];
  supplier_capabilities: { changes: 1; item_names: 1; catalogs: number };
  server_timing?: ServerTiming;
}

export interface MetadataCategory {
  id: number;
  code: string;
  name: string;
  tax_rate: Percent;
  /** Null where there is none; missing for those who may not know it. */
  default_profit_percent?: Percent | null;
}

export interface MetadataSubcategory {
  id: number;
  code: string;
  name: string;
  category_code: string;
}

export interface MetadataUnit {
  id: number;
  code: string;
  name: string;
}

export interface PosProductMetadata {
  categories: MetadataCategory[];
  subcategories: MetadataSubcategory[];
  units: MetadataUnit[];
  category_snapshot: Hash;
  /** True on a legacy database. */
  category_snapshot_required: boolean;
  legacy_note_supported: boolean;
  legacy_note_on_create: boolean;
}

export const salesRangeKeys = ['yesterday', '3', '7', '30', '60', '180', 'custom'] as const;
export type SalesRangeKey = (typeof salesRangeKeys)[number];

export interface ProductSales {
  today: { quantity: number };
  last_30_days: { quantity: number };
  selected: { label: string; quantity: number };
}

export interface RecentSale {
  /** "YYYY-MM-DDTHH:MM:SS", store time. */
  sold_at: string;
  receipt_no: string;
  register: string;
  operator: string;
  operator_name: string;
  quantity: number;
}

export interface RecentSales {
  barcode: string;
  limit: number;
  end_date: Day;
  items: RecentSale[];
}

/** In display order. */
export interface PriceHistory {
  history: { retail_price: number; changed_at: Instant }[];
  history_supported: boolean;
}

export interface InventoryChange {
  /** In the store's time, with its offset. */
  changed_at: Instant;
  delta: number;
  reason: string;
  device_name: string;
  barcode: string;
  product_name: string;
  operator_name: string;
}

export interface InventoryChanges {
  items: InventoryChange[];
  notes: string[];
}

export interface ExchangeRatePrice {
  reference_price: number;
  retail_price: number;
  price_changed_at: Instant;
  historical_rate_on: Day;
  historical_rate: number;
  today_rate: number;
  usd_amount: number;
  change_percent: Percent;
}

/** What other shops ask; who they are only where the two owners have agreed on it. */
export interface ReferencePrice {
  reference_price: number | null;
  sample_count: number;
  minimum_samples: number;
  too_few_samples: boolean;
  description?: string;
  /**
   * Without a day of its own a price is as old as its last change. Named is a shop whose owner shows it to this one's;
   * the others are only counted.
   */
  sources: { name: string; price: number; date?: Day; updated_at?: Instant; is_named?: true }[];
}

export interface UnitPriceRequest {
  price: Decimal;
  net_quantity: Decimal;
  /** Empty while none is chosen. */
  net_unit: string;
}

export interface UnitPricePreview {
  status: 'success' | 'missing_region' | 'invalid_net_quantity' | 'failed';
  items: { rule_version: string; unit_price: string; denominator: string }[];
}

export interface ProductPhoto {
  photo_protocol: 1;
  available: boolean;
  ai_available: boolean;
  gid: number;
  resource: Id;
  version: number;
  image_revision: string;
  /** Empty, or a JPEG data URL under 3145728 characters. */
  image: string;
}

/** Of a product's photo as Base64 text. */
export const mostPhotoCharacters = 3_145_728;

export interface ProductPhotoUpload {
  gid: number;
  resource: Id;
  version: number;
  image_revision: string;
  /** 32 hexadecimal digits. */
  request_id: string;
  /** Without the prefix of a data URL. */
  image_base64: string;
}

export interface PhotoEnhancement {
  state: 'waiting' | 'processing' | 'completed' | 'failed';
  /** Data URL, at most 2097152 characters. */
  image: string;
  message: string;
}

/** No shop has told a price of it. */
export const productUnknown: KnownRefusal = {
  code: 'PRODUCT_UNKNOWN',
  texts: ['没有找到该商品', '请求失败 (404)'],
};

export const editorPaths = {
  status: '/api/pos-editor/status',
  metadata: '/api/pos-product-metadata',
  products: '/api/pos-products',
  /** Followed by the barcode, then by one of `productParts`. */
  product: '/api/pos-products/',
  /** Followed by the barcode. */
  referencePrices: '/api/reference-prices/',
  /** Followed by the store's id and `/unit-price-preview`. */
  stores: '/api/catalog/stores/',
} as const;

/** What stands below one product. */
export const productParts = {
  editorContext: '/editor-context',
  editorDetails: '/editor-details',
  editorSave: '/editor-save',
  editorSaves: '/editor-saves',
  replaySave: '/editor-saves/replay',
  sales: '/sales',
  recentSales: '/recent-sales',
  priceHistory: '/price-history',
  inventoryChanges: '/inventory-changes',
  exchangeRatePrice: '/exchange-rate-price',
  photo: '/photo',
  photoEnhance: '/photo-enhance',
} as const;
