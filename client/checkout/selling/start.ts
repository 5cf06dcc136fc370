import { $ } from '../../core/dom';
import { commitOutagePayment } from './commit';

/** An order becomes a sale. */
export function startSelling(): void {
  $('#outagePaymentForm')?.addEventListener('submit', (event) => void commitOutagePayment(event));
}
