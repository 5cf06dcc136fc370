import { provide, services } from '../../core/services';
import { startCategoryControls } from './categories';
import { rememberSalesDetailsSearch, startDetailControls } from './details';
import { salesDetailsControl } from './details-control';
import { startDocumentControls } from './documents';
import { followChosenShop, provideSalesTargets } from './targets';

/** How the other areas and the reports' own modules reach the loaders; before any of them starts. */
export function publishSalesControls(): void {
  provideSalesTargets();
  provide({ rememberSalesDetailsSearch });
  window.VarnoSalesDocumentsQuery = {
    query: (page = 1, sortOnly = false) => services.loadSalesDocuments(page, sortOnly),
    invalidate: () => services.invalidateSalesDocuments(),
  };
  window.VarnoSalesDetailsControl = salesDetailsControl;
}

/** What pressing the reports' controls does, but for those that belong to one subject alone. */
export function startSalesControls(): void {
  startDocumentControls();
  startDetailControls();
  startCategoryControls();
  followChosenShop();
}
