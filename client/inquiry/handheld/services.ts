import type { InquiryRow } from '../../../contract/inquiry';

/** One code as the terminal's scanner hands it over. */
export interface HardwareScan {
  readonly value: string;
  /** What the scanner calls the kind of code, such as "EAN-13". */
  readonly type: string;
}

/** A terminal with a scanner of its own, as its user has set it. */
export interface SunmiHandheld {
  /** The terminal answers single questions and lists nothing by itself. */
  enabled(): boolean;
  /** False when the terminal didn't keep it. */
  setEnabled(on: unknown): boolean;
  /** Without the camera, which the terminal doesn't need. */
  methods(methods: readonly string[]): string[];
  /** The scanner opens products wherever the user is. */
  globalEnabled(): boolean;
  /** Called by the app; true when the page took the code. */
  receiveHardwareScan(scan: HardwareScan): Promise<boolean>;
  /** The product editor reads what was sold without being asked. */
  querySales(): boolean;
  setQuerySales(on: unknown): boolean;
}

/** What the terminal last listed: a category, or what words find in it. */
export interface HandheldCategoryQuery {
  /** Names the chosen categories. */
  readonly key: string;
  /** The words; empty for the whole category. */
  readonly query: string;
}

declare global {
  interface Window {
    VarnoSunmiHandheld?: SunmiHandheld;
  }
}

declare module '../../core/services' {
  interface Services {
    receiveHardwareScan(scan: HardwareScan): Promise<boolean>;
    /** Opens the product of a code, whatever the user is doing; fails and says why when he can't be taken away from it. */
    openSunmiHardwareBarcode(code: string): Promise<boolean>;

    /** Whether the products on screen answer what the terminal was last asked, for the present account and store. */
    sunmiHandheldQueryIsCurrent(): boolean;
    renderSunmiHandheldIdle(): void;
    /** Ends and forgets everything that was asked. */
    clearSunmiHandheldInquiry(): void;
    /** Ends the category query; what is listed from now on belongs to the present account and store. */
    cancelSunmiHandheldQuery(): void;
    /** Lists the chosen category, or what the words find in it; true once its first page is shown. */
    runSunmiHandheldCategoryQuery(options?: { query?: string }): Promise<boolean>;
    /** More of what is listed; null where the server looks for words, as it does for everybody. */
    readSunmiHandheldPage(offset: number, limit: number): Promise<InquiryRow[]> | null;
    /** The database answers again: what came from the phone's copy is read anew. */
    leaveSunmiHandheldCopy(): void;
    /** Lists the first products of the phone's copy that the words find; true when there are no more. */
    loadSunmiHandheldOfflineMatches(words: string): boolean;
  }
}

declare module '../../core/state' {
  interface AppState {
    sunmiHandheldCategoryQuery?: HandheldCategoryQuery | null;
    /** Whose products the terminal shows; empty for none. */
    sunmiHandheldScope?: string;
    /** Ends the read of a category. */
    sunmiHandheldAbort?: AbortController | null;
    /** On the page's monotonic clock: until then the keys come from the terminal's own scanner. */
    sunmiHardwareInputUntil?: number;
  }
}
