import type { InventoryChange } from '../../contract/editor';
import type {
  CategorySales,
  SalesDetailLine,
  SalesDetails,
  SalesDocuments,
  TaxInvoiceMonth,
  TaxTrend,
} from '../../contract/sales';
import type { Day, Month } from '../../contract/values';
import type { SalesTarget } from '../core/navigation/sub-targets';
import type { SalesDetailsTablePreferences } from './details/preferences';
import type { SalesDocumentsTablePreferences } from './documents/preferences';

/** The receipt whose lines the details show. */
export interface SelectedSalesDocument {
  receiptNo: string;
  register: string;
  /** The cashier's name. */
  operator: string;
  soldAt: string;
}

/** A list's row or its button: its data name a sales document. */
export interface SalesDocumentSource {
  dataset: {
    receiptNo?: string;
    register?: string;
    /** The cashier's name. */
    operator?: string;
    /** Begins with the day, "YYYY-MM-DD". */
    soldAt?: string;
  };
}

/** What the categories sold in one of the periods that are compared. */
export interface CategoryPeriod {
  /** How many periods before the present one. */
  readonly offset: number;
  readonly label: string;
  readonly start_date: Day;
  readonly end_date: Day;
  readonly range_text: string;
  readonly data: CategorySales;
}

/** Marks a list as busy while its next page comes. */
export interface PageFeedback {
  /** Runs the task, unless one runs for this element already. */
  run<Result>(element: Element | null, task: () => Promise<Result>): Promise<Result | undefined>;
}

/** One way to search the details, with a key of its own below their search field. */
export interface DetailSearchMethod {
  readonly key: string;
  readonly label: string;
  readonly visible: boolean;
}

/** What the search of the details looks for. */
export interface DetailSearch {
  /** All ways to search, in the order and with the choice that were kept. */
  normalize(stored?: unknown): DetailSearchMethod[];
  renderSettings(methods: readonly DetailSearchMethod[]): void;
  readSettings(): DetailSearchMethod[];
  render(methods: readonly DetailSearchMethod[]): void;
  choose(mode: string): void;
  /** Adds the search; false when none of the ways to search is chosen. */
  query(query: URLSearchParams, text: string): boolean;
}

/** What a card shows below its fixed part, if the user has ticked it. */
export interface SalesDetailExtraField {
  readonly key: string;
  readonly label: string;
  /** Of today's product, of the sale, or of the batch that was sold. */
  readonly source: 'current' | 'current-money' | 'current-percent' | 'sale' | 'sale-money' | 'batch';
}

/** How an account has arranged the cards and the search of a shop's sold lines. */
export interface SalesDetailExtras {
  readonly version: 1;
  readonly fontSize: number;
  readonly searchMethods: readonly DetailSearchMethod[];
  readonly fields: readonly (SalesDetailExtraField & { readonly visible: boolean })[];
}

/** The sold lines as cards, and the changes of stock that were made by hand. `card` and `inventoryCard` answer markup. */
export interface SalesDetailCards {
  readonly fields: readonly SalesDetailExtraField[];
  normalize(stored?: unknown): SalesDetailExtras;
  /** What is kept for the account and shop in use. */
  prefs(): SalesDetailExtras;
  value(line: SalesDetailLine, key: string): { label: string; text: string; source: string };
  card(line: SalesDetailLine, extras?: SalesDetailExtras, isReceipt?: boolean, index?: number): string;
  inventoryCard(change: Partial<InventoryChange>): string;
  /** The details are shown after another page. */
  enter(): void;
  /** Answers whether there was a place for them. */
  render(details?: SalesDetails | null, isReceipt?: boolean): boolean;
  message(text: string, look?: string): void;
  settings(): boolean;
  save(): boolean;
  setPeople(people: SalesDocuments): void;
  inventoryMode(): boolean;
  selectDetailKind(kind: 'sales' | 'inventory'): void;
  loadInventory(text: string, query: URLSearchParams | null): Promise<void>;
  clearInventory(message: string): void;
}

declare global {
  interface Window {
    VarnoPageFeedback?: PageFeedback;
    VarnoDetailSearch?: DetailSearch;
    VarnoSalesDetailCards?: SalesDetailCards;
  }
}

declare module '../core/services' {
  interface Services {
    loadSalesTarget(target: SalesTarget): Promise<void>;
    /** Loads the lines of the chosen document, or those that the search finds. */
    loadSalesDetails(page?: number, sortOnly?: boolean, pageTurn?: boolean): Promise<void>;
    /** Puts what was looked for into the account's search history. */
    rememberSalesDetailsSearch(query: string): void;
    /** Shows the lines of one document; fails when their page can't be opened. */
    openSalesDocumentDetails(source: SalesDocumentSource): Promise<void>;
    resetAndroidSalesDocuments(): void;
    clearSelectedSalesDocument(): void;
    readSalesDocumentsTablePreferences(): SalesDocumentsTablePreferences | null;
    readSalesDetailsTablePreferences(): SalesDetailsTablePreferences | null;
    renderSalesDocumentsTable(): void;
    renderSalesDetailsTable(): void;
    renderSelectedSalesDocument(): void;
  }
}

declare module '../core/state' {
  interface AppState {
    salesTarget: SalesTarget | null;
    salesPages: { documents: number; details: number };
    salesDocumentsTablePreferences: SalesDocumentsTablePreferences | null;
    salesDocumentsData: SalesDocuments | null;
    salesDetailsTablePreferences: SalesDetailsTablePreferences | null;
    salesDetailsData: SalesDetails | null;
    selectedSalesDocument: SelectedSalesDocument | null;
    salesCategoriesData: CategorySales | null;
    salesCategoryComparisonData: { periods: readonly CategoryPeriod[] } | null;
    salesCategorySort: 'amount' | 'quantity';
    taxInvoiceData: TaxInvoiceMonth | null;
    taxInvoiceMonth: Month | '';
    taxInvoiceTrendData: TaxTrend | null;
    taxInvoiceTrendLoading: boolean;
  }
}
