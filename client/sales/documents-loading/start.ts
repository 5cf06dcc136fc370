import { provide } from '../../core/services';
import { loadSalesPeriodComparison } from './comparison';
import { invalidateSalesDocuments, loadSalesDocuments } from './loading';

/** How the receipts, their figures and their curves come to the page. */
export function startDocumentsLoading(): void {
  provide({ loadSalesDocuments, loadSalesPeriodComparison, invalidateSalesDocuments });
}
