import { $ } from '../../core/dom';
import { checkout } from '../state';
import { followRest, takeRest } from './cash-rest';
import { updatePaymentDifference } from './sums';
import { amountFields, isAmountField, paymentGrid } from './typed-payments';

/** From payment to payment with the arrows, and with the space bar or a press on its name everything by this one. */
export function bindPaymentGrid(): void {
  const grid = paymentGrid();
  grid?.addEventListener('input', ({ target }) => {
    // A scanned code is taken out of an amount again, also where it never went in.
    if (checkout.paymentCommitting) return;
    followRest(target);
    updatePaymentDifference();
  });
  grid?.addEventListener('keydown', (event) => {
    const { key, target } = event;
    if (!isAmountField(target) || event.ctrlKey || event.altKey || event.metaKey) return;
    if (key === ' ') payAllWith(target);
    else if (key === 'ArrowDown' || key === 'ArrowUp') neighbourOf(target, key)?.focus();
    else return;
    event.preventDefault();
  });
  grid?.addEventListener('click', (event) => {
    const label = event.target instanceof Element ? event.target.closest('label') : null;
    // Otherwise the name leads into its field, as names do.
    if (!isAmountField(label?.control) || !payAllWith(label.control)) return;
    event.preventDefault();
    if (!document.activeElement?.matches('#outageFiadoCustomer')) $('#confirmOutagePayment')?.focus();
  });
}

function payAllWith(field: HTMLInputElement): boolean {
  if (checkout.paymentCommitting || !takeRest(field)) return false;
  updatePaymentDifference();
  const customer = field.closest('.outage-method-row')?.querySelector<HTMLElement>('#outageFiadoCustomer');
  customer?.focus();
  return true;
}

function neighbourOf(field: HTMLInputElement, key: 'ArrowDown' | 'ArrowUp'): HTMLInputElement | undefined {
  const fields = amountFields();
  const columns = getComputedStyle(field.closest('#outagePaymentMethods') ?? field).gridTemplateColumns.split(
    ' ',
  ).length;
  const place = fields.indexOf(field) + (key === 'ArrowDown' ? columns : -columns);
  return place < 0 ? undefined : fields[place];
}
