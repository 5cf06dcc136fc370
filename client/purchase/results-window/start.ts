import { keys, value } from './columns';
import { startProductEdit } from './opening';
import { flatten, groups, offers } from './price-tiers';
import { editableBarcode } from './product-edit';
import { rowsHtml } from './rows';
import { sortRows } from './sorting';
import { createVisitStore, sourceVisitKey, startSourceVisits } from './visits';
import { bounds, show } from './window';

/** The analysis table: offers, their order, and the rows that are in view. */
export function startResultsWindow(): void {
  window.VarnoPurchaseResultsView = { keys, value, sortRows, rowsHtml, sourceVisitKey, createVisitStore };
  window.VarnoPurchasePriceTiers = { offers, groups, flatten };
  window.VarnoPurchaseResultsWindow = { show, bounds };
  window.VarnoPurchaseProductEdit = { editableBarcode };
  startSourceVisits();
  startProductEdit();
}
