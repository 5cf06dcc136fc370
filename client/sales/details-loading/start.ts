import { provide } from '../../core/services';
import { loadSalesDetails } from './loading';
import { startStockChanges } from './stock-changes';

/** How the sold lines and the changes of stock come to the page. */
export function startDetailsLoading(): void {
  provide({ loadSalesDetails });
  startStockChanges();
}
