import { provide } from '../core/services';

/** There are no sales reports yet. */
export function provideSalesPending(): void {
  provide({
    loadSalesTarget: async () => {},
    loadSalesDetails: async () => {},
    rememberSalesDetailsSearch: () => {},
    openSalesDocumentDetails: async () => {},
    resetAndroidSalesDocuments: () => {},
    clearSelectedSalesDocument: () => {},
    readSalesDocumentsTablePreferences: () => null,
    readSalesDetailsTablePreferences: () => null,
    renderSalesDocumentsTable: () => {},
    renderSalesDetailsTable: () => {},
    renderSelectedSalesDocument: () => {},
  });
}
