import type { NetUnit, PosProduct, PosProductEditorDetails, PosProductMetadata } from '../../../contract/editor';
import type { Decimal } from '../../../contract/values';
import type { CurrencyTest } from '../../core/current';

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
  net_quantity?: Decimal | null;
  net_unit?: NetUnit | null;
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

/** What an editing session shows of itself. */
export interface BackupFirstView {
  phase: BackupFirstPhase;
  /** Why the last check failed. */
  error: string;
  base: BackupFirstPreview['base'];
  latest?: LatestSnapshot;
  /** The fields in which the copy and the database differ. */
  changes: string[];
  /** Those of them that the user has changed too. */
  conflicts: string[];
  localOnly: boolean;
  /** The database told only a part of the product: the rest isn't checked. */
  partial: boolean;
  /** The save was stopped: the phone can't keep these changes for later. */
  stagingBlocked: boolean;
  /** What the user had typed, a newer version took the place of, and he hasn't typed again. */
  replaced: string[];
  /** What the user typed and nobody else's newer value replaced, although there is one. He doesn't know of it yet. */
  overtaken: string[];
}

/** What an editing session is given to work with. */
export interface BackupFirstOptions {
  /** A newer version takes the place of the copy without a question. */
  autoReplaceChanges: boolean;
  /** What was checked once may be saved without another check. */
  saveVerifiedVersion: boolean;
  /** Database, way and account; a session ends with them. */
  scope(): string;
  /** The editor still shows this product to be changed. */
  current(barcode: string): boolean;
  allowed(): boolean;
  openBackup(barcode: string): Promise<BackupFirstPreview | null> | BackupFirstPreview | null;
  capture(): EditorInputs;
  /** The two are the same value of this input, however they are written. */
  sameInput?(name: string, one: EditorInput, other: EditorInput): boolean;
  read(signal: AbortSignal, barcode: string): Promise<LatestProduct>;
  apply(latest: LatestProduct, kept: EditorInputs, options: ApplyLatestOptions): Promise<EditorInputs | null>;
  show(view: BackupFirstView): void;
  /** Whether the phone can keep these changes for later. */
  canStage?(changes: EditorInputs): boolean;
  hide?(): void;
}

export interface BackupFirstProduct {
  /** True when the product is open from its copy, and is being checked. */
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

/** The page's one session, and what others need to have sessions of their own. */
export interface BackupFirstModule extends BackupFirstProduct {
  create(options: BackupFirstOptions): BackupFirstProduct;
  /** The compared fields that both hold and that differ. */
  differences(base: object, latest: object): string[];
  readonly fields: readonly string[];
}

declare global {
  interface Window {
    VarnoBackupFirstProduct?: BackupFirstModule;
  }
}

declare module '../../core/services' {
  interface Services {
    canUseBackupFirstProduct(): boolean;
    /** Opens the product from the phone's copy first, where the phone works that way. */
    tryOpenBackupFirstProduct(barcode: string, options?: { isCurrent?: CurrencyTest }): Promise<boolean>;
    /** For a product shown from the phone's copy first: true once it was checked against the database. */
    confirmBackupFirstProduct(): Promise<boolean>;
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
