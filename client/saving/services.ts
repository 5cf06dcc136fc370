import type { PosProductPatchRequest, PosProductSaveRequest } from '../../contract/saving';
import type { Id } from '../../contract/values';
import type { DatabaseBackupScope } from '../backup/services';

/** Whose saves the phone's queue holds. */
export interface SaveQueueContext {
  identity: string;
  scope: string;
  editorScope: string;
  online: boolean;
}

/** One product save that survives a restart of the phone. */
export interface ProductSaveJob {
  id: Id;
  identity: string;
  scope: string;
  mode: 'create' | 'edit';
  barcode: string;
  request: PosProductSaveRequest | PosProductPatchRequest;
  state: string;
}

/** Whose products may be created without the database. */
export interface OfflineNewProductScope extends DatabaseBackupScope {
  key: string;
}

declare global {
  interface Window {
    /** The journal of products created without the database, where there is one. */
    VarnoOfflineCreate?: object;
  }
}

declare module '../core/services' {
  interface Services {
    /** A product is being saved, waits to be saved, or belongs to an editor that is still closing. */
    productSavesUnderWay(): boolean;
    productSaveQueueContext(): SaveQueueContext | null;
    deferredProductEditContext(): { base: unknown; resourceId: Id; scope: string; epoch: number } | null;
    pendingProductDrafts(): { identity: string; items: unknown[] };
    /** Null when this device may not keep changes for later. */
    offlineProductDraftScope(): { resource: unknown; lease: unknown } | null;
    offlineProductMetadataKey(resourceId: Id): string;
    /** Redraws the phone's card of kept changes. */
    renderOfflineProductDraftCard(): void;
    /** Redraws the button with the number of products that were created without the database. */
    renderLocalNewProducts(): void;
    offlineNewProductScope(): OfflineNewProductScope | null;
    /** Opens a product that was created here without the database; false when the code belongs to none. */
    tryOpenOfflineNewProduct(code: string): Promise<boolean>;
    /** Offers to create the product without the database. */
    showOfflineNewProductPrompt(code: string): void;
    openOfflineProductSyncDialog(): Promise<void>;
    /** Once after the database came back: asks whether to look through the changes kept on the phone. */
    maybePromptOfflineProductSync(): Promise<void>;
    openQueuedProductCreate(job: ProductSaveJob): Promise<void>;
    discardQueuedProductDraftMirror(job: ProductSaveJob): void;
    confirmQueuedProductDraft(job: ProductSaveJob): void;
    reviewQueuedProductSave(job: ProductSaveJob): Promise<unknown>;
    completeQueuedProductSave(job: ProductSaveJob, result: unknown): void;
    /** Goes on scanning after a save that the phone keeps for later. */
    reopenScannerAfterDeferredSave(): void;
  }
}

declare module '../core/state' {
  interface AppState {
    /** The database whose kept changes the user was already asked about; cleared when the connection is lost. */
    offlineSyncPromptedResource?: Id | null;
  }
}
