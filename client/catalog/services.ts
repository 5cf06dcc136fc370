/** The screen for changing many prices at once. While it is active, the inquiry's table belongs to it. */
export interface BatchPriceWorkspace {
  isActive(): boolean;
  /** Its own search, in the inquiry's present mode. */
  search(): Promise<unknown>;
  refresh(): void;
}

declare global {
  interface Window {
    VarnoBatchPriceWorkspace?: BatchPriceWorkspace;
    LumatraPriceTableImport?: { activate(): Promise<void> | void };
  }
}

declare module '../core/services' {
  interface Services {
    /** Reads the category list of the catalogue anew. */
    loadCatalogFoundation(): Promise<void>;
  }
}
