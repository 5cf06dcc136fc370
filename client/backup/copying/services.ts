import type { ProductFeedPage } from '../../../contract/backup';
import type { PosProductMetadata } from '../../../contract/editor';
import type { Id } from '../../../contract/values';
import type { AndroidBridge, ProductBackupStatus } from '../../core/host/bridges';
import type { ProductBackupDiagnostics, ProductBackupResult } from '../services';

/** How far a run that copies the products is. */
export interface ProductBackupReport extends Partial<ProductBackupStatus> {
  state: 'running' | 'complete' | 'failed';
  /** What keeps it from going on at once: a read that is tried again, or a new beginning. */
  phase?: 'metadata' | 'page' | 'rebuild';
  retry_attempt?: number;
  /** Changes since the run began. */
  processed_events?: number;
  total_events?: number;
  /** Changes on the last page. */
  changed?: number;
  /** Absent while nobody knows. */
  progress?: number;
  error?: string;
}

/** What copying needs of the page that it runs on. */
export interface ProductBackupRun {
  resourceId: Id;
  native: AndroidBridge;
  requestPage(cursor: number, isFirst: boolean): Promise<unknown>;
  onStatus(report: ProductBackupReport): void;
  /** Before the phone takes the page over. */
  onPage(page: ProductFeedPage): void;
  onRebuild(): void;
}

/** What a user who asked for a backup is told of it. */
export interface ManualBackupFeedback {
  readonly snapshot: { requested: boolean; active: boolean; progress: number; message: string };
  begin(): void;
  update(report: ProductBackupReport): void;
  succeed(status: Partial<ProductBackupStatus>): void;
  fail(message: string): void;
}

export interface RetryOptions {
  /** Told the number of the try to come, 1 or 2. */
  onRetry?(retry: number): void;
  wait?(milliseconds: number): Promise<unknown>;
}

export interface ProductBackupModule {
  /** Reads again after a failure of the network. */
  readBackupWithRetry<T>(read: () => Promise<T>, options?: RetryOptions): Promise<T>;
  runProductBackup(run: ProductBackupRun): Promise<Partial<ProductBackupStatus>>;
  createManualBackupFeedback(): ManualBackupFeedback;
}

/** One run as the phone remembers it. */
export interface BackupAttemptRecord {
  started_at: number;
  duration_ms: number;
  response_bytes: number;
  pages: number;
  upserts: number;
  deletes: number;
  /** Of both levels. */
  categories: number;
  units: number;
  mode: 'full' | 'incremental' | 'resume' | 'rebuild';
  trigger: 'manual' | 'automatic';
  status: 'running' | 'success' | 'failed';
  /** Products in the copy after a run that succeeded. */
  item_count: number | null;
  error: string;
}

export interface BackupAttempt {
  bytes(count: number): void;
  metadata(metadata: Partial<PosProductMetadata>): void;
  page(page: Pick<ProductFeedPage, 'events'>): void;
  rebuild(): void;
  /** The first call decides; from then on the record stays as it is. */
  finish(status: Partial<ProductBackupStatus>, failure?: unknown): BackupAttemptRecord;
}

export interface BackupAttemptOptions {
  trigger?: BackupAttemptRecord['trigger'];
  /** The phone's copy as the run finds it. */
  initial?: Partial<ProductBackupStatus>;
  now?: () => number;
  startedAt?: number;
}

export interface BackupHistoryStore {
  /** Newest first. */
  list(scope: string): BackupAttemptRecord[];
  /** False when it could not be kept. */
  append(scope: string, record: BackupAttemptRecord): boolean;
}

export interface BackupHistoryModule {
  createAttempt(options?: BackupAttemptOptions): BackupAttempt;
  createStore(storage: Pick<Storage, 'getItem' | 'setItem'>): BackupHistoryStore;
  /** Calls back at the third of three quick taps; told the time of each. */
  createTripleTap(run: () => void): (time: number) => void;
  formatBytes(count: unknown): string;
  formatDuration(milliseconds: unknown): string;
  render(
    container: HTMLElement | null,
    records: readonly BackupAttemptRecord[],
    options?: { visible?: boolean; storageFailed?: boolean },
  ): void;
}

declare global {
  interface Window {
    VarnoBackupHistory?: BackupHistoryModule;
    VarnoProductBackup?: ProductBackupModule;
  }
}

declare module '../../core/services' {
  interface Services {
    /** Draws the earlier runs below the card of the phone's copy, while they are wanted. */
    renderAndroidBackupHistory(): void;
  }
}

declare module '../../core/state' {
  interface AppState {
    /** Whose history is shown. */
    androidBackupHistoryExpandedScope?: string;
    /** Where the last run could not be kept on the phone. */
    androidBackupHistoryFailedScope?: string;
    /** The outcome of a manual run, shown for a moment; until then its key can't be pressed again. */
    androidProductBackupButtonResult?: 'success' | 'failed' | '';
    /** What the settings show of the phone's words on its copy, for one state of the copy. */
    shownProductBackupDiagnostics?: ProductBackupDiagnostics;
    productBackupPromise?: Promise<ProductBackupResult> | null;
    /** Ends the run under way: the phone goes on where it stopped. */
    productBackupAbort?: AbortController | null;
    /** What the settings show of the last run. */
    productBackupRun?: (ProductBackupReport & { resourceId: Id; scope: string }) | null;
    productBackupAutomaticStarted?: boolean;
    /** Whose copies are known to be behind. */
    productBackupAutoPending?: Set<string>;
    /** When the server was last asked whether a copy is behind, and when one was last found to be up to date. */
    productBackupProbeTimes?: Map<string, number>;
    productBackupCheckTimes?: Map<string, number>;
  }
}
