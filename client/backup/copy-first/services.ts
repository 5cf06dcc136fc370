import type { PosProduct, PosProductEditorDetails, PosProductMetadata } from '../../../contract/editor';
import type { CurrencyTest } from '../../core/services';

/**
 * Editing a product from the phone's copy, before the database has confirmed it. The editor shows the copy at once; what
 * the database says is read meanwhile, compared, and put in without losing what the user types.
 */

/** A control's text; with it whether it is ticked, or the code that a unit stands for. */
export type EditorInput = string | { value: string; checked: boolean } | { value: string; code: string };
/** By the names of the product's fields. */
export type EditorInputs = Record<string, EditorInput>;

export type LatestSnapshot = Partial<PosProduct> & {
  chinese_name?: string;
  editor_note?: string;
  editor_supplier_name?: string;
  net_quantity?: unknown;
  net_unit?: unknown;
};

/** A product as the database has it now. */
export interface LatestProduct {
  product: PosProduct;
  details: PosProductEditorDetails;
  metadata: PosProductMetadata;
  /** What is compared with the copy and shown in its place. */
  snapshot: LatestSnapshot;
}

export interface ApplyLatestOptions {
  /** The copy was right: the fields need no new text. */
  same?: boolean;
  /** The form starts anew with what the database says. */
  replace?: boolean;
  isCurrent: CurrencyTest;
}

export type BackupFirstPhase = 'checking' | 'ready' | 'changed' | 'failed' | 'blocked' | 'local';

export interface BackupFirstPreview {
  base: LatestSnapshot & { editor_version?: number };
  /** The phone holds a change of this product that isn't sent yet. */
  localOnly: boolean;
}

export interface BackupFirstProduct {
  open(barcode: string, options?: { isCurrent?: CurrencyTest }): Promise<boolean>;
  reset(): void;
  /** Something was changed that a check made before can't vouch for; false when no copy of this product is open. */
  requireVerification(barcode: string): boolean;
  /** True when the save may go on. */
  beforeSave(): Promise<boolean>;
  /** Takes what the database says; "latest" for each typed value that the user gives up. */
  accept(choices?: Record<string, string>): Promise<boolean>;
  retry(): Promise<boolean>;
  refresh(): void;
  hasSession(): boolean;
}

declare global {
  interface Window {
    VarnoBackupFirstProduct?: BackupFirstProduct;
  }
}

declare module '../../core/services' {
  interface Services {
    canUseBackupFirstProduct(): boolean;
    /** Opens the product from the phone's copy first, where the phone works that way. */
    tryOpenBackupFirstProduct(barcode: string, options?: { isCurrent?: CurrencyTest }): Promise<boolean>;
    /** Shows the phone's copy in the editor; null when it can't be shown. */
    openBackupFirstProductPreview(barcode: string): Promise<BackupFirstPreview | null>;
    captureBackupFirstInputs(): EditorInputs;
    readBackupFirstLatest(signal: AbortSignal, barcode: string): Promise<LatestProduct>;
    /**
     * Puts the latest values into the editor and the kept inputs back over them. Answers what stood there in between;
     * null when the editor shows something else by now.
     */
    applyBackupFirstLatest(
      latest: LatestProduct,
      kept: EditorInputs,
      options: ApplyLatestOptions,
    ): Promise<EditorInputs | null>;
  }
}
