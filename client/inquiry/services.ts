import type { PosProduct } from '../../contract/editor';
import type { CatalogOrder, InquiryRow } from '../../contract/inquiry';
import type { PurchaseResultRow } from '../../contract/purchase';
import type { Id } from '../../contract/values';
import type { Markup } from '../core/dom';

/** The camera's scanner has a file of its own, and so has the terminal's. */
export type { ScanOptions, ScanTarget } from './camera/services';
export type { HardwareScan } from './handheld/services';

/** How the text in the search box is meant. */
export type InquirySearchMode = 'barcode' | 'keyword' | 'internal' | 'similar' | 'supplier-item' | 'sales';

/** Fields of a product that the table has a column for. */
export type InquiryColumnKey = keyof Pick<
  InquiryRow,
  | 'name'
  | 'specification'
  | 'unit'
  | 'retail_price'
  | 'cost_price'
  | 'original_price'
  | 'barcode'
  | 'additional_info'
  | 'supplier_name'
  | 'supplier_item_code'
  | 'category'
  | 'subcategory'
  | 'source_updated_at'
  | 'stock'
  | 'promotion_start_quantity'
  | 'promotion_price'
  | 'promotion_info'
  | 'short_name'
  | 'tax_rate'
  | 'model'
  | 'origin'
  | 'expiration_date'
  | 'total_fee_percent'
  | 'after_tax_price'
  | 'profit_percent'
  | 'similar_code'
>;

/** A category that narrows the inquiry's lists. */
export interface ChosenCategory {
  code: string;
  name: string;
}

export interface InquirySort {
  key: string;
  type: string;
  direction: 'asc' | 'desc';
}

/** Where the cards of the phone's list lie: estimated at first, then measured as they come into view. */
export interface AndroidMarketViewport {
  /** The list that the heights belong to, and what else decides about them. */
  readonly rows: readonly InquiryRow[];
  readonly signature: string;
  /** What the list answers. */
  readonly question: string;
  /** Each card with the gap below it. */
  readonly heights: Float64Array;
  /** Where each card begins, and at the end the height of the whole list. */
  readonly offsets: Float64Array;
}

/** What the phone has read of single products because its lists lack it. */
export interface AndroidInquiryFieldCache {
  /** What the values belong to. */
  readonly scope: string;
  /** By barcode and time of the last change. */
  readonly rows: Map<string, Partial<InquiryRow>>;
  /** What is being read. */
  readonly pending: Set<string>;
}

export type ColumnSortType = 'text' | 'spec' | 'number' | 'barcode' | 'date';

/** One column of the product table. */
export interface InquiryColumn {
  /** The field of the products that it shows. */
  readonly key: InquiryColumnKey;
  /** Its full name. */
  readonly original: string;
  /** What its head says, as the user has worded it. */
  label: string;
  /** What its head says on a narrow screen while the user hasn't worded it. */
  readonly mobile: string;
  /** 45 to 800 pixels */
  width: number;
  visible: boolean;
  readonly type: ColumnSortType;
  /** 9 to 28 pixels; null for the style sheet's size. */
  fontSize: number | null;
  /** "#" and six hexadecimal digits */
  color: string;
  bold: boolean;
}

/** How an account wants to see the product table. */
export interface InquiryTablePreferences {
  orderVersion: number;
  /** 9 to 24 pixels */
  headerFontSize: number;
  /** Always 15: columns have sizes of their own. */
  bodyFontSize: number;
  /** Whether the phone shows cents. */
  showPreviewDecimals: boolean;
  /** Every column once, in the order in which they are shown. */
  columns: InquiryColumn[];
}

/** What the product table says where it has no products to show. */
export interface InquiryMessage {
  /** Products are on their way; there is nothing to show; there was no answer; no database is open to the account. */
  readonly kind: 'reading' | 'blank' | 'failed' | 'closed';
  readonly title: string;
  readonly explanation?: string;
  /** Leads on. */
  readonly key?: Markup;
}

/** A product of the sales inquiry. */
export interface SoldRow extends InquiryRow {
  /** Null until it is read. */
  sales_30_days: number | null;
  /** "skipped": the user didn't want it, or the inquiry ended first. */
  sales_30_days_state: 'pending' | 'complete' | 'failed' | 'skipped';
}

/** How far the reading of a list's sales has come. */
export interface SalesInquiryProgress {
  requestId: number;
  message: string;
  /** 0 while the list itself is still being read. */
  total: number;
  completed: number;
  /** Where in the list the figures are being read, counted from 1. */
  current: number;
  onCancel(): void;
}

/** Where the inquiry stood when the product editor opened. */
export interface InquiryEditorReturn {
  storeId: string;
  /** The product scope at that time. */
  resource: string;
  mode: InquirySearchMode;
  query: string;
  primary: ChosenCategory | null;
  secondary: ChosenCategory | null;
  /** A scanned or typed barcode led to the product. */
  barcodeLookup: boolean;
  saved: boolean;
}

/** What one product of a common price change costs before and after. */
export interface BatchRetailChange {
  barcode: string;
  name: string;
  currentPrice: number;
  newPrice: number;
  currentCost: number;
  costPrice: number;
  currentFee: number;
  totalFeePercent: number;
  currentProfit: number;
  profitPercent: number;
  afterTaxPrice: number;
  suggestedPrice: number;
  /** The version that the user saw; empty when unknown. */
  expectedUpdatedAt: string;
}

declare global {
  interface Window {
    /** How many products were found, beside the search box. */
    VarnoInquiryMatchCount?: {
      update(found: { count: number; query: string; partial: boolean }): void;
      hide(): void;
    };
    VarnoSalesInquiryProgress?: {
      show(progress: SalesInquiryProgress): void;
      finish(requestId: number): void;
    };
    VarnoAndroidInquiryFocus?: {
      /** Focuses the search box the first time, or whenever the user came from another tab. */
      enter(force?: boolean): void;
      returned(): void;
    };
  }
}

declare module '../core/services' {
  interface Services {
    /** Searches for what stands in the search box, in the present mode. */
    runInquirySearch(options?: { userInitiated?: boolean }): Promise<unknown>;
    /** Lists the newest changes once the page is connected, unless the user has already asked for something. */
    showProductsAtStart(): Promise<unknown>;
    inquirySearchMode(): InquirySearchMode;
    /** Answers the search box in use. */
    setInquirySearchMode(
      mode: InquirySearchMode,
      options?: { focus?: boolean; persist?: boolean; resetCategory?: boolean },
    ): HTMLElement | null;
    restoreInquirySearchMode(): HTMLElement | null;
    /** On the desktop false for an empty box. */
    searchInquiryByMode(mode: InquirySearchMode): Promise<unknown> | boolean | undefined;
    /** The search proper: without the checks before it, for what already stands in the box. */
    globalSearch(): Promise<void>;
    /** Ends the ring over the search box, unless a newer search owns it. */
    finishInquirySearchProgress(requestId: number): void;
    /** The account's last keyword searches, newest first. */
    readSearchHistory(): string[];
    rememberSearch(query: string): void;
    categoryKeywordSearchContext(): { active: boolean; key: string };
    setSearchHistoryOpen(open: boolean): void;
    dismissInquirySearchKeyboard(): void;
    /** Puts the cursor into the search box when that is in view and a keyboard is most likely at hand. */
    returnCursorToSearch(): void;
    /** Names the full list of the chosen store and categories on the desktop. */
    currentWindowsMarketLoadKey(): string;
    /** Reads the desktop's full list; true when products are on hand, from the database or from a chosen backup. */
    loadWindowsFullMarketProducts(options?: { force?: boolean }): Promise<boolean>;
    /** Shows what the present search finds in the desktop's full list. */
    applyWindowsFullMarketQuery(): void;
    /** In the similar-products view draws that view and answers true. */
    applyInquirySimilarQuery(): boolean;
    /** The rows that a search finds; by keywords when no mode is given. */
    filterWindowsMarketRows(rows: readonly InquiryRow[], query: string, mode?: InquirySearchMode): InquiryRow[];

    readInquiryTablePreferences(): InquiryTablePreferences;
    applyInquiryTablePreferences(): void;
    /** The markup of one row of the product table. */
    marketRowHtml(row: InquiryRow, preferences: InquiryTablePreferences, canOpen: boolean, batch: boolean): string;
    sortedInquiryRows(rows: InquiryRow[], sort: InquirySort): InquiryRow[];
    /** Draws the results anew; called after every change of them. */
    renderMarketSearchRows(): void;
    /**
     * Puts a message in place of the products, for as long as `marketSearchRows` is the same list: the next answer takes
     * its place.
     */
    showInquiryMessage(kind: InquiryMessage['kind'], title: string, explanation?: string, key?: Markup): void;
    /** Says in place of the products that the account has no database, or why it may not use one, and leads on. */
    showUnpairedOwnStorePrompt(): void;
    applyProductCategoryParams(query: URLSearchParams): URLSearchParams;
    /** Remembers the chosen category for the store and names it beside the search box. */
    saveProductCategorySelection(): void;
    /** For lists that are held in memory: the server narrows the others. */
    isInChosenCategories(row: InquiryRow): boolean;
    clearProductCategorySelectionForInquirySearch(): void;
    /** One step out of the open category list or search history; false when neither is open. */
    closeInquiryList(): boolean;
    /** Remembers where the inquiry stands; called before the product editor shows. */
    captureInquiryEditorReturn(): void;
    /** Brings the inquiry back to where it stood; called when the product editor has closed. */
    restoreInquiryAfterProductEditor(): Promise<void>;
    /** Shows the inquiry's own products once another screen has given back its table. */
    takeInquiryListBack(): void;
    /**
     * Puts a saved product into every list that the inquiry holds, and with a store's id into the list of that store
     * that is being read.
     */
    clearInquiryAfterProductSave(barcode: string, product: Partial<PosProduct> | null | undefined, storeId?: Id): void;
    /** Ends a creation that a search for an unknown barcode began. */
    finishAutoBarcodeCreation(): void;
    /** Opens the product of a row that a finger has tapped; false when the tap is for choosing it. */
    tryOpenMarketProductFromTouch(row: HTMLElement, event: MouseEvent): Promise<boolean>;
    /** Puts the product into the choice of those whose prices are to be changed together, or takes it out. */
    toggleBatchRetailProduct(barcode: string): void;
    renderBatchRetailControls(): void;
    /** Reads what the phone's cards show but its lists lack. */
    enrichAndroidInquiryFields(): Promise<void>;
    /**
     * Makes a catalogue ready to be searched and put in order, step by step, so that the page stays awake. Whoever then
     * shows it takes no longer than a frame.
     */
    prepareInquiryCatalogue(rows: readonly InquiryRow[]): Promise<void>;
    /** Empties the choice of products whose prices are to be changed together. */
    resetBatchRetailSelection(options?: { exitMode?: boolean }): void;
    /** Before every change of a price: false, with a message of its own, while prices can't be changed. */
    requireOnlinePriceChange(): boolean;
    /** Puts saved products into the rows on screen. */
    applyProductsToInquiry(products: PosProduct[]): void;

    /** On the phone with the whole catalogue: true when a chosen category was dropped. */
    resetAndroidInquirySearchCategory(): boolean;
  }
}

declare module '../core/state' {
  interface AppState {
    marketSearchRows: InquiryRow[];
    /** The whole list, where the desktop holds it in memory. */
    marketAllRows: InquiryRow[];
    marketDisplayRows: InquiryRow[];
    marketFullReady: boolean;
    marketFullLoadGeneration: number;
    marketFullLoadKey: string;
    marketFullLoadPromise: Promise<boolean> | null;
    /** Ends the read of the full list that is under way. */
    marketFullLoadRead?: AbortController | null;
    /** In which order the pages of any other list are read; without one the newest change comes first. */
    marketPageOrder?: Readonly<Record<keyof CatalogOrder, string>> | null;
    /** Ends the read of a page of any other list. */
    marketPageRead?: AbortController | null;
    /** A product saved while a list of the store is being read, which goes into that list. */
    marketSavedRow?: { storeId: Id; row: InquiryRow } | null;
    marketVirtualRowHeight: number;
    marketVirtualOverscan: number;
    marketVirtualFrame: number;
    marketSearchQuery: string;
    marketSearchStoreId: Id;
    marketSearchOffset: number;
    marketSearchPageSize: number;
    marketSearchHasMore: boolean;
    marketCategoryStoreId: Id;
    marketPrimaryCategory: ChosenCategory | null;
    marketSecondaryCategory: ChosenCategory | null;
    marketSearchLoading: boolean;
    marketTextSearchMode: boolean;
    marketRecentOffset: number;
    marketRecentPageSize: number;
    marketRecentHasMore: boolean;
    marketRecentLoading: boolean;
    marketRecentMode: boolean;
    marketSelectedBarcode: string | null;
    batchRetailEditMode: boolean;
    batchSelectedBarcodes: Set<string>;
    batchRetailProducts: PosProduct[];
    batchPendingPriceChanges: BatchRetailChange[];
    batchRetailSaving: boolean;
    /** Raised whenever choosing products begins or ends. */
    batchRetailModeGeneration: number;
    /** Raised whenever the dialog for their prices opens or closes. */
    batchRetailEditorGeneration: number;
    /** Where the phone's cards lie. */
    androidMarketViewport?: AndroidMarketViewport | null;
    androidMarketViewportFrame?: number;
    androidInquiryFieldCache?: AndroidInquiryFieldCache;
    /** Null until they are first read. */
    inquiryTablePreferences: InquiryTablePreferences | null;

    inquirySearchMode?: InquirySearchMode;
    /** A search whose number is no longer this one drops its result. */
    globalSearchRequestId?: number;
    marketSearchMode?: InquirySearchMode;
    marketSort?: InquirySort;
    barcodeLookupPendingRequestId?: number | null;
    /** Store and code of the barcode that is being looked up. */
    barcodeLookupPendingKey?: string | null;
    /** A scanner put the code into the search box. */
    scanSearchPending?: boolean;
    /** The search whose only product has been opened. */
    uniqueResultOpenedRequestId?: number;
    /** The unknown barcode for which a search opened a new product. */
    autoCreationBarcode?: string;
    /** The category whose second level is open in the category list. */
    openedProductCategory?: ChosenCategory | null;
    /** All products that share a similar code, as far as they belong to the present database. */
    inquirySimilarProducts?: { scope: string; query: string; rows: InquiryRow[] } | null;
    /** Holds as long as `marketSearchRows` are the rows that it stands for. */
    inquiryMessage?: (InquiryMessage & { readonly insteadOf: readonly InquiryRow[] }) | null;
    /** The last request of any sales inquiry: the next one waits for it. */
    salesInquiryRequestChain?: Promise<unknown>;
    inquiryEditorReturn?: InquiryEditorReturn | null;
    supplierSearchRows?: PurchaseResultRow[];
    supplierSort?: InquirySort;
  }
}
