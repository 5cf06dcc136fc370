import type {
  CategorySales,
  SalesDetails,
  SalesDocument,
  SalesDocuments,
  TaxInvoiceMonth,
  TaxTrend,
} from '../../contract/sales';
import type { Month } from '../../contract/values';

export type SalesTarget = 'documents' | 'details' | 'categories' | 'tax-invoices';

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

/** Marks a list as busy while its next page comes. */
export interface PageFeedback {
  /** Runs the task, unless one runs for this element already. */
  run<Result>(element: Element | null, task: () => Promise<Result>): Promise<Result | undefined>;
}

declare global {
  interface Window {
    VarnoPageFeedback?: PageFeedback;
    VarnoDetailSearch?: {
      /** What the search of the details is meant for. */
      choose(mode: string): void;
    };
    VarnoSalesDetailCards?: {
      /** The details are shown after another page. */
      enter(): void;
    };
  }
}

declare module '../core/services' {
  interface Services {
    loadSalesTarget(target: SalesTarget): Promise<void>;
    /** Loads the lines of the chosen document, or those that the search finds. */
    loadSalesDetails(page?: number): Promise<void>;
    /** Puts what was looked for into the account's search history. */
    rememberSalesDetailsSearch(query: string): void;
    /** Shows the lines of one document; fails when their page can't be opened. */
    openSalesDocumentDetails(source: SalesDocumentSource): Promise<void>;
    resetAndroidSalesDocuments(): void;
    clearSelectedSalesDocument(): void;
    readSalesDocumentsTablePreferences(): unknown;
    readSalesDetailsTablePreferences(): unknown;
    renderSalesDocumentsTable(): void;
    renderSalesDetailsTable(): void;
    renderSelectedSalesDocument(): void;
  }
}

declare module '../core/state' {
  interface AppState {
    salesTarget: SalesTarget | null;
    salesPages: { documents: number; details: number };
    salesDocumentsTablePreferences: unknown;
    salesDocumentsData: SalesDocuments | null;
    salesDocumentsDraggedColumnKey: string | null;
    salesDetailsTablePreferences: unknown;
    salesDetailsData: SalesDetails | null;
    selectedSalesDocument: SalesDocument | null;
    salesDetailsDraggedColumnKey: string | null;
    salesCategoriesData: CategorySales | null;
    salesCategoryComparisonData: unknown;
    salesCategorySort: 'amount' | 'quantity';
    taxInvoiceData: TaxInvoiceMonth | null;
    taxInvoiceMonth: Month | '';
    taxInvoiceTrendData: TaxTrend | null;
    taxInvoiceTrendLoading: boolean;
  }
}
