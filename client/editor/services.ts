import type {
  MetadataCategory,
  MetadataUnit,
  PosProduct,
  PosProductEditorContext,
  PosProductEditorDetails,
  PosProductMetadata,
  SalesRangeKey,
} from '../../contract/editor';
import type { Purchase } from '../../contract/purchase';
import type { PosProductEditorSaveReply, PosProductEditorSaveRequest, PosProductFields } from '../../contract/saving';
import type { Day, Decimal, Id } from '../../contract/values';
import type { CurrencyTest } from '../core/services';
import type { AppState } from '../core/state';

export type EditorMode = 'create' | 'edit';

export interface EditorOpenOptions {
  /** False once the caller no longer wants the product. */
  isCurrent?: () => boolean;
}

/** The product as it was when the editor opened it: what a failed edit is compared with. */
export interface OnlineProductBase {
  resourceId: Id;
  accountId: Id;
  barcode: string;
  product: PosProduct;
}

// -- What an opened product is read from

export interface SupplierChoices {
  protocol: 1;
  resource: Id;
  items: unknown[];
  has_more: boolean;
  physical_binding_generation: string;
}

/** The product with its details and suppliers, read at once and kept for the modules that need a part of it. */
export interface ProductEditorContext {
  /** Null when the database's host is too old for it: then the parts are read one by one. */
  load(barcode: string, options?: { signal?: AbortSignal; resourceId?: Id }): Promise<PosProductEditorContext | null>;
  peek(barcode: string): PosProductEditorContext | null;
  /** Fails with status 403 when the purchase data may not be seen. */
  purchase(barcode: string): Purchase | null;
  choices(barcode: string, options?: { q?: string; cursor?: string; signal?: AbortSignal }): Promise<SupplierChoices>;
  reset(): void;
  /** After every write to suppliers. */
  invalidate(): void;
  /** Whether the older separate reads may be used for this product. */
  legacyAllowed(barcode: string, generation?: number | null): boolean;
  legacyEpoch(barcode: string): number | null;
}

// -- What stands beside the product and is saved with it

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
  execute(): Promise<PosProductEditorSaveReply>;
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
  /** For a new product: saves its photo once the product exists. */
  captureCreatedImageSave?(): ((barcode: string, scopeKey: string) => Promise<unknown>) | null;
  /** The same photo for the phone's queue; throws when it is too large to be kept. */
  newProductImageRecord?(): unknown;
  /** Told of a new photo. */
  photoSaved?(reply: unknown): void;
}

// -- Rules of the form

/** What the form fills in by itself for a new product, until the user types there. */
export interface NewProductDefaultsState {
  mode: EditorMode;
  marginManual: boolean;
  nameManual: boolean;
}

export interface NewProductDefaultsRules {
  /** Width on a receipt; throws for a character that receipts can't print. */
  bytes(text: string): number;
  validate(text: unknown): string;
  generate(name: string, quantity?: unknown, unit?: string): string;
  createState(mode: EditorMode): NewProductDefaultsState;
  margin(state: NewProductDefaultsState, defaultMargin: unknown, current: unknown): unknown;
  name(state: NewProductDefaultsState, current: string, name: string, quantity?: unknown, unit?: string): string;
}

export interface EditorCellDefinition {
  key: string;
  group: string;
  label: string;
  selectors: string[];
  shortcutKeys?: string[];
}

/** The cells of the editor that a user may hide. */
export interface ProductEditorVisibility {
  cellDefinitions: readonly EditorCellDefinition[];
  normalizeHiddenCells(list: unknown): string[];
  isShortcutHidden(shortcutKey: string, hidden: unknown): boolean;
  /** Hides these cells and shows the others; answers the cleaned list. */
  apply(root: ParentNode | null | undefined, hidden: unknown): string[];
}

export interface UnitOption {
  code: string;
  name: string;
  rawName: string;
}

/** Costs to the cent. Only in the phone app; amounts in dollars keep their own decimals. */
export interface CostPricePrecision {
  round(value: unknown): unknown;
  /** The value as the field keeps it: rounded when the field holds a cost. */
  value(field: Element, value: unknown): unknown;
  refresh(): void;
}

// -- Panels

export interface PosSalesOptions {
  rangeKey?: SalesRangeKey;
  startDate?: Day | '';
  endDate?: Day | '';
  showSelected?: boolean;
  throwOnError?: boolean;
  isCurrent?: CurrencyTest;
  retryOnScopeChange?: boolean;
  /** The user asked for it: also while sales are not read by themselves. */
  manual?: boolean;
  metadataOverlap?: boolean;
}

type AreaTarget = 'managementTarget' | 'purchaseTarget' | 'rateTarget' | 'salaryTarget' | 'teamTarget' | 'salesTarget';

/** What the page goes back to from a sale's document: the editor, and the screen under it. */
export interface PosRecentSaleReturn {
  /** On whose behalf the editor showed the product. */
  scope: string;
  barcode: string;
  scrollTop: number;
  x: number;
  y: number;
  detailShell: boolean;
  /** Every tab, bar and panel of the navigation. */
  classes: { element: Element; active: boolean; hidden: boolean }[];
  targets: Pick<AppState, AreaTarget>;
}

declare global {
  interface Window {
    VarnoProductEditorContext?: ProductEditorContext;
    VarnoProductEditorDetails?: ProductEditorDetailsModule;
    NewProductDefaults?: NewProductDefaultsRules;
    LumatraProductEditorVisibility?: ProductEditorVisibility;
    VarnoCostPricePrecision?: CostPricePrecision;
    /** Reads a product's earlier prices once its panel is opened. */
    VarnoProductPriceHistory?: { open(barcode: string, isCurrent: CurrencyTest): void };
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
    /** Offers in the inquiry's status line to create the product. */
    showNewProductPrompt(barcode: string): void;
    /** Covers the page while a product is on its way, over the given connection. */
    showPosProductLoading(mode?: string): void;
    hidePosProductLoading(): void;
    closePosProductEditor(): void;
    cancelPosProductLoading(): void;
    setPosEditorMode(mode: EditorMode, barcode: string): void;
    /** Until then nothing can be saved. */
    setPosEditorDataReady(ready: boolean): void;

    /** Database, way and account in one text: what belongs to another one is out of date. */
    posProductMetadataCacheKey(): string;
    /** The same with the access session and the rights: for what a renewed access must read anew. */
    productEditorContextScope(): string;
    /** Categories and units of the present scope, when they are at hand. */
    cachedPosProductMetadata(): PosProductMetadata | null;
    loadPosProductMetadata(options?: {
      force?: boolean;
      /** Called with the byte length of the reply. */
      onBackupResponseBytes?: (bytes: number) => void;
    }): Promise<PosProductMetadata>;

    /** Saves the open editor, as the pressed button says; a second call for the same product does nothing. */
    savePosProduct(source: Element | null): Promise<unknown>;
    reportPosProductSaveFailure(error: unknown): void;
    /** Binds the choice of category to the list that it was made from. */
    reselectOfflinePosCategoryBinding(form: HTMLFormElement): void;
    noticeRemoteProductUpdate(barcode: string, known?: Partial<PosProduct>): Promise<void>;
  }
}

/** Money, units, derived prices, checks, defaults of new products. */
declare module '../core/services' {
  interface Services {
    parsePosMoneyValue(value: unknown): number | null;
    formatPosMoneyValue(value: unknown): string;
    /** NaN when it is no number. */
    posEditorNumber(text: unknown): number;
    getPosMoneyNumber(field: HTMLInputElement | null): number | null;
    /** 0 for an empty field. */
    getPosMoneyNumberOrZero(field: HTMLInputElement | null): number | null;
    setPosMoneyField(field: HTMLInputElement | null, value: number | null): void;
    /** Grouped, as it is read; or plain, as it is edited. */
    formatPosMoneyField(field: HTMLInputElement): void;
    rawPosMoneyField(field: HTMLInputElement): void;
    validatePosEditorForm(form: HTMLFormElement): boolean;
    posSpecificationError(field: HTMLInputElement): string;
    /** Says what is wrong with the field, or with the first wrong one, and goes there; true when nothing is. */
    reportPosEditorValidity(form: HTMLFormElement, field?: Element | null, prefix?: string): boolean;
    renderPosEditorUpdatedAt(updatedAt: string | null | undefined): void;

    posUnitDisplayName(unit: Pick<MetadataUnit, 'code' | 'name'>): string;
    posUnitMatchesQuery(unit: UnitOption, query: string): boolean;
    normalizePosUnit(text: unknown): string;
    /** Finds the unit that the field's text stands for, and says so in the field's validity. */
    resolvePosUnitInput(input: HTMLInputElement, preferFirst?: boolean): MetadataUnit | null;
    renderPosUnitPickerOptions(query?: string): void;
    closePosUnitPicker(): void;

    /** The cost in pesos that prices are worked out from. */
    posEditorCostForCalculation(): number | null;
    updatePosCalculatedPrices(): void;
    updatePosCartonPrices(changed: 'cost_price' | 'carton_price' | 'carton_quantity'): void;
    resetSecondRetailSuggestion(): void;
    calculateSecondRetailSuggestion(refresh?: boolean): Promise<void>;
    /** Shows whether the account may use it. */
    updateSecondRetailPermission(): void;

    retailEndingConfirmationEnabled(): boolean;
    syncRetailEndingConfirmation(): void;
    clearRetailEndingConfirmation(): void;
    updatePosRetailPriceWarning(): void;
    /** True when this price must be saved a second time to count. */
    blockSaveForRetailEndingConfirmation(retail: number | null, cost: number | null): boolean;
    confirmPosRetailBelowCost(
      retail: number | null,
      cost: number | null,
      options?: { markForComputerPrint?: boolean; continueScanning?: boolean },
    ): Promise<boolean>;

    resetNewProductDefaults(mode: EditorMode): void;
    updateNewProductShortName(): void;
    validateNewProductShortName(): boolean;
    applyNewCategoryMargin(metadata: { categories: readonly MetadataCategory[] }, code: string): Promise<void>;
    arrangePosEditorFields(mode?: EditorMode): void;
    /** A legacy database keeps the Chinese name and the additional information in other columns. */
    setPosLegacyNameFields(
      form: HTMLFormElement,
      legacy: boolean,
      product?: Partial<PosProduct> | null,
      options?: { backup?: boolean },
    ): void;
    /** Answers whether the names of the new product are a legacy database's. */
    configureNewPosNameFields(
      form: HTMLFormElement,
      metadata: PosProductMetadata,
      draft?: { product: Partial<PosProduct> } | null,
    ): boolean;
    setPosBackupNameFields(form: HTMLFormElement, product: Partial<PosProduct>, changes: object): void;
    /** Rewrites the names in the changes for a legacy database; throws when it can't keep one of them. */
    posLegacyNameChanges(
      form: HTMLFormElement,
      changes: Partial<PosProductFields>,
      options?: { offline?: boolean },
    ): void;
  }
}

/** Keyboard: shortcuts, order of the fields, overwriting, scrolling. */
declare module '../core/services' {
  interface Services {
    isDesktopPosShortcutEnvironment(): boolean;
    /** Action to key combination; the closing action is `close`, its default "Escape". */
    currentPosShortcutSettings(): Record<string, string>;
    applyPosShortcutSettings(): void;
    posShortcutStorageKey(): string;
    directRetailEditModeKey(): string;
    syncDirectRetailEditMode(): void;

    focusInitialPosEditorPrice(force?: boolean, fromWait?: boolean): void;
    focusInitialNewPosEditorName(): void;
    refreshPosEnterKeyHints(): void;
    movePosEditorFocusToNext(field: HTMLElement, fromEnter?: boolean): boolean;
    updatePosProductNamePreview(): void;
    revealPosEditorStep(field: HTMLElement, previous?: HTMLElement | null): void;
    cancelPosEditorMobileAlignment(): void;
    cancelPosEditorStepScroll(): void;
  }
}

/** Panels: price tools, sales, promotions. */
declare module '../core/services' {
  interface Services {
    /** Opens one of the two panels under the retail price; an empty key closes both. */
    setPosPriceToolPanel(key: 'exchange' | 'market' | ''): void;
    resetPosReferencePrice(status?: string): void;
    /** Looks the market price up shortly after the last digit of a barcode. */
    scheduleEditorReferencePrice(): void;
    /** Scrolls the editor back to its start. */
    resetPosEditorStartPosition(): void;

    resetPosSales(): void;
    loadPosSales(barcode: string, options?: PosSalesOptions): Promise<boolean>;
    loadPosRecentSales(barcode: string, options?: { throwOnError?: boolean; manual?: boolean }): Promise<boolean>;
    posRecentSalesOrderScope(): string;
    /** Goes back from a sale's document to the product it was opened from. */
    restorePosRecentSalesEditor(): boolean;

    resetProductPromotionCard(mode: EditorMode, barcode: string): void;
    updatePosEditorPromotionSummary(mode: EditorMode, barcode: string): Promise<void>;
  }
}

declare module '../core/state' {
  interface AppState {
    /** Counts only while `posProductMetadataKey` is the present scope. */
    posProductMetadata: PosProductMetadata | null;
    posProductMetadataKey: string;
    /** When it was read; 0 when it may not be used again. */
    posProductMetadataSavedAt?: number;
    /** Raised when the store's categories or units change. */
    posProductMetadataGeneration?: number;
    posProductMetadataReads?: Map<string, Promise<PosProductMetadata>>;
    /** Raised by every opening and every closing: what belongs to an older one is dropped. */
    posProductLoadToken: number;
    posProductOpenPromise: Promise<boolean> | null;
    /** What the terminal's own scanner read last. */
    hardwareScannedBarcode?: string;
    posShortcutSettings: Record<string, string> | null;
    posEditorHiddenCells: string[] | null;

    /** Raised whenever the editor opens or closes a product. */
    posEditorOpenGeneration?: number;
    posEditorSavePending?: boolean;
    /** Saves under way, as mode and barcode. */
    posProductSavesInFlight?: Set<string>;
    onlineProductDraftBase?: OnlineProductBase | null;
    offlineProductBase?: unknown;
    /** So many of the next closings are not the end of the editing. */
    posEditorCloseSkipCount?: number;
    newProductDefaultsState?: NewProductDefaultsState;
    posEditorCategoryChanges?: number;

    posSalesController: AbortController | null;
    /** Raised by every reset and every new read of the sales figures: an older reply is dropped. */
    posSalesRequestId: number;
    /** Whose sales of today and of thirty days are on screen. */
    posSalesLoadedBarcode: string | null;
    /** The read that the user asked for: asking again joins it. */
    posSalesManualRequest: { key: string; promise: Promise<boolean> } | null;
    /** Whether the controls are set up for sales that are read by themselves. */
    posSalesAutomatic?: boolean;
    posSalesPolicyBound?: boolean;
    posRecentSalesController: AbortController | null;
    posRecentSalesRequestId: number;
    posRecentSalesReturn: PosRecentSaleReturn | null;
  }
}
