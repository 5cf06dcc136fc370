import type { Dashboard } from '../../contract/database';
import type { InquiryRow } from '../../contract/inquiry';
import type { Purchase, SupplierSelection } from '../../contract/purchase';
import type { PosProductFields } from '../../contract/saving';
import type { Id } from '../../contract/values';
import type { CurrencyTest } from '../core/services';
import type { DraftRestorer } from '../saving/services';

export interface PurchaseResultsSort {
  key: string;
  direction: 'asc' | 'desc';
}

export interface ReferencePreference {
  contact: boolean;
  reference: boolean;
  share: boolean;
}

/** Purchase prices entered in dollars. */
export interface UsdPurchase {
  enabled(): boolean;
  /** The cost in pesos that follows from the dollars; null while they are off. */
  costARS(): number | null;
  /** Brings carton price and cost into step after one of them changed; false leaves that to the caller. */
  link(changed: string): boolean;
  /** Shows a dollar amount in its own form; false leaves the field to the caller. */
  formatField(field: HTMLInputElement, ungrouped?: boolean): boolean;
  /** Whether the editor may show only once the dollar amounts are there. */
  wantsDirectEditor(): boolean;
  whenReadyToEdit(): Promise<unknown>;
  load(): Promise<unknown>;
  /** Throws with a message for the user while the amounts are not ready. */
  beforeSave(): Promise<void>;
  /** Adds the purchase to the body of a save; throws as `beforeSave` does. */
  applyTo(body: Partial<PosProductFields>): void;
  /** The same for an edit that is sent later; with how the product was bought before, where the database has told. */
  captureDeferred(changes: Partial<PosProductFields>): { baseline?: Purchase | null };
  captureDraft(): DraftRestorer;
  /** The database's prices in pesos, for a product that was opened from the phone's copy; what the user typed stays. */
  applyVerifiedBackupPesos(product: object, kept?: object): void;
  /** Reads how such a product is bought. */
  verifyBackupFirst(kept?: object): Promise<void>;
}

/** The supplier of a product that is created without the database: picked from a list, or only searched for. */
export interface SupplierIntent {
  query: string;
  selection: (Pick<SupplierSelection, 'resource' | 'source' | 'id' | 'code'> & { name: string }) | null;
  /** The product's number there. */
  item_code: string;
}

/** The suppliers of the product in the editor. */
export interface SupplierDirectory {
  configure(options: { canManage: () => boolean; contextKey: () => string }): void;
  reset(): void;
  load(options: { canManage: boolean; isActive: () => boolean }): Promise<unknown>;
  /** Shows all suppliers in the shop's settings, to be changed. */
  openManage?(): Promise<unknown>;
  /** Adds the choice of suppliers to the body of a save; throws when it can't be saved. */
  applyTo(body: Partial<PosProductFields>): void;
  captureDraft(): DraftRestorer;
  /** Lets the user choose without the database. Until there is a directory, a supplier's name can only be typed. */
  loadLocalCreate?(options: { intent: SupplierIntent | null; isActive: CurrencyTest }): unknown;
  /** What was chosen that way. */
  captureLocalCreate?(): SupplierIntent | null;
}

export interface UsdPurchaseCore {
  /** False for more than two decimals. */
  ratePrecisionAllowed(text: string): boolean;
}

export interface SupplierItems {
  items: { barcode: string; name?: string }[];
  total: number;
  supplier: { name: string };
}

/** The phone's search for what a supplier sells under a code of its own. */
export interface SupplierItemSearch {
  /** The supplier, with the database that it was chosen in. */
  selected(): { name: string; resource: Id } | null;
  search(itemCode: string): Promise<SupplierItems>;
  clear(): void;
  syncMode(mode: string): void;
}

declare global {
  interface Window {
    VarnoSupplierDirectory?: SupplierDirectory;
    VarnoSupplierItemSearch?: SupplierItemSearch;
    VarnoUsdPurchase?: UsdPurchase;
    VarnoUsdPurchaseCore?: UsdPurchaseCore;
  }
}

declare module '../core/services' {
  interface Services {
    loadResultRuns(): Promise<void>;
    /** False when the run, the database or the order changed meanwhile. */
    loadResults(): Promise<boolean>;
    loadPdfCatalogs(): Promise<void>;
    loadReferenceSources(): Promise<void>;
    loadSchedules(): Promise<void>;
    loadSavedSupplierIdentities(): Promise<void>;
    loadRuns(): Promise<void>;
    loadSkuBindings(): Promise<void>;
    /** A supplier's display name. */
    supplierLabel(key: string): string;
    /** Follows a price crawl until it ends. */
    watchRun(runId: Id): void;
    fillSettings(dashboard: Dashboard): void;
  }
}

declare module '../core/state' {
  interface AppState {
    currentRun: Id | null;
    selectedRun: Id | null;
    selectedPdf: Id | null;
    resultOffset: number;
    resultPageSize: number;
    pollTimer: number | null;
    pdfPollTimer: number | null;
    skuBindings: unknown[];
    productSearchRows: InquiryRow[];
    skuBindingOffset: number;
    skuBindingHasNext: boolean;
    pdfItemsOffset: number;
    pdfItemsHasNext: boolean;
    referenceUserPreferences: Map<Id, ReferencePreference>;
    referenceSearchResult: unknown;

    purchaseResultsSort?: PurchaseResultsSort;
    referenceUsers?: unknown[];
  }
}
