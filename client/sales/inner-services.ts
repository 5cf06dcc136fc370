import type { SalesDetailLine } from '../../contract/sales';

/**
 * What the rooms of the sales reports call of those that stand above them. Once somebody outside needs a member, it moves
 * to `services.ts`.
 */

declare module '../core/services' {
  interface Services {
    /**
     * Loads the receipts. `sortOnly` puts those that are known in another order; `pageTurn` goes back to the list's
     * beginning. Its failures are shown, not thrown; so are those of the loaders below.
     */
    loadSalesDocuments(page?: number, sortOnly?: boolean, pageTurn?: boolean): Promise<void>;
    loadSalesPeriodComparison(options?: { skipUnchanged?: boolean }): Promise<void>;
    /** Ends the reads that run for the receipts, before others begin. */
    invalidateSalesDocuments(): void;
    loadSalesCategories(): Promise<void>;
    loadSalesCategoryComparison(): Promise<void>;
    loadTaxInvoices(): Promise<void>;
    /** Reads the year's taxes of the present shop, unless they are known. */
    loadTaxInvoiceTrend(): Promise<void>;
    /** The details without lines, and why. */
    resetSalesDetailsIdleState(message?: string): void;
    /** The product of a line as the phone's own copy has it. */
    salesDetailsCatalogProduct(line: SalesDetailLine): { name?: string } | null;
  }
}

declare module '../core/state' {
  interface AppState {
    /** Which preset was last in force for each list. */
    salesRangePresets?: Record<string, string>;
    /** The details' days were changed, and nothing was read since. */
    salesDetailsDatesChanged?: boolean;
    salesDocumentsController?: AbortController | null;
    salesDetailsController?: AbortController | null;
    /** Raised by whatever makes the details on their way out of date. */
    salesDetailsGeneration?: number;
  }
}
