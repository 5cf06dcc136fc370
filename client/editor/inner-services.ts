import type {
  MetadataCategory,
  MetadataUnit,
  PosProduct,
  PosProductEditorContext,
  PosProductMetadata,
  SalesRangeKey,
} from '../../contract/editor';
import type { Purchase } from '../../contract/purchase';
import type { SupplierChoicesReply } from '../../contract/suppliers';
import type { Day, Id } from '../../contract/values';
import type { CurrencyTest } from '../core/current';
import type { AppState } from '../core/state';
import type { DraftRestorer } from '../saving/services';
import type { EditorMode } from './services';

/**
 * What only the editor's own rooms call of one another. Once somebody outside needs a member, it moves to `services.ts`.
 */

/** The product with its details and suppliers, read at once and kept for the modules that need a part of it. */
export interface ProductEditorContext {
  /** Null when the database's host is too old for it: then the parts are read one by one. */
  load(barcode: string, options?: { signal?: AbortSignal; resourceId?: Id }): Promise<PosProductEditorContext | null>;
  /**
   * The same for whoever needs the product beside the editor's own reading: a new read would make that one worthless, so
   * it is waited for. Fails once the signal is aborted.
   */
  whenRead(
    barcode: string,
    options?: { signal?: AbortSignal; resourceId?: Id },
  ): Promise<PosProductEditorContext | null>;
  peek(barcode: string): PosProductEditorContext | null;
  /** Fails with status 403 when the purchase data may not be seen. */
  purchase(barcode: string): Purchase | null;
  choices(
    barcode: string,
    options?: { q?: string; cursor?: string; signal?: AbortSignal },
  ): Promise<SupplierChoicesReply>;
  reset(): void;
  /** After every write to suppliers. */
  invalidate(): void;
  /** Whether the older separate reads may be used for this product. */
  legacyAllowed(barcode: string, generation?: number | null): boolean;
  legacyEpoch(barcode: string): number | null;
}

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

/** Costs to the cent. Only in the phone app; amounts in dollars keep their own decimals. */
export interface CostPricePrecision {
  round(value: unknown): unknown;
  /** The value as the field keeps it: rounded when the field holds a cost. */
  value(field: Element, value: unknown): unknown;
  refresh(): void;
}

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
  /** What other areas know of the product, and forget when the editor closes. */
  restorers: DraftRestorer[];
}

declare global {
  interface Window {
    VarnoProductEditorContext?: ProductEditorContext;
    NewProductDefaults?: NewProductDefaultsRules;
    VarnoCostPricePrecision?: CostPricePrecision;
    /** Reads a product's earlier prices once its panel is opened. */
    VarnoProductPriceHistory?: { open(barcode: string, isCurrent: CurrencyTest): void };
  }
}

/** Money, units, derived prices, checks, defaults of new products. */
declare module '../core/services' {
  interface Services {
    formatPosMoneyValue(value: unknown): string;
    posSpecificationError(field: HTMLInputElement): string;
    /** Says what is wrong with the field, or with the first wrong one, and goes there; true when nothing is. */
    reportPosEditorValidity(form: HTMLFormElement, field?: Element | null, prefix?: string): boolean;
    renderPosEditorUpdatedAt(updatedAt: string | null | undefined): void;

    normalizePosUnit(text: unknown): string;
    /** Finds the unit that the field's text stands for, and says so in the field's validity. */
    resolvePosUnitInput(input: HTMLInputElement, preferFirst?: boolean): MetadataUnit | null;
    renderPosUnitPickerOptions(query?: string): void;
    closePosUnitPicker(): void;

    updatePosCartonPrices(changed: 'cost_price' | 'carton_price' | 'carton_quantity'): void;
    resetSecondRetailSuggestion(): void;
    calculateSecondRetailSuggestion(refresh?: boolean): Promise<void>;
    /** Shows whether the account may use it. */
    updateSecondRetailPermission(): void;

    syncRetailEndingConfirmation(): void;
    clearRetailEndingConfirmation(): void;
    updatePosRetailPriceWarning(): void;

    resetNewProductDefaults(mode: EditorMode): void;
    updateNewProductShortName(): void;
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
  }
}

/** Keyboard: shortcuts, order of the fields, overwriting, scrolling. */
declare module '../core/services' {
  interface Services {
    isDesktopPosShortcutEnvironment(): boolean;
    /** Action to key combination; the closing action is `close`, its default "Escape". */
    currentPosShortcutSettings(): Record<string, string>;
    posShortcutStorageKey(): string;
    directRetailEditModeKey(): string;
    syncDirectRetailEditMode(): void;

    refreshPosEnterKeyHints(): void;
    movePosEditorFocusToNext(field: HTMLElement, fromEnter?: boolean): boolean;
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

    resetPosSales(): void;
    loadPosSales(barcode: string, options?: PosSalesOptions): Promise<boolean>;
    loadPosRecentSales(
      barcode: string,
      options?: { throwOnError?: boolean; manual?: boolean; retryOnScopeChange?: boolean },
    ): Promise<boolean>;
    posRecentSalesOrderScope(): string;

    resetProductPromotionCard(mode: EditorMode, barcode: string): void;
    updatePosEditorPromotionSummary(mode: EditorMode, barcode: string): Promise<void>;
  }
}

declare module '../core/state' {
  interface AppState {
    /** When it was read; 0 when it may not be used again. */
    posProductMetadataSavedAt?: number;
    /** Raised when the store's categories or units change. */
    posProductMetadataGeneration?: number;
    /** Raised by every opening and every closing: what belongs to an older one is dropped. */
    posProductLoadToken: number;
    /** What the terminal's own scanner read last. */
    hardwareScannedBarcode?: string;
    posShortcutSettings: Record<string, string> | null;
    posEditorHiddenCells: string[] | null;

    /** So many of the next closings are not the end of the editing. */
    posEditorCloseSkipCount?: number;
    newProductDefaultsState?: NewProductDefaultsState;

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
    posRecentSalesReturn: PosRecentSaleReturn | null;
  }
}
