/*
 * Connects the payment dialog, the keys of its amount grid and the selecting of amounts.
 */
import { bindPaymentDialog } from './dialog';
import { installPaymentInputSelection } from './field-selection';
import { bindPaymentGrid } from './grid-keys';

/** How the customer pays. */
export function startPayments(): void {
  bindPaymentDialog();
  bindPaymentGrid();
  installPaymentInputSelection();
}
