import { $ } from '../../core/dom';
import { setMessage } from '../session/message';
import { hasAuthorizedDatabaseScope, resetStateForCurrentScope } from '../session/scope';
import { checkout } from '../state';
import { renderCart } from './drawing';
import { isOrderKnown, leaveOrder, restoreCart, saveWaitingCart } from './kept-order';

/**
 * The till shows the order of the present account and database as it is kept on this device, also when it was changed or
 * sold in another window. Call it before the order is changed or paid; true when the till now belongs to others.
 */
export function followOrder(): boolean {
  saveWaitingCart();
  const isAnothers = resetStateForCurrentScope();
  if (isAnothers) checkout.legacyScopeAccepted = hasAuthorizedDatabaseScope();
  if (isAnothers || !isOrderKnown()) {
    restoreCart();
    renderCart();
  }
  return isAnothers;
}

/** False when the till now belongs to others; the cashier has been told. */
export function isPresentOrder(): boolean {
  if (!followOrder() && checkout.activeCartKey) return true;
  setMessage('账号、门店或设备已变化，商品没有加入。请重新打开收银。', 'error');
  return false;
}

/** What one window has sold, the others can't sell again. */
export function followOtherWindows(): void {
  window.addEventListener('pagehide', leaveOrder);
  document.addEventListener('visibilitychange', leaveOrder);
  window.addEventListener('storage', ({ key }) => {
    // A sale that is just being stored looks for itself whether it is the first.
    if (key !== checkout.activeCartKey || checkout.paymentCommitting || isOrderKnown()) return;
    restoreCart();
    renderCart();
    const payment = $<HTMLDialogElement>('#outagePaymentDialog');
    if (!payment?.open) return;
    payment.close();
    setMessage('这张订单已在另一个窗口更改或结账，请核对后再收款。', 'error');
  });
}
