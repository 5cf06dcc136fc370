import type { CompatibleBackupStatus } from '../../../contract/backup';
import type { InquiryRow, ProductMatches } from '../../../contract/inquiry';
import type { Id, Instant } from '../../../contract/values';
import type { CurrencyTest } from '../../core/current';

/** How all pages of one question to the database are read. */
export interface FreshMatches {
  /** The first page has neither an offset nor a snapshot; the others name those that came with it. */
  request(offset: number, snapshotId: Id): Promise<InquiryRow[] | Partial<ProductMatches> | null>;
  /** Whether anybody still waits for the answer. */
  current: CurrencyTest;
  /** Called once, with everything that was found. */
  onResult(rows: InquiryRow[]): void;
}

/** What the card of the compatible copy says. */
export interface CompatibleCopyView {
  title: string;
  detail: string;
  /** From 0 to 100. */
  progress: number;
  busy: boolean;
  retry: boolean;
  /** Nobody knows how much there is to do. */
  indeterminate: boolean;
}

export interface CompatibleBackupModule {
  presentation(status: Partial<CompatibleBackupStatus>): CompatibleCopyView;
  /** False when nobody waited for the answer any more; fails on one that isn't whole. */
  freshMatches(matches: FreshMatches): Promise<boolean>;
  boot(): void;
}

declare global {
  interface Window {
    VarnoCompatibleBackup?: CompatibleBackupModule;
  }
}

declare module '../../core/services' {
  interface Services {
    /**
     * Asks the database for the newest products that the present search finds, and puts them into the phone's list. True
     * when all have come; undefined where there is nothing to ask.
     */
    startAndroidFreshQuery(): Promise<boolean> | undefined;
    /** Asks again what could not be answered while the page was hidden or offline. */
    resumeAndroidFreshQuery(): void;
  }
}

declare module '../../core/state' {
  interface AppState {
    /** What the database answered last, and to which question. */
    androidFreshResult?: { key: string; rows: InquiryRow[]; at: number } | null;
    /** The question that the database has not answered yet. */
    androidFreshPendingKey?: string | null;
    androidFreshAbort?: AbortController | null;
    /** The last finished copy that the server made of the products alone. */
    compatibleProductsOnlyBackup?: { resourceId: Id; completedAt: Instant };
    /** The product that a supplier sells under the code that was looked up last. */
    androidSupplierCodeMatch?: { resourceId: Id; query: string; item: InquiryRow | null } | null;
  }
}
