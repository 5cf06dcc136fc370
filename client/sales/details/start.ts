import { provide } from '../../core/services';
import { salesDetailsCatalogProduct } from './catalog-product';
import { resetSalesDetailsIdleState } from './idle';
import { readSalesDetailsTablePreferences } from './preferences';
import { renderSalesDetailsTable } from './table';
import { startTableSettings } from './table-settings';

/** What was sold, line by line. Binds what the page shows of it; runs once, when the markup is there. */
export function startDetails(): void {
  provide({
    readSalesDetailsTablePreferences,
    renderSalesDetailsTable: () => renderSalesDetailsTable(),
    resetSalesDetailsIdleState,
    salesDetailsCatalogProduct,
  });
  startTableSettings();
}
