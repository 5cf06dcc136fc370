/*
 * Takes lines out of the order once an event about them has been queued. The outer function holds
 * checkout.deletionBusy during the run and turns a thrown error into a message; the inner one
 * checks the sign-in, queues the event, checks that the till is still the same, and only then
 * removes the lines and redraws.
 */
import type { CashierDeletionEvent } from '../../../contract/cashier';
import { calculateLinePromotion } from '../../core/cart-prices/line';
import type { CheckoutCartLine } from '../services';
import { shiftMatchesScope } from '../session/belonging';
import { isPaymentBusy } from '../session/busy';
import { flushPendingCashierRecords } from '../session/cashier-records';
import { setMessage } from '../session/message';
import { currentReceiptNumber, giveUpReceiptNumber, newOutageId } from '../session/receipt-number';
import { currentCheckoutScope, hasAuthorizedDatabaseScope, holdTill } from '../session/scope';
import { checkout } from '../state';
import { playDeleteItemTone } from '../voice/tones';
import { keepPlaceOf, renderCart } from './drawing';
import { defaultProductName } from './records';

const signInText = '收银登录已失效，请退出收银后重新登录';

/**
 * Nothing leaves an order unseen: what was deleted is kept for the shop first, then the lines go. With `force` the caller
 * has locked the cart already. True when they are gone.
 */
export async function recordCartDeletion(
  kind: CashierDeletionEvent['kind'],
  lines: readonly CheckoutCartLine[],
  force = false,
): Promise<boolean> {
  // With force the lock is the caller's own and doesn't count against it, but a payment still
  // does. The finally below isn't reached from here, so the lock is released by hand.
  if ((checkout.deletionBusy && !force) || isPaymentBusy()) {
    if (force) checkout.deletionBusy = false;
    return false;
  }
  checkout.deletionBusy = true;
  try {
    // The await matters: a promise returned as it is would reject past the catch, and the lock
    // would open too early.
    return lines.length > 0 && (await recordAndRemove(kind, lines));
  } catch (error) {
    const reason = error instanceof Error && error.message ? error.message : '请重试';
    setMessage(`没有删除：${reason}`, 'error');
    return false;
  } finally {
    checkout.deletionBusy = false;
  }
}

async function recordAndRemove(
  kind: CashierDeletionEvent['kind'],
  lines: readonly CheckoutCartLine[],
): Promise<boolean> {
  const scope = currentCheckoutScope();
  const entry = checkout.cashierEntry;
  const queue = window.VarnoCashierDeletions;
  if (!queue || !hasAuthorizedDatabaseScope(scope) || !entry?.entry_id || !shiftMatchesScope(entry.shift, scope)) {
    throw new Error(signInText);
  }
  const isSameTill = holdTill();
  const key = await queue.enqueue(scope, deletionEvent(kind, lines, entry.entry_id));
  // While the event was being stored, another cashier or order may have come to the till. The
  // event is then taken back and the lines stay.
  if (!isSameTill() || checkout.cashierEntry?.entry_id !== entry.entry_id) {
    await queue.discard(key);
    return false;
  }
  // Looks up the neighbours of the line, so it has to run before the line is deleted.
  keepPlaceOf(lines[0]?.id);
  for (const { id } of lines) checkout.cart.delete(id);
  checkout.selectedId = '';
  // Until the order is empty its number stays, so several deletions from one order carry the same
  // one.
  if (checkout.cart.size === 0) giveUpReceiptNumber();
  renderCart();
  playDeleteItemTone();
  void flushPendingCashierRecords();
  return true;
}

function deletionEvent(
  kind: CashierDeletionEvent['kind'],
  lines: readonly CheckoutCartLine[],
  entry_id: string,
): CashierDeletionEvent {
  const now = new Date();
  // Priced at the same moment that occurred_at names, and line by line, so that total_cents is the
  // plain sum of the items.
  const items = lines.map((line) => ({
    product_code: line.barcode || String(line.product_id ?? ''),
    name: line.name || defaultProductName,
    quantity: String(line.quantity),
    unit_price_cents: line.unit_price_cents,
    total_cents: calculateLinePromotion(line, now).total,
  }));
  return {
    operation_id: newOutageId(),
    entry_id,
    receipt_number: currentReceiptNumber(),
    kind,
    occurred_at: now.toISOString(),
    items,
    total_cents: items.reduce((sum, { total_cents }) => sum + total_cents, 0),
  };
}
