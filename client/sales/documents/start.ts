import { provide } from '../../core/services';
import { readSalesDocumentsTablePreferences } from './preferences';
import { openSalesDocumentDetails, renderSelectedSalesDocument } from './selected-receipt';
import { renderSalesDocumentsTable } from './table';

/** The list of receipts and the way into one of them. */
export function startDocuments(): void {
  provide({
    readSalesDocumentsTablePreferences,
    renderSalesDocumentsTable: () => renderSalesDocumentsTable(),
    openSalesDocumentDetails,
    renderSelectedSalesDocument,
  });
}
