import type { PosProduct } from '../../../contract/editor';
import type { Purchase } from '../../../contract/purchase';
import type {
  EditorDetailFields,
  PosProductEditorSaveRequest,
  PosProductFields,
  PosProductPatchRequest,
  PosProductSaveReply,
  PosProductSaveRequest,
} from '../../../contract/saving';
import type { Decimal, Hash, Id } from '../../../contract/values';
import type { NetContentInput } from '../../editor/services';
import type { EditorAction } from '../services';

/** One product save that survives the page, the battery and the night. The phone app keeps it as JSON text. */
export interface ProductSaveJob {
  /** The `request_id` of what is sent. */
  id: Id;
  /** The account and the database that it belongs to. */
  identity: string;
  /** The way to the database on which it may be sent; a staged edit may take any way to the same one. */
  scope: string;
  barcode: string;
  name: string;
  mode: 'create' | 'edit';
  request: SaveRequest;
  followups: SaveFollowUps;
  /** What stood in the editor, for the user to look at and to correct. */
  snapshot: FieldSnapshot[];
  /** The product as the editor read it. */
  base: Partial<PosProduct> | null;
  state: SaveJobState;
  /** Why it stands where it stands; empty when there is nothing to say. */
  error: string;
  progress: SaveProgress;
  /** The database has it, and something on this phone still has to follow. Not stored. */
  cleanupPending?: true;
}

export type SaveJobState = 'queued' | 'sending' | 'unknown' | 'failed' | 'editing' | 'confirmed';

export interface SaveRequest {
  url: string;
  method: string;
  body: PosProductSaveRequest | PosProductPatchRequest | PosProductEditorSaveRequest;
}

/** What any of the requests may say, for whoever looks into one of them. */
export type SaveFields = Partial<PosProductSaveRequest & PosProductPatchRequest & PosProductEditorSaveRequest>;

export interface FieldSnapshot {
  name: string;
  id: string;
  value: string;
  checked: boolean;
}

/** A new product's photo. */
export interface SavedPhoto {
  name?: string;
  data_url: string;
  request_id: Id;
}

interface SaveFollowUps {
  netContent?: NetContentInput | null;
  image?: SavedPhoto | null;
  editorAction?: Pick<EditorAction, 'target'> & { continueScanning?: boolean; immediate?: boolean; staged?: boolean };
  deferredEdit?: DeferredEditIntent;
}

/** How far a save has come. A later attempt goes on from here and sends again what was recorded, never anything new. */
export interface SaveProgress {
  /** In milliseconds; 0 for none. */
  auto_retry_at?: number;
  auto_retry_attempts?: number;
  preflight_retry_at?: number;
  preflight_attempts?: number;
  /** Sent again after an unknown outcome: from then on whose barcode it is gets checked first. */
  retryingUnknown?: boolean;
  legacy_mirror_possible?: boolean;
  /** The phone kept a draft of this save when it failed. */
  legacy_mirror_expected?: boolean;
  /** What a staged edit became once it was checked against the database. */
  prepared_request?: SaveRequest;
  /** The product itself is stored: what is left can only be finished. */
  base_confirmed?: boolean;
  base_result?: PosProductSaveReply;
  /** The new product's barcode is taken: the user must look at its product first. */
  existing_product_review?: boolean;
  existing_review?: ExistingReviewRecord | null;
  existing_review_done?: PosProductSaveReply;
  net_request?: Record<string, unknown>;
  net_done?: boolean;
  image_photo_request?: Record<string, unknown>;
  image_done?: boolean;
  followup_resource?: Id;
}

/** A product that was to be created turns into changes of the one that has its barcode. */
export interface ExistingReviewRecord {
  original_id: Id;
  identity: string;
  scope: string;
  barcode: string;
  gid: number;
  request: { url: string; method: string; body: PosProductEditorSaveRequest };
}

/** An edit made without the database: what the user changed, and on what. It is checked when it is sent. */
export interface DeferredEditIntent {
  resourceId: Id;
  changes: Partial<PosProductFields>;
  extensions: EditorDetailFields;
  inventory: { delta: Decimal; expected_stock: Decimal | null; reason: string; confirm_negative: boolean } | null;
  printLabel: boolean;
  /** Fields that the user filled in and the phone's copy knows nothing of. */
  unverified: string[];
  category_binding?: { expected_category_snapshot?: Hash; category_snapshot_required?: false };
  /** How the product was bought when the edit began. */
  purchase_baseline?: Purchase | null;
}

/** An edit as the editor hands it over to be sent later. */
export interface StagedProductEdit {
  base: Partial<PosProduct> & { editor_supplier_name?: string };
  /** The product scope and the editor's opening that it was made in. */
  scope: string;
  epoch: number;
  barcode: string;
  name: string;
  snapshot: FieldSnapshot[];
  intent: DeferredEditIntent;
  editorAction?: { target: EditorAction['target']; staged: true };
  continueScanning: boolean;
}
