import { provide } from '../../core/services';
import { followFold } from '../controls/pressing';
import { loadTaxInvoiceTrend } from './loading';

/** The taxes of a year, read when somebody wants to see them. */
export function startTaxTrend(): void {
  provide({ loadTaxInvoiceTrend });
  followFold('#taxInvoiceTrendDetails', '#taxInvoiceTrendToggleText', () => void loadTaxInvoiceTrend());
}
