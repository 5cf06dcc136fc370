/*
 * Publishes the table's functions on `window` under four names and then attaches the listeners for
 * visited links and product editing.
 */
import { purchaseColumns } from '../../../contract/purchase';
import { value } from '../results-offers/columns';
import { flatten, groups, offers } from '../results-offers/price-tiers';
import { sortRows } from '../results-offers/sorting';
import { bounds } from './bounds';
import { startProductEdit } from './opening';
import { editableBarcode } from './product-edit';
import { rowsHtml } from './rows';
import { createVisitStore, sourceVisitKey, startSourceVisits } from './visits';
import { show } from './window';

/** The analysis table: offers, their order, and the rows that are in view. */
export function startResultsWindow(): void {
  window.VarnoPurchaseResultsView = {
    keys: purchaseColumns,
    value,
    sortRows,
    rowsHtml,
    sourceVisitKey,
    createVisitStore,
  };
  window.VarnoPurchasePriceTiers = { offers, groups, flatten };
  window.VarnoPurchaseResultsWindow = { show, bounds };
  window.VarnoPurchaseProductEdit = { editableBarcode };
  startSourceVisits();
  // Runs in the same turn as the assignments above, so the edit hint is set before a later `show`
  // draws rows.
  startProductEdit();
}
