/*
 * Opens, fills and closes the payment dialog above the open till. Opening settles the order and
 * its prices first, waits for the payment policy, and shows the dialog only if the same opening on
 * the same till is still current after that wait. Flags in the shared `checkout` state keep a
 * second opening, a deletion or a sale being stored from getting in between. Once shown, the
 * viewport helpers fit the dialog to the screen until its `close` event releases them.
 */
import { isAbortError } from '../../core/connection-errors';
import { $ } from '../../core/dom';
import { followOrder } from '../cart/present-order';
import { askPolicyAhead, refreshPaymentPolicy } from '../payment-methods/policy';
import { setMessage } from '../session/message';
import { currentReceiptNumber } from '../session/receipt-number';
import { despiteRenewal } from '../session/request';
import { checkoutScopeToken, holdTill } from '../session/scope';
import { checkout } from '../state';
import { speakCheckoutTotal } from '../voice/speaking';
import { renderPaymentMethods } from './method-rows';
import { setPaymentMessage, updatePaymentDifference } from './sums';
import { followPrices } from './told-prices';
import { amountFields, cartTotal } from './typed-payments';
import { fitPaymentDialog, releasePaymentViewport, watchPaymentViewport } from './viewport';

const paymentDialog = (): HTMLDialogElement | null => $('#outagePaymentDialog');

const othersText = '账号、门店或设备已变化，请核对订单后再结账。';
export const nothingDueText = '优惠后应收为 0，不需要收款。请核对促销；商品赠送给顾客时，请清空订单。';

/** Opens the dialog for the order as it is now, with the ways to pay that the shop takes now. */
export async function openPaymentDialog(): Promise<void> {
  const isBusy = checkout.paymentOpeningTask || checkout.deletionBusy || checkout.paymentCommitting;
  if (!isTillOpen() || paymentDialog()?.open || isBusy) return;
  if (followOrder()) {
    setMessage(othersText, 'error');
    return;
  }
  let news = followPrices();
  if (!hasAmountDue()) return;
  // An empty object is enough as a mark: it equals only itself, so comparing it with
  // `checkout.paymentOpeningTask` tells whether this opening is still the current one.
  const task = {};
  checkout.paymentOpeningTask = task;
  markOpening(true);
  const isSameTill = holdTill();
  const isCurrent = (): boolean => checkout.paymentOpeningTask === task && isTillOpen() && isSameTill();
  try {
    await despiteRenewal(() => refreshPaymentPolicy(isCurrent), isCurrent);
    // The checks made at the top may no longer hold after the wait, and a deletion may have begun
    // meanwhile.
    if (!isCurrent() || checkout.deletionBusy) return;
    // Prices may change again during the wait. Newer news replaces the first; an empty answer
    // leaves the first standing.
    news = followPrices() || news;
    if (hasAmountDue()) show(news);
  } catch (error) {
    if (isAbortError(error) || !isCurrent()) return;
    setMessage(error instanceof Error && error.message ? error.message : '结账没有打开，请重试。', 'error');
  } finally {
    // Only its own mark is cleared. The ring then follows the field, so it goes on turning if
    // another opening has taken over.
    if (checkout.paymentOpeningTask === task) checkout.paymentOpeningTask = null;
    markOpening(Boolean(checkout.paymentOpeningTask));
  }
}

/** A ring, when reading the ways to pay takes a while. */
function markOpening(isOpening: boolean): void {
  const key = $('#openOutagePayment');
  key?.classList.toggle('is-request-busy', isOpening);
  key?.setAttribute('aria-busy', String(isOpening));
}

const isTillOpen = (): boolean => $('#outageCheckoutDialog[open]') !== null;

/**
 * An empty order is refused without a word; articles that come to 0 get an explanation.
 */
function hasAmountDue(): boolean {
  if (cartTotal() !== 0) return true;
  if (checkout.cart.size > 0) setMessage(nothingDueText, 'error');
  return false;
}

function show(news: string): void {
  const dialog = paymentDialog();
  if (!dialog) return;
  const number = currentReceiptNumber();
  dialog.dataset.receiptNumber = number;
  const line = $('#outagePaymentReceiptNumber');
  if (line) line.textContent = number;
  // The rows have to exist before the sums, which read the amounts from their fields.
  renderPaymentMethods();
  updatePaymentDifference();
  // Comes after the sums, because they write to the same message line and would wipe the news.
  if (news) setPaymentMessage(news);
  void speakCheckoutTotal(cartTotal());
  dialog.showModal();
  // Needs the dialog open already: fitting returns at once for a closed one.
  watchPaymentViewport();
  focusFirstAmount();
  // Some phones take the focus away once more when a dialog has opened.
  const token = checkoutScopeToken();
  setTimeout(() => {
    // Focus on the dialog element itself doesn't count, since nothing can be typed there.
    const hasFocus = dialog.contains(document.activeElement) && document.activeElement !== dialog;
    if (dialog.open && !hasFocus && token === checkoutScopeToken()) focusFirstAmount();
  }, 80);
}

function focusFirstAmount(): void {
  const field = amountFields().find(({ disabled }) => !disabled);
  fitPaymentDialog();
  // The browser's own scrolling is off because the `focusin` listener from `watchPaymentViewport`
  // fits the dialog and, on phones, scrolls the field into view.
  field?.focus({ preventScroll: true });
  field?.select();
}

/** False while the sale is being stored: then nobody can say any more whether it was paid. */
function mayClose(): boolean {
  if (!checkout.paymentCommitting) return true;
  setPaymentMessage('正在保存这笔收款，请稍候…');
  return false;
}

function close(): void {
  if (mayClose()) paymentDialog()?.close();
}

export function bindPaymentDialog(): void {
  const dialog = paymentDialog();
  $('#openOutagePayment')?.addEventListener('click', () => void openPaymentDialog());
  $('#closeOutagePayment')?.addEventListener('click', close);
  for (const key of document.querySelectorAll('[data-outage-dialog-cancel="payment"]')) {
    key.addEventListener('click', close);
  }
  // Escape fires `cancel` before the dialog closes, so it must be stopped here while a sale is
  // being stored.
  dialog?.addEventListener('cancel', (event) => {
    if (!mayClose()) event.preventDefault();
  });
  dialog?.addEventListener('close', releasePaymentViewport);
  for (const sign of ['input', 'pointerover']) dialog?.addEventListener(sign, () => void askPolicyAhead());
}
