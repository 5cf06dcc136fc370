/*
 * Recalculates the typed payments against the total shown to the customer and writes the result
 * into the dialog. The same validation is returned, so a caller can go on with the figures that
 * are on the screen.
 */
import { $ } from '../../core/dom';
import type { PaymentValidation } from '../services';
import { formatMoney, renderMoney } from '../session/shown';
import { cartTotal, collectPayments, countingPolicy } from './typed-payments';

/** What is due, what is given and what is change: the three figures that cashier and customer look at. */

const states = { shortage: '还差', paid: '已付清', change: '找零' } as const;

/** Says on the dialog's own line what is wrong or missing. */
export function setPaymentMessage(text: string): void {
  const line = $('#outagePaymentMessage');
  // Unchanged text isn't written again, which spares the page a change at every keystroke.
  if (line && line.textContent !== text) line.textContent = text;
}

export function updatePaymentDifference(): PaymentValidation {
  const total = cartTotal();
  const payments = collectPayments(total);
  renderMoney($('#outagePaymentTotal'), total);
  renderMoney($('#outagePaymentSum'), payments.paid ?? 0);
  const amount = $('#outageChangeAmount');
  // An invalid entry has no difference to show, so a dash takes its place and the error explains
  // why.
  if (!payments.valid) {
    showState('shortage', countingPolicy() ? '请核对金额' : '没有付款设置');
    if (amount) amount.textContent = '—';
    setPaymentMessage(payments.error);
    return payments;
  }
  const { difference, fiado } = payments;
  // The difference is what was paid beyond the total: -500 shows as a shortage of 500, 500 as
  // change.
  showState(difference < 0 ? 'shortage' : difference > 0 ? 'change' : 'paid');
  renderMoney(amount, Math.abs(difference));
  const missing = difference < 0 ? `付款合计还差 ${formatMoney(-difference)}` : '';
  const credit = fiado > 0 ? ` 赊账 ${formatMoney(fiado)} 记在顾客名下` : '';
  // With nothing missing and no credit this is empty and clears the earlier message.
  setPaymentMessage(missing + credit);
  return payments;
}

function showState(state: keyof typeof states, label: string = states[state]): void {
  const box = $('#outagePaymentDifference');
  box?.classList.remove(...Object.keys(states));
  box?.classList.add(state);
  const caption = $('#outagePaymentDifferenceLabel');
  if (caption) caption.textContent = label;
}
