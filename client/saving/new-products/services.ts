import type { NetUnit, PosProduct } from '../../../contract/editor';
import type { EditorDetailFields, PosProductSaveReply, PosProductSaveRequest } from '../../../contract/saving';
import type { SupplierListReply, SupplierSelection } from '../../../contract/suppliers';
import type { Decimal, Id, Instant } from '../../../contract/values';
import type { CurrencyTest } from '../../core/current';
import type { ApiOptions } from '../../core/requests/options';
import type { OfflineProductImage } from '../../editor-layout/services';
import type { SupplierIntent } from '../../purchase/services';
import type { SaveProgress } from '../queue/job';
import type { EditorAction } from '../services';

/** What a creation says of its product, before it gets the id under which it is sent. */
export type NewProductFields = Omit<PosProductSaveRequest, 'request_id'> & {
  /** In place of `expected_category_snapshot` where the category needs none. */
  category_snapshot_required?: false;
};

/** What the database keeps beside the product. */
export interface OfflineCreateDetails {
  supplierIntent: SupplierIntent | null;
  /** As the user typed it; may be empty. */
  supplier_name: string;
  net_quantity: Decimal | null;
  net_unit: NetUnit | null;
  chinese_name?: string;
}

/** How far the details have come. */
export interface DetailsProgress {
  gid?: number;
  resource?: Id;
  /** What the first attempt to write began from. */
  version?: number;
  done?: boolean;
  /** The product wasn't created from here: only what it lacks is written. */
  only_missing?: true;
}

/** What a new product gets once it exists, in this order. */
export type NewProductStep = 'details' | 'image' | 'finish';

/** One product that was created without the database. */
export interface OfflineNewProductDraft {
  /** Whose it is. */
  scope: string;
  /** Without zeros in front. */
  barcode: string;
  product: NewProductFields;
  details?: OfflineCreateDetails | null;
  /** The label that was asked for. */
  editorAction?: { target: EditorAction['target']; staged: true };
  image?: OfflineProductImage | null;
  operation: 'create';
  /** Stays the same, however often the product is changed here. */
  draft_id: Id;
  /** Names what the product is now: the database creates it once under this id. */
  request_id: Id;
  /**
   * "unknown" from the moment before it is sent until everything is done; `confirmed` tells that the product exists by
   * then. "conflict" when its barcode belongs to a product that came from elsewhere.
   */
  status: 'pending' | 'unknown' | 'conflict' | 'synced';
  /** For the user: why it stands where it stands. */
  reason?: string;
  updated_at: Instant;
  /** What was sent, to be sent again only as it was. */
  sent_product?: NewProductFields;
  confirmed?: { gid: number; barcode: string };
  create_base_result?: PosProductSaveReply;
  image_base_result?: PosProductSaveReply;
  finish_pending?: boolean;
  details_progress?: DetailsProgress;
  image_progress?: SaveProgress;
  details_done?: boolean;
  image_done?: boolean;
  finish_done?: boolean;
}

/** Keeps records on this device, each under a key of its own. */
export interface OfflineDraftStore<Stored = OfflineNewProductDraft> {
  /** Whose records are asked for; empty while nobody's are. */
  scope(): string;
  /** Everybody's. */
  list(): Promise<Stored[]>;
  /**
   * Reads and writes one record in one go; null takes it away. `update` may not wait for anything. What it throws comes
   * back, and nothing is written then.
   */
  transaction<Result extends Stored | null | undefined>(
    key: string,
    update: (stored: Stored | null) => Result,
  ): Promise<Result>;
}

export interface NewProductOptions {
  /** What is left out stays as it was; null takes it away. */
  details?: object | null;
  image?: OfflineProductImage | null;
  editorAction?: Pick<EditorAction, 'target'>;
}

/** How a step that follows the creation writes down how far it has come, and where it goes on. */
export interface StepOptions {
  /** An earlier attempt may have done some of it. */
  resume: boolean;
}

/** How the journal reaches the database for one product. */
export interface OfflineCreateHooks {
  /** Answers at once. */
  canWrite?(): boolean;
  /** The database's product with this barcode; null when it has none. */
  read(barcode: string): Promise<PosProduct | null>;
  /** What is sent: with the supplier, where one was chosen. */
  prepare?(product: NewProductFields, details: OfflineCreateDetails | null): Promise<NewProductFields | undefined>;
  create(product: NewProductFields, requestId: Id): Promise<PosProductSaveReply>;
  afterDetails?(
    details: OfflineCreateDetails,
    reply: PosProductSaveReply,
    checkpoint: (progress: DetailsProgress) => Promise<void>,
    progress: DetailsProgress,
    options: StepOptions,
  ): Promise<unknown>;
  afterCreate?(
    image: OfflineProductImage,
    reply: PosProductSaveReply,
    checkpoint: (progress: SaveProgress) => Promise<void>,
    progress: SaveProgress,
    options: StepOptions,
  ): Promise<unknown>;
  /** Sees to the label. */
  finish?(reply: PosProductSaveReply): Promise<unknown>;
}

export type OfflineCreateResult = Pick<OfflineNewProductDraft, 'barcode' | 'request_id' | 'status'> & {
  reason: string;
};

/** How a run through all waiting products stands, or ended. */
export interface OfflineCreateSyncSummary {
  total: number;
  processed: number;
  synced: number;
  /** Need the user. */
  attention: number;
  remaining: number;
  stopped: boolean;
  reason: string;
  results: OfflineCreateResult[];
}

/** Enough of a product to find it in the journal, and to see whether it can be sent. */
export type OfflineCreateItem = Pick<OfflineNewProductDraft, 'scope' | 'barcode' | 'request_id' | 'status'> & {
  confirmed?: OfflineNewProductDraft['confirmed'] | null;
  editorAction?: OfflineNewProductDraft['editorAction'] | null;
  image?: unknown;
  details?: unknown;
  finish_pending?: boolean;
  create_base_result?: unknown;
};

export interface OfflineCreateSyncOptions {
  /** In place of everything that waits. */
  items?: OfflineCreateItem[];
  canContinue?(): boolean;
  onProgress?(summary: OfflineCreateSyncSummary): void;
  onResult?(result: OfflineNewProductDraft, item: OfflineCreateItem): unknown;
}

type Send = (draft: OfflineCreateItem, hooks: OfflineCreateHooks) => Promise<OfflineNewProductDraft>;

/**
 * The products that were created here without the database, and their way there. Everything fails, with a message for the
 * user, while nobody may create any. What answers a product answers it as it is kept now; a failure on the way to the
 * database is its `reason` then.
 */
export interface OfflineNewProductJournal {
  find(barcode: string): Promise<OfflineNewProductDraft | null>;
  /** Those that are done are among them. */
  list(): Promise<OfflineNewProductDraft[]>;
  save(product: NewProductFields, options?: NewProductOptions): Promise<OfflineNewProductDraft>;
  /** Forgets a product that was never sent, or whose barcode came from elsewhere meanwhile. Ask the user first. */
  remove(draft: OfflineCreateItem): Promise<null>;
  /** Creates a "pending" product, and does what follows. One that the database refuses is "pending" still, with its reason. */
  submit: Send;
  /** The product exists: goes on with what is left. */
  resumePostCreate: Send;
  resumeImage: Send;
  /**
   * For an "unknown" product that isn't confirmed: the answer to its creation was lost. When the database has it, the rest
   * follows; when it has none, the product is "pending" again and may be changed, sent or dropped; when its barcode belongs
   * to another one, it is a "conflict".
   */
  recheck: Send;
  /**
   * For a "conflict": the user says that the database's product is this one. It stays as it is, and gets only what it
   * lacks of the details and the photo.
   */
  settle: Send;
  /** The product exists, and a step fails for good: the user gives up that one (the first of `stepsLeft`). */
  giveUpStep: Send;
  syncAll(
    hooksOf: (draft: OfflineNewProductDraft) => OfflineCreateHooks,
    options?: OfflineCreateSyncOptions,
  ): Promise<OfflineCreateSyncSummary>;
}

export interface OfflineCreate {
  /** Without blanks and zeros in front; fails with a message for the user when it can't be a barcode. */
  canonicalBarcode(text: unknown): string;
  createJournal(store: OfflineDraftStore): OfflineNewProductJournal;
  /** In a database of the browser, opened at the first use. */
  indexedStorage<Stored = OfflineNewProductDraft>(scope: () => string, name?: string): OfflineDraftStore<Stored>;
  /** `submit` or `resumePostCreate` takes it. */
  canSync(draft: OfflineCreateItem): boolean;
  /** What a new product still needs once it exists; the first one fails when it stands still. */
  stepsLeft(draft: OfflineNewProductDraft): NewProductStep[];
}

export interface SaveDetailsRequest {
  details: OfflineCreateDetails | null;
  created: PosProductSaveReply;
  /** As it was written down last. */
  progress: DetailsProgress;
  checkpoint(progress: DetailsProgress): Promise<void>;
  api<T = unknown>(path: string, options?: ApiOptions): Promise<T>;
  isCurrent: CurrencyTest;
  /** The product scope key. */
  scope: string;
}

/** The database's record of a product's details, as far as a new product has any. */
export interface StoredNewProductDetails extends EditorDetailFields {
  gid: number;
  resource: Id;
  version: number;
}

export interface OfflineCreateFields {
  /** Checks what the editor has; null when that is nothing. Fails with a message for the user. */
  normalizeDetails(details: object | null | undefined): OfflineCreateDetails | null;
  /** Finds the supplier that the user meant in the shop's whole list; fails unless it is certain. */
  resolveSupplier(intent: SupplierIntent | null, list: SupplierListReply): Required<SupplierSelection> | null;
  /** Writes the details of a product that exists now; null when there are none. Never over what others wrote. */
  saveDetails(request: SaveDetailsRequest): Promise<StoredNewProductDetails | null>;
}

declare global {
  interface Window {
    VarnoOfflineCreate?: OfflineCreate;
    VarnoOfflineCreateFields?: OfflineCreateFields;
  }
}
