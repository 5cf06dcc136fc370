/*
 * Starting values for the sales reports' share of the page state: nothing read yet, both lists on
 * page 1; `satisfies` checks them against AppState without widening their types.
 */
import type { AppState } from '../core/state';

export const salesState = {
  salesTarget: 'documents',
  salesPages: { documents: 1, details: 1 },
  salesDocumentsTablePreferences: null,
  salesDocumentsData: null,
  salesDetailsTablePreferences: null,
  salesDetailsData: null,
  selectedSalesDocument: null,
  salesCategoriesData: null,
  salesCategoryComparisonData: null,
  salesCategorySort: 'amount',
  taxInvoiceData: null,
  taxInvoiceMonth: '',
  taxInvoiceTrendData: null,
  taxInvoiceTrendLoading: false,
} satisfies Partial<AppState>;
