import type {
  DetailedProduct,
  MetadataUnit,
  NetUnit,
  PosProduct,
  PosProductEditorDetails,
  PosProductMetadata,
} from '../../contract/editor';
import type { PosProductEditorSaveReply, PosProductEditorSaveRequest, PosProductFields } from '../../contract/saving';
import type { Decimal, Id } from '../../contract/values';
import type { CurrencyTest } from '../core/current';
import type { DraftRestorer } from '../core/navigation/product-editor';
import type { OfflineProductImage } from '../editor-layout/services';
import type { LogisticsInput, LogisticsTotals } from './packaging/logistics-rules';

export type { EditorMode } from '../core/navigation/product-editor';

/** What the choices of the form are made from. */
export type EditorMetadata = Pick<PosProductMetadata, 'categories' | 'subcategories' | 'units'> &
  Partial<PosProductMetadata>;

export interface EditorOpenOptions {
  /** False once the caller no longer wants the product. */
  isCurrent?: () => boolean;
  /** The phone's copy won't do, not even until the database has answered. */
  fromDatabase?: boolean;
}

/** The product as it was when the editor opened it: what a failed edit is compared with. */
export interface OnlineProductBase {
  resourceId: Id;
  accountId: Id;
  barcode: string;
  /** Without what this device doesn't show of it. */
  product: Partial<PosProduct>;
}

/** A product as the phone's copy has it, without what this device may not see. */
export type CopiedProduct = Partial<DetailedProduct> & { barcode: string; editor_supplier_name?: string };

/** Values on screen that the database hasn't confirmed. */
export interface UnverifiedDetails {
  editor_supplier_name?: string;
  net_quantity?: string;
  net_unit?: string;
  chinese_name?: string;
}

export interface NetContentInput {
  net_quantity?: Decimal;
  net_unit?: string;
  chinese_name?: string;
}

/** What stands beside the product record, by the names that the phone has for it. */
export interface StoredDetails {
  chinese_name: string;
  editor_supplier_name: string;
  net_quantity: Decimal | null;
  net_unit: NetUnit | null;
}

/** Everything that the form says of its product, also where nobody has changed it. */
export interface ProductInput {
  fields: Partial<PosProductFields>;
  /** Without those that the form can't change. */
  details: Partial<StoredDetails>;
  /** The same as the database gave it; null where it hasn't. */
  stored: StoredDetails | null;
  /** By how much the stock is to change, 0 for not at all; null when it can't change by that. */
  stock: { change: number | null; reason: string };
  /** The list that the category was chosen from. */
  categories: { category_snapshot: string; category_snapshot_required: boolean };
}

/** The same for a new product, of which there is nothing but what was typed. */
export interface NewProductInput {
  product: Partial<PosProductFields>;
  /** Empty texts where nothing was typed. */
  details: { supplier_name: string; net_quantity: Decimal; net_unit: string; chinese_name: string };
}

/** What an edit changes in the product record. */
export type ProductChanges = Partial<PosProductFields> & { expected_updated_at: string | null };

export interface PreparedEditorSave {
  /** That of an earlier try whose outcome isn't known; else empty. */
  requestId: Id;
  /** Gives the save the one id that everything sent or kept for it has. */
  sendAs(requestId: Id): void;
  /** False when the user declined or the product is no longer open. */
  confirm(): Promise<boolean>;
  request: { url: string; method: 'POST'; body: PosProductEditorSaveRequest };
  /** Nothing was written: the next save gets a new request id. */
  markFailed(): void;
  execute(signal?: AbortSignal): Promise<PosProductEditorSaveReply>;
  release(): void;
}

export interface DetailsOpenOptions {
  /** A failed read rejects. */
  strict?: boolean;
  prefetched?: PosProductEditorDetails | null;
  backupDisplay?: UnverifiedDetails | null;
}

/** Stock, net content, supplier and Chinese name. Not frozen: the photo of a new product wraps some members. */
export interface ProductEditorDetailsModule {
  reset(loading?: boolean): void;
  /** False when the product is no longer wanted. */
  open(product: PosProduct, isCurrent: CurrencyTest, options?: DetailsOpenOptions): Promise<boolean>;
  captureDraft(): (isCurrent: CurrencyTest) => void;
  formatStock(value: unknown): string;
  /** Null when the product is saved alone; throws with a message for the user when it must not be saved. */
  prepare(changes: ProductChanges): PreparedEditorSave | null;
  newNetContentInput(): NetContentInput | null;
  saveCreatedNetContent(barcode: string, input?: NetContentInput | null, scopeKey?: string): Promise<unknown>;
  validateInventoryReason(): boolean;
  enableNewProductControls(): void;
  enableNewProductNetContent(): void;
  /** Gives a new product its photo; throws, with a message for the user, what can't be one. */
  chooseNewProductImage?(picture: Blob): void;
  restoreNewProductImage?(photo: OfflineProductImage | null, isCurrent?: CurrencyTest): Promise<void>;
  /** For a new product: saves its photo once the product exists. */
  captureCreatedImageSave?(): ((barcode: string, scopeKey: string) => Promise<true>) | null;
  /** The same photo for the phone's queue; throws when it is too large to be kept. */
  newProductImageRecord?(): Promise<OfflineProductImage | null>;
  /** Told of a new photo. */
  photoSaved?(reply: unknown): void;
}

/** A save that the database has, and where it was made. */
export interface SavedProduct {
  barcode: string;
  requestId: Id;
  product: PosProduct;
  scope: string;
  /** The store whose list the editor was opened from. */
  storeId?: Id;
}

export interface UnitOption {
  code: string;
  name: string;
  rawName: string;
}

/** How much room the packaging takes and what it weighs. */
export interface ProductLogistics {
  calculate(input: LogisticsInput): LogisticsTotals;
  /** Binds the estimate of this page's editor. */
  mount(page: Document): void;
  refresh(): void;
}

declare global {
  interface Window {
    VarnoProductLogistics?: ProductLogistics;
    VarnoProductEditorDetails?: ProductEditorDetailsModule;
    /** Writes what was typed into a money field as an amount: "1234,5" becomes "1.234,50". */
    formatPosMoneyField?: (field: HTMLInputElement) => void;
    /** Selects a number field's whole value and keeps it selected while the keyboard opens. */
    selectPosEditorFieldValue?: (field: HTMLInputElement) => void;
    /** From now on the first thing typed replaces the field's value; or no longer. */
    armPosEditorNumericOverwrite?: (field: HTMLInputElement) => void;
    disarmPosEditorNumericOverwrite?: (field: HTMLInputElement) => void;
  }
}

/** Opening, saving, closing. */
declare module '../core/services' {
  interface Services {
    /** Opens the product; true when it is shown. A call while another product opens answers as that one does. */
    openPosProductEditor(barcode: string, options?: EditorOpenOptions): Promise<boolean | undefined>;
    openNewPosProduct(barcode: string): Promise<void>;
    /** Empties the editor for a new product that is shown from elsewhere, and leaves it closed. */
    clearForNewProduct(barcode: string): void;
    /** Opens the emptied editor; the answer tells whether it still shows this product. */
    showNewProduct(barcode: string): CurrencyTest;
    /** Lets the new product be filled in and saved; `typed` is what it was before. */
    fillNewProduct(metadata: PosProductMetadata, typed?: NewProductInput | null): void;
    focusInitialNewPosEditorName(): void;
    /** False when receipts can't print its short name, which it says. */
    validateNewProductShortName(): boolean;
    /** Fills the choices of category, subcategory and unit, and chooses the product's own codes. */
    fillPosProductSelects(metadata: EditorMetadata, category?: string, unit?: string, subcategory?: string): void;
    /** For a view that borrows the editor: done when the editor turns to something else. */
    onLeavingEditorView(leave: () => void): void;
    /** Offers in the inquiry's status line to create the product; `finding` says of its barcode that there is none. */
    showNewProductPrompt(barcode: string, finding?: string): void;
    /** Covers the page while a product is on its way, over the given connection. */
    showPosProductLoading(mode?: string): void;
    hidePosProductLoading(): void;
    /** At once and without a question: `leavePosProductEditor` asks. */
    closePosProductEditor(): void;
    cancelPosProductLoading(): void;
    /** The rights on this device have changed: the open product is shown anew, to be changed or only to be read. */
    followProductRights(): Promise<void>;
    /** Closing the editor would lose something that the user typed or chose. */
    hasTypedProductInput(): boolean;
    /** What the editor knows of its product beside what the form shows; gives it back to the form that comes back. */
    captureShownProduct(): DraftRestorer;
    /** Goes back from a sale's document to the product it was opened from. */
    restorePosRecentSalesEditor(): boolean;
    /** Until then nothing can be saved. */
    setPosEditorDataReady(ready: boolean): void;

    /** Database, way and account in one text: what belongs to another one is out of date. */
    posProductMetadataCacheKey(): string;
    /** Categories and units of the present scope, when they are at hand. */
    cachedPosProductMetadata(): PosProductMetadata | null;
    /** The same with the access session and the rights: for what a renewed access must read anew. */
    productEditorContextScope(): string;
    loadPosProductMetadata(options?: {
      force?: boolean;
      /** Called with the byte length of the reply. */
      onBackupResponseBytes?: (bytes: number) => void;
    }): Promise<PosProductMetadata>;

    /** Saves the open editor, as the pressed button says; a second call for the same product does nothing. */
    savePosProduct(source: Element | null): Promise<unknown>;
    reportPosProductSaveFailure(error: unknown): void;
    /** What the form says, beside what it was filled with; throws with what is wrong with it. */
    readProductInput(base: Partial<PosProduct>): ProductInput | null;
    /** What the form says, but for what only its own way of writing makes different from the product. */
    productAsStored<Input extends object>(product: object, input: Input): Input;
    /** Puts the product as it is stored now into the lists; settles once they are drawn. */
    showSavedProduct(saved: SavedProduct): Promise<void>;
    noticeRemoteProductUpdate(barcode: string, known?: Partial<PosProduct>): Promise<void>;

    /**
     * What the form says of a new product; null when the user doesn't want it so after all. Throws with what is wrong with it.
     */
    readNewProductInput(): Promise<NewProductInput | null>;
    /** The lists for products that are created without the database; null when this device has none. */
    offlineNewProductMetadata(): PosProductMetadata | null;

    /** Scrolls the editor back to its start. */
    resetPosEditorStartPosition(): void;
    focusInitialPosEditorPrice(force?: boolean, fromWait?: boolean): void;
    applyPosShortcutSettings(): void;
  }
}

/** What is typed into the form: money, units, prices, names. */
declare module '../core/services' {
  interface Services {
    parsePosMoneyValue(value: unknown): number | null;
    /** NaN when it is no number. */
    posEditorNumber(text: unknown): number;
    getPosMoneyNumber(field: HTMLInputElement | null): number | null;
    setPosMoneyField(field: HTMLInputElement | null, value: number | null): void;
    /** Grouped, as it is read; or plain, as it is edited. */
    formatPosMoneyField(field: HTMLInputElement): void;
    rawPosMoneyField(field: HTMLInputElement): void;
    validatePosEditorForm(form: HTMLFormElement): boolean;

    posUnitDisplayName(unit: Pick<MetadataUnit, 'code' | 'name'>): string;
    posUnitMatchesQuery(unit: UnitOption, query: string): boolean;

    updatePosCalculatedPrices(): void;
    updatePosProductNamePreview(): void;
    /** The cost in pesos that prices are worked out from. */
    posEditorCostForCalculation(): number | null;

    retailEndingConfirmationEnabled(): boolean;
    /** True when this price must be saved a second time to count. */
    blockSaveForRetailEndingConfirmation(retail: number | null, cost: number | null): boolean;
    confirmPosRetailBelowCost(
      retail: number | null,
      cost: number | null,
      options?: {
        markForComputerPrint?: boolean;
        continueScanning?: boolean;
        /** Its name, where several are asked about. */
        product?: string;
      },
    ): Promise<boolean>;

    /** Rewrites the names in the changes for a legacy database; throws when it can't keep one of them. */
    posLegacyNameChanges(
      form: HTMLFormElement,
      changes: Partial<PosProductFields>,
      options?: { offline?: boolean },
    ): void;
  }
}

declare module '../core/state' {
  interface AppState {
    /** Counts only while `posProductMetadataKey` is the present scope. */
    posProductMetadata: PosProductMetadata | null;
    posProductMetadataKey: string;
    posProductOpenPromise: Promise<boolean> | null;

    /** Raised whenever the editor opens or closes a product. */
    posEditorOpenGeneration?: number;
    posEditorSavePending?: boolean;
    /** Saves under way, as mode and barcode. */
    posProductSavesInFlight?: Set<string>;
    onlineProductDraftBase?: OnlineProductBase | null;
    /** The copy that the editor was opened from, or what the database has said of it since. */
    offlineProductBase?: CopiedProduct | null;
    posRecentSalesRequestId: number;
  }
}
