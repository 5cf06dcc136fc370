import type { NetUnit, PosProduct, PosProductEditorDetails, ProductForm } from './editor';
import type { Purchase } from './purchase';
import type { SupplierChanges, SupplierSelection } from './suppliers';
import type { Decimal, Hash, Id, KnownRefusal, Percent } from './values';

/** The members of a product that a write may name. */
export interface PosProductFields {
  name: string;
  short_name: string;
  additional_info: string;
  /** On an edit only when changed. */
  category_code: string;
  subcategory_code: string;
  unit_code: string;
  specification: number;
  retail_price: number;
  /** Like the other numbers that may be null: null takes away what was there. */
  cost_price?: number | null;
  carton_price?: number | null;
  promotion_price?: number | null;
  total_fee_percent?: Percent | null;
  profit_percent?: Percent | null;
  safe_stock?: number | null;
  carton_quantity?: number | null;
  promotion_start_quantity?: number | null;
  product_form?: ProductForm;
  similar_code?: string;
  legacy_note?: string;
  chinese_name?: string;
  is_disabled?: boolean;
  print_label: boolean;
  pallet_carton_count?: number | null;
  package_weight_kg?: number | null;
  carton_length_cm?: number | null;
  carton_width_cm?: number | null;
  carton_height_cm?: number | null;
  purchase?: Purchase;
  supplier_selection?: SupplierSelection;
  supplier_changes?: SupplierChanges;
  expected_category_id?: number;
  expected_subcategory_id?: number;
  expected_category_snapshot?: Hash;
  /** The first stock of a new product, else the change of the stock. */
  inventory_delta?: Decimal;
  inventory_reason?: string;
  confirm_negative_stock?: boolean;
}

/** Creates a product. */
export interface PosProductSaveRequest extends PosProductFields {
  barcode: string;
  /** Also the id of the queued job. */
  request_id: Id;
}

/** Changes a product: only the members that changed. */
export interface PosProductPatchRequest extends Partial<PosProductFields> {
  expected_updated_at: string | null;
  request_id: Id;
}

export interface PosProductSaveReply {
  product: PosProduct;
  editor_details?: PosProductEditorDetails;
}

/** The members that stand beside the product in the editor. */
export interface EditorDetailFields {
  chinese_name?: string;
  note?: string;
  supplier?: { source: 'CUSTOM'; name: string } | null;
  net_quantity?: Decimal | null;
  net_unit?: NetUnit | null;
}

export interface PosProductEditorSaveRequest extends EditorDetailFields {
  request_id: Id;
  gid: number;
  resource: Id;
  /** The version of the details. */
  version: number;
  product: Partial<PosProductFields> & { expected_updated_at: string | null; inventory_expected_stock?: Decimal };
}

export interface PosProductEditorSaveReply {
  product: PosProduct;
  editor_details: PosProductEditorDetails;
}

export interface EditorDetailsRequest extends EditorDetailFields {
  gid: number;
  resource: Id;
  version: number;
}

/** A save that was begun and not finished. */
export interface ProductSaveRecord {
  request_id: Id;
  state: 'unfinished' | 'failed';
  can_complete: boolean;
  replayable: boolean;
  payload: PosProductEditorSaveRequest;
}

export interface UnfinishedSaves {
  items: ProductSaveRecord[];
}

export const savingCodes = {
  /** Nothing was written: the client takes a new `request_id`. */
  baseFailed: 'BASE_FAILED',
  extrasUnavailable: 'REMOTE_EDITOR_EXTRAS_UNAVAILABLE',
  versionConflict: 'VERSION_CONFLICT',
  requestChanged: 'REQUEST_CHANGED',
} as const;

/** Of a new product. */
export const barcodeTaken: KnownRefusal = { code: 'BARCODE_EXISTS', texts: ['条码已存在', '条码已经存在'] };
