import type { DatabaseBackupSnapshot } from '../../contract/backup';
import type { CategoryRecord } from '../../contract/catalog';
import type { DetailedProduct } from '../../contract/editor';
import type { InquiryRow } from '../../contract/inquiry';
import type { PromotionRule } from '../../contract/promotions';
import type { SupplierListReply } from '../../contract/suppliers';
import type { Id } from '../../contract/values';
import type { CurrencyTest } from '../core/current';
import type { ProductBackupStatus } from '../core/host/bridges';
import type { CatalogBackupContext, DatabaseBackupApiContext } from '../core/identity';
import type { ProjectedDatabaseResource } from '../database/services';
import type { InquirySearchMode } from '../inquiry/services';
import type { CopiesAfterProducts } from '../team/services';

export type { DatabaseBackupApiContext } from '../core/identity';
export type { BackupFirstOptions } from './copy-first/services';

/** A product as a backup has it: in full, or only as the inquiry lists it. */
export type BackupProduct = InquiryRow &
  Partial<Omit<DetailedProduct, keyof InquiryRow>> & { offline_details_complete?: boolean };

/** Some of what a search finds in the phone's copy. */
export interface ProductBackupSearchPage {
  items: InquiryRow[];
  has_more: boolean;
  next_offset: number;
}

/** What the phone counted in its copy; `key` names the state that the copy was in. */
export interface ProductBackupDiagnostics {
  key: string;
  item_count?: number;
  complete_item_count?: number;
}

/** How a run that copies the shop's products to the phone ended. */
export type ProductBackupResult = Partial<ProductBackupStatus> &
  CopiesAfterProducts & {
    complete: boolean;
    /** A handheld terminal copies only when its user asks for it. */
    paused?: true;
  };

/** Whose backup may be read here, and under what rights. A text is empty when unknown. */
export interface DatabaseBackupScope {
  accountId: string;
  resourceId: string;
  deviceId: string;
  /** Changes with the rights of the phone's lease and with the store chosen in the inquiry. */
  permissionKey: string;
  authorized: boolean;
  /** The phone app with the shop's whole catalogue. */
  android: boolean;
}

export interface BackupChoiceDialogOptions {
  /** Without one the dialog only says what to check. */
  backup: DatabaseBackupSnapshot | null;
  backupInUse?: boolean;
  /** Only for the dialog without a backup. */
  title?: string;
  message?: string;
}

export interface BackupChoiceDialog {
  result: Promise<'backup' | 'retry' | 'close'>;
  close(): void;
}

export interface DatabaseBackupChoiceOptions {
  /** Asked often: must be quick. */
  getScope(): DatabaseBackupScope;
  readBackup(scope: DatabaseBackupScope): Promise<DatabaseBackupSnapshot>;
  /** False while the user mustn't be disturbed; the next failure asks him. */
  mayAsk?(): boolean;
  present?(options: BackupChoiceDialogOptions): BackupChoiceDialog;
  /** Brings the backup into the page; stops quietly once the choice no longer holds. */
  switchBackup(scope: DatabaseBackupScope, backup: DatabaseBackupSnapshot, isCurrent: CurrencyTest): Promise<void>;
  /** True when the page is back on the database. */
  retry(scope: DatabaseBackupScope, isCurrent: CurrencyTest): Promise<boolean>;
}

/** Offers the device's backup while the database doesn't answer, and remembers what the user chose. Nothing here throws. */
export interface DatabaseBackupChoiceRuntime {
  /** True when the page works from a backup afterwards, or is back on the database. Asks once for each scope. */
  handleFailure(failure: unknown): Promise<boolean>;
  /** Takes the backup without a question; true when one is in use afterwards. */
  chooseAvailableBackup(failure?: unknown): Promise<boolean>;
  /** The database answers again, or the user leaves: no chosen backup stays in use. */
  handleHealthy(): void;
  /** Drops everything that belongs to an earlier scope. */
  scopeChanged(): void;
  isUsingBackup(): boolean;
  /** Shows which backup is in use and offers to try the database again. */
  remind(): Promise<boolean>;
  chosenSnapshot(): DatabaseBackupSnapshot | null;
}

export interface DatabaseBackupChoiceModule {
  create(options: DatabaseBackupChoiceOptions): DatabaseBackupChoiceRuntime;
  presentDialog(options: BackupChoiceDialogOptions): BackupChoiceDialog;
  /** Whether the backup is whole and belongs to the scope. */
  validBackup(
    backup: Partial<DatabaseBackupSnapshot> | null | undefined,
    scope: DatabaseBackupScope,
  ): backup is DatabaseBackupSnapshot;
}

export type CatalogReferenceKind = 'categories' | 'units' | 'suppliers';

/** Whose lists are read. Keep it from before a read, and compare `key`, `epoch` and `denied` after it. */
export interface CatalogReferenceContext extends CatalogBackupContext {
  /** Raised whenever the database is connected anew or refuses its lists. */
  epoch: number;
  denied: boolean;
}

export interface CatalogReferenceReadOptions {
  signal?: AbortSignal;
  /** In milliseconds, for all attempts together. */
  timeout?: number;
  retryDelay?: number;
}

export interface CatalogReferenceListOptions {
  signal?: AbortSignal;
  /** What the user waits for goes first. */
  backgroundRead?: boolean;
}

/** The last whole lists that the device has read, to be shown while the database can't be asked. */
export interface CatalogReferenceCache {
  context(): CatalogReferenceContext;
  /** The database refused its lists, and has not been connected since. */
  isDenied(scope: string): boolean;
  /** The list of the categories or units, or the reply with all suppliers; null when there is none to be shown. */
  cached(kind: CatalogReferenceKind): unknown;
  remember(kind: CatalogReferenceKind, value: unknown, context?: CatalogReferenceContext): boolean;
  /** Reads anything for the present account and database, under the rules of these lists. */
  read<T>(reader: (signal: AbortSignal) => Promise<T>, options?: CatalogReferenceReadOptions): Promise<T>;
  categories(options?: CatalogReferenceListOptions): Promise<{ items: CategoryRecord[] }>;
  /** All of them in one reply, also those that are stopped. */
  suppliers(options?: CatalogReferenceListOptions): Promise<SupplierListReply>;
  /** Reads all three lists anew, behind whatever the user waits for. */
  refreshAll(): Promise<void>;
  /** After a change made here: an answer that was asked for before no longer counts. */
  applyMutation(kind: 'categories' | 'units', list: readonly unknown[]): boolean;
}

export type ReadLane = 'foreground' | 'normal' | 'background';

export interface ReadPlaceOptions {
  lane?: ReadLane;
  signal?: AbortSignal | null;
  /** A read that waits is refused once this answers false. */
  isCurrent?: () => boolean;
}

/** Keeps the phone from sending too many reads at once. */
export interface AndroidReadBudget {
  /** Settles with the function that gives the place back. */
  acquire(options?: ReadPlaceOptions): Promise<() => void>;
  /** Settles when a read in the background could start. */
  idle(options?: Omit<ReadPlaceOptions, 'lane'>): Promise<void>;
  pump(): void;
  /** The user edits a product: reads in the background wait. */
  isEditing(): boolean;
  snapshot(): { running: number; queued: number };
}

/** Lays what was saved on this phone over lists that may be older. */
export interface AndroidCatalogWrites {
  remember(scope: string, product: InquiryRow): void;
  /** With `backup`, a list from the phone's copy. */
  merge(scope: string, rows: InquiryRow[], options?: { backup?: boolean }): InquiryRow[];
}

/** A barcode that was not found, and what had been asked when it wasn't. */
export interface MissingProduct {
  barcode: string;
  requestId: number;
  scope: string;
  storeId: string;
  query: string;
}

/** A read of the whole catalogue that others may share. */
export interface CatalogReading {
  readonly key: string;
  readonly promise: Promise<boolean>;
}

declare global {
  interface Window {
    VarnoAndroidCatalogWrites?: AndroidCatalogWrites;
    VarnoAndroidReadBudget?: AndroidReadBudget;
    VarnoCatalogReference?: CatalogReferenceCache;
    VarnoDatabaseBackupChoice?: DatabaseBackupChoiceModule;
  }
}

declare module '../core/services' {
  interface Services {
    /** Products come from a backup that the user chose while the database could not be reached. */
    usingChosenDatabaseBackup(): boolean;
    /** Nothing may be written to the database: the products on screen are older than it. */
    databaseBackupReadOnly(): boolean;
    /** The page tries the database again: failures of its reads offer no backup meanwhile. */
    databaseBackupReconnectPending(): boolean;
    currentDatabaseBackupScope(): DatabaseBackupScope;
    databaseBackupChoice(): DatabaseBackupChoiceRuntime | null;
    databaseBackupApiContext(): DatabaseBackupApiContext;
    databaseBackupApiContextCurrent(context: DatabaseBackupApiContext): boolean;
    /** Offers a backup after a failed read; true when one is in use, or the database is back. */
    promptDatabaseBackup(failure: unknown): Promise<boolean>;
    /** The database refused this device: its backup may not be read either. */
    notifyDatabaseBackupDenial(failure: unknown, context: DatabaseBackupApiContext): void;
    /** A live list was read: the page leaves its backup. */
    markDatabaseBackupRecovered(): void;
    /** Forgets everything on the page that may come from a backup or belong to an earlier scope. */
    clearChosenDatabaseBackupData(): void;
    synchronizeDatabaseBackupScope(): void;
    /** Whether the database behind the page answers; false when the question is out of date. */
    verifyDatabaseBackupConnection(options?: { signal?: AbortSignal }): Promise<boolean>;
    /** Tries the database again; true when the page is back on it. */
    retryCurrentDatabaseBackup(): Promise<boolean>;
    renderChosenDatabaseBackupStatus(): void;
    /** Shows what the present search finds in the desktop's chosen backup. */
    applyChosenWindowsBackupQuery(): void;
    /** Shows one product of it, to be read only; false when it isn't there. */
    showChosenWindowsBackupProduct(barcode: string): boolean;
    /** Shows a product of a backup, to be read only; false when it can't be shown. */
    showOfflineProductBackup(row: BackupProduct, options?: { title?: string; note?: string }): boolean;

    /** Whose catalogue the phone holds, and under what rights. A lease that grants the same changes nothing. */
    androidCatalogScope(): string;
    androidCatalogOnline(): boolean;
    /** The catalogue in memory belongs to the present scope. */
    androidCatalogAvailable(): boolean;
    /** The database can't be reached, so that the phone's copy helps; neither a refusal nor a read that was given up. */
    androidCatalogConnectionFailure(error: unknown): boolean;
    /** Reads the phone's whole copy; true when its products are on hand. */
    loadAndroidOfflineCatalog(options?: { force?: boolean; preview?: boolean }): Promise<boolean>;
    /** Reads the store's whole catalogue into the phone's memory. */
    loadAndroidOnlineCatalog(options?: { force?: boolean; background?: boolean }): Promise<boolean>;
    /** The phone may show its copy until the products of the connected database have come. */
    canPreviewAndroidCatalogBackup(): boolean;
    /** The database whose products the phone keeps a copy of; null where it keeps none. */
    androidProductBackupResource(): ProjectedDatabaseResource | null;
    /**
     * One product of the phone's copy with what this device's lease permits; null when there is none. Only while the
     * copy is in use, or with `preview` while it may be shown. Fails when the phone can't read it.
     */
    readOfflineProductBackup(barcode: string, options?: { preview?: boolean }): BackupProduct | null;
    /** The same for all that a text finds; an empty one finds everything. 50 rows at a time unless told otherwise. */
    searchOfflineProductBackup(
      text: string,
      offset?: number,
      limit?: number,
      options?: { preview?: boolean },
    ): ProductBackupSearchPage | null;
    /**
     * Brings the phone's copy up to date, or joins the run that does so already. Answers nothing to a press that comes
     * while the last one's outcome is shown.
     */
    runAndroidProductBackup(options?: {
      manual?: boolean;
      publishedOnly?: boolean;
    }): Promise<ProductBackupResult | undefined>;
    /** The offers on whole purchases that came with the phone's copy; null where a till can't rely on any. */
    copiedPurchaseOffers(): PromotionRule[] | null;
    /** The state of the phone's copy, once the phone confirms that it is whole; else fails and says why. */
    verifiedAndroidBackupStatus(resource: { id: Id }): ProductBackupStatus;
    /**
     * Brings the phone's catalogue up to date; true when the present search can be answered from it. With
     * `searchRequested` the search asks the database for the newest matches itself, unless `androidCatalogFullRead` says
     * that all products have just been read.
     */
    refreshAndroidCatalog(options?: { force?: boolean; searchRequested?: boolean }): Promise<boolean>;
    scheduleAndroidCatalogNavigationRefresh(): Promise<void>;
    /** Completes the reads that were broken off. */
    resumeAndroidCatalogRead(options?: { connectionSettled?: boolean }): Promise<unknown>;
    maybeStartAndroidProductBackup(): void;
    renderAndroidProductBackup(): void;
    /** Gives the database's cards their layout in the phone app with the whole catalogue; elsewhere they stay as they are. */
    prepareAndroidDatabaseCards(): void;
    /** The database that the phone's catalogue belongs to; empty without one. */
    androidCatalogIdentity(): string;
    /** Shows what the present search finds in the phone's catalogue. */
    applyAndroidCatalogQuery(): void;
    /**
     * Looks for the text of the search box in the phone's catalogue, and asks the database for what is newer. True when
     * everything that there is to find is listed.
     */
    searchAndroidCatalog(search: { id: number; isCurrent(): boolean }): Promise<boolean>;
    /** Answers a barcode or keyword search from the phone's product backup; false when it can't, which it says itself. */
    searchAndroidProductBackup(search: { mode: InquirySearchMode; query: string }): Promise<boolean>;
    /** Opens the phone's draft of the product, else shows its backup copy; false when there is neither. */
    openAndroidBackupProduct(barcode: string): Promise<boolean>;
    /** Offers the missing product again when the phone's list is drawn anew; an empty text forgets it. */
    rememberAndroidMissingProductPrompt(barcode: string): void;
    /** That offer stands in the inquiry's status line, which must be left alone. */
    hasActiveAndroidMissingProductPrompt(): boolean;
    /** Keeps a saved product in the phone's catalogue, and lets the next search ask the server anew. */
    rememberAndroidCatalogWrite(row: InquiryRow): void;
    /** Shows the message in place of the inquiry's rows. */
    showOfflineProductSearchMessage(message: string): void;
    /** The same where the phone's list couldn't be brought up to date: products that are on screen stay. */
    showCatalogueFailure(message: string): void;

    catalogFoundationResource(): { id: Id } | null;
    catalogBackupScopeKey(): string;
    /** Where the category list of a scope is kept on the device. */
    catalogCategoryKey(scope: string): string;
  }
}

declare module '../core/state' {
  interface AppState {
    /** The page's one chooser. */
    databaseBackupChoiceRuntime?: DatabaseBackupChoiceRuntime | null;
    /** What the page's data from a backup belong to. */
    databaseBackupScopeKey?: string;
    /** The backup whose products the desktop's list holds. */
    chosenWindowsBackup?: { scope: DatabaseBackupScope; backup: DatabaseBackupSnapshot } | null;
    androidBackupResourceInUse?: Id;
    /** Where a retry began; its backup stays read-only until the database has answered with a whole list. */
    databaseBackupReadOnlyMarker?: string | null;
    databaseBackupRetry?: { scopeKey: string } | null;
    databaseBackupRetryPromise?: Promise<boolean> | null;
    /** Why the phone's backup could not be taken into use. */
    databaseBackupMessage?: string;

    /** The product that a barcode search didn't find and offers to create. */
    androidMissingProductPrompt?: MissingProduct | null;
    androidCatalogRows?: InquiryRow[];
    /** Any read of the whole catalogue that is under way. */
    androidCatalogPromise?: Promise<boolean> | null;
    androidCatalogGeneration?: number;
    /** The catalogue in memory came from the phone's copy. */
    androidCatalogOffline?: boolean;
    androidCatalogLoaded?: boolean;
    /** Where the catalogue in memory came from. */
    androidCatalogLoadKey?: string;
    androidCatalogLoadedScope?: string;
    /** When the database's catalogue was last read. */
    androidCatalogReadAt?: number;
    /** The phone's copy is shown until the online catalogue has been read. */
    androidCatalogPreview?: boolean;
    androidCatalogBackupTime?: string;
    androidCatalogReadPromise?: (CatalogReading & { readonly scope: string }) | null;
    androidOfflineCatalogPromise?: (CatalogReading & { readonly preview: boolean }) | null;
    androidCatalogResumePromise?: { readonly scope: string; readonly promise: Promise<boolean> } | null;
    /** The present search is answered by all products of the database: it needs no newer ones. */
    androidCatalogFullRead?: boolean;
    /** The online read under way; the connection code ends it before a new check. */
    androidCatalogAbort?: AbortController | null;
    androidCatalogDeniedScope?: string;
  }
}
