/*
 * Changes the pieces of the selected line, or takes out that line or the whole order. Each action
 * first calls followOrder, so that it works on the order that is present now. Fewer or more pieces
 * are written into the line here, while whatever would leave the order goes through
 * recordCartDeletion as copies.
 */
import type { CheckoutCartLine } from '../services';
import { isCartLocked } from '../session/busy';
import { checkout } from '../state';
import { playDecreaseItemTone, playScanSuccessTone } from '../voice/tones';
import { recordCartDeletion } from './deleting';
import { renderCart } from './drawing';
import { followOrder } from './present-order';

function selectedLine(): CheckoutCartLine | undefined {
  followOrder();
  return checkout.cart.get(checkout.selectedId);
}

/** True when the order has changed. The last piece is deleted, which is recorded. */
export async function changeSelectedQuantity(step: number): Promise<boolean> {
  const line = selectedLine();
  if (isCartLocked() || !line || !step || !Number.isFinite(step)) return false;
  // One piece and a step of -1 make 0, so the line is deleted and recorded and never stands there
  // with no pieces.
  if (line.quantity + step <= 0) return recordCartDeletion('item', [{ ...line }]);
  line.quantity += step;
  if (step > 0) playScanSuccessTone();
  else playDecreaseItemTone();
  renderCart();
  return true;
}

export async function deleteSelectedLine(): Promise<boolean> {
  const line = selectedLine();
  return checkout.deletionBusy || !line ? false : recordCartDeletion('item', [{ ...line }]);
}

export async function clearCart(): Promise<boolean> {
  followOrder();
  if (isCartLocked() || checkout.cart.size === 0) return false;
  // Held while the question is open. A no releases it below; a yes passes it on with force, and
  // recordCartDeletion releases it.
  checkout.deletionBusy = true;
  const isConfirmed = await window.LumatraDialog?.confirm({
    icon: '删',
    title: '清空这张订单？',
    message: `订单里的 ${checkout.cart.size} 种商品会全部删除，并记入收银删除记录。`,
    confirmText: '清空订单',
    focusCancel: true,
  });
  if (!isConfirmed) {
    checkout.deletionBusy = false;
    return false;
  }
  const lines = [...checkout.cart.values()].map((line) => ({ ...line }));
  await recordCartDeletion('order', lines, true);
  return true;
}
