import { $, html } from '../../core/dom';
import type { CheckoutReceipt } from '../services';
import { formatMoney } from '../session/shown';

/** The cashier counts out the change when the payment has long left the screen: it stands there until the next product. */
export function showChangeDue({ change_cents = 0 }: CheckoutReceipt): void {
  const nothing = $('#outageCartList > .outage-empty');
  if (!nothing || change_cents === 0) return;
  const due = html`<p class="outage-change-due"><span>找零</span><b>${formatMoney(change_cents)}</b></p>`;
  nothing.insertAdjacentHTML('afterend', due.text);
}
