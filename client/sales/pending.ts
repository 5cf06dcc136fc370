import { provideLater } from '../core/later-areas';
import { provide } from '../core/services';

/** The reports load once the page stands, or when somebody opens them. Until then nothing is chosen or drawn. */
export function provideSalesPending(): void {
  provideLater('sales', 'loadSalesTarget', 'loadSalesDetails', 'openSalesDocumentDetails');
  provide({
    rememberSalesDetailsSearch: () => {},
    resetAndroidSalesDocuments: () => {},
    clearSelectedSalesDocument: () => {},
    readSalesDocumentsTablePreferences: () => null,
    readSalesDetailsTablePreferences: () => null,
    renderSalesDocumentsTable: () => {},
    renderSalesDetailsTable: () => {},
    renderSelectedSalesDocument: () => {},
  });
}
