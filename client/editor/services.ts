import type { PosProductMetadata } from '../../contract/editor';

export interface EditorOpenOptions {
  /** False once the caller no longer wants the product. */
  isCurrent?: () => boolean;
}

declare global {
  interface Window {
    /** Selects a number field's whole value and keeps it selected while the keyboard opens. */
    selectPosEditorFieldValue?: (field: HTMLInputElement) => void;
    /** From now on the first thing typed replaces the field's value; or no longer. */
    armPosEditorNumericOverwrite?: (field: HTMLInputElement) => void;
    disarmPosEditorNumericOverwrite?: (field: HTMLInputElement) => void;
  }
}

declare module '../core/services' {
  interface Services {
    /** Opens the product; true when it is shown. */
    openPosProductEditor(barcode: string, options?: EditorOpenOptions): Promise<boolean | undefined>;
    openNewPosProduct(barcode: string): Promise<void>;
    /** Offers in the inquiry's status line to create the product. */
    showNewProductPrompt(barcode: string): void;
    closePosProductEditor(): void;
    cancelPosProductLoading(): void;
    /** Goes back from a sale's document to the product it was opened from. */
    restorePosRecentSalesEditor(): boolean;
    focusInitialPosEditorPrice(): void;

    /** Database, way and account in one text: what belongs to another one is out of date. */
    posProductMetadataCacheKey(): string;
    productEditorContextScope(): string;
    /** Categories and units of the present scope, when they are at hand. */
    cachedPosProductMetadata(): PosProductMetadata | null;
    loadPosProductMetadata(options?: {
      force?: boolean;
      /** Called with the byte length of the reply. */
      onBackupResponseBytes?: (bytes: number) => void;
    }): Promise<PosProductMetadata>;

    savePosProduct(source: Element): Promise<unknown>;
    reportPosProductSaveFailure(error: unknown): void;
    validatePosEditorForm(form: HTMLFormElement): boolean;
    blockSaveForRetailEndingConfirmation(form: HTMLFormElement): boolean;
    posLegacyNameChanges(...details: unknown[]): unknown;
    posEditorNumber(...details: unknown[]): unknown;
    getPosMoneyNumber(...details: unknown[]): unknown;
    posEditorCostForCalculation(...details: unknown[]): unknown;

    retailEndingConfirmationEnabled(): boolean;
    posUnitDisplayName(unit: unknown): string;
    renderPosUnitPickerOptions(query?: string): void;
    closePosUnitPicker(): void;
    posUnitMatchesQuery(unit: { code: string; name: string; rawName: string }, query: string): boolean;
    parsePosMoneyValue(value: unknown): number | null;
    confirmPosRetailBelowCost(...details: unknown[]): Promise<boolean>;
    /** False, with a message of its own, while prices can't be changed. */
    requireOnlinePriceChange(): boolean;

    applyPosShortcutSettings(): void;
    noticeRemoteProductUpdate(barcode: string): Promise<void>;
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
    posProductLoadToken: number;
    posProductOpenPromise: Promise<unknown> | null;
    posShortcutSettings: unknown;
    posEditorHiddenCells: unknown;

    /** Raised whenever the editor opens or closes a product. */
    posEditorOpenGeneration?: number;
    posEditorSavePending?: boolean;
    posEditorRecentSalesGeneration?: number;
    onlineProductDraftBase?: unknown;
    offlineProductBase?: unknown;
    posEditorCloseSkipCount?: number;
    newProductDefaultsState?: unknown;
    posEditorCategoryChanges?: number;
  }
}
