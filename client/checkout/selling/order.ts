import type { Id } from '../../../contract/values';
import { answerOf } from '../../core/database-request';
import { $ } from '../../core/dom';
import { renderCart } from '../cart/drawing';
import { keepNothing, saveWaitingCart } from '../cart/kept-order';
import { followOrder } from '../cart/present-order';
import { isInNativeLedger, nativePresent } from '../ledger/native-ledger';
import { inOutageDatabase, readStoredRecord } from '../session/device-database';
import { clearMessage, setMessage } from '../session/message';
import { giveUpReceiptNumber, knownReceiptNumber } from '../session/receipt-number';
import { checkout } from '../state';

/**
 * An order is sold once. The page may be closed between the moment in which the sale is kept and the one in which the
 * cart is emptied, the host's answer may get lost, and another window may show the same order. Therefore the device
 * notes what it is about to sell before it does so.
 */

interface SaleNote {
  key: string;
  receipt_number: string;
  client_receipt_id: Id;
  /** What was in the cart: line ids and pieces. */
  lines: [id: string, quantity: number][];
}

export const soldBeforeText = '这张订单刚才已经收款并保存，没有重复收款。';

const noteKey = (cartKey: string): string => `last-sale:${cartKey}`;

/** Also of what an older release was selling when the page closed: its keys begin like ours and name the rights as well. */
const notesOf = (cartKey: string): Promise<SaleNote[]> =>
  inOutageDatabase(['records'], 'readonly', (transaction) => {
    const range = IDBKeyRange.bound(noteKey(cartKey), `${noteKey(cartKey)}:\uffff`);
    return answerOf<SaleNote[]>(transaction.objectStore('records').getAll(range));
  });

export const saleNote = (cartKey: string, receipt_number: string, client_receipt_id: Id): SaleNote => ({
  key: noteKey(cartKey),
  receipt_number,
  client_receipt_id,
  lines: [...checkout.cart.values()].map(({ id, quantity }) => [id, quantity]),
});

const longestSaleMs = 8000;

/** While one window sells the order, the others wait to see what is left of it. Fails as a time-out when it takes long. */
export async function aloneWithOrder<T>(cartKey: string, work: () => Promise<T>): Promise<T> {
  // Pages without encryption have no locks.
  if (!navigator.locks) return work();
  const signal = AbortSignal.timeout(longestSaleMs);
  return navigator.locks.request(`varno-till-order:${cartKey}`, { signal }, work);
}

/**
 * True when the order on the screen turns out to be sold; then only what was added since is left of it. Fails while nobody
 * can say: the host may have kept the sale without an answer.
 */
export async function takeOutSoldOrder(cartKey = checkout.activeCartKey): Promise<boolean> {
  // Taken before the first wait: another window's news come late, and by then the number may be the next order's.
  const number = knownReceiptNumber(cartKey);
  if (checkout.cart.size === 0 || !number) return false;
  const note = (await notesOf(cartKey)).find(({ receipt_number }) => receipt_number === number);
  if (!note || !(await isKept(note.client_receipt_id))) return false;
  if (cartKey !== checkout.activeCartKey) return false;
  followOrder();
  // The window that sold it has emptied it, too.
  if (knownReceiptNumber(cartKey) !== number) return true;
  for (const [id, quantity] of note.lines) {
    const line = checkout.cart.get(id);
    if (line && line.quantity > quantity) line.quantity -= quantity;
    else checkout.cart.delete(id);
  }
  showNextOrder(cartKey);
  // The next window that looks at the order may do so at once.
  saveWaitingCart();
  return true;
}

const checkingText = '正在核对这张订单是否已经收款…';

/** Only when it takes a while; the line of messages keeps nothing for long. Answers the function that ends it. */
function tellOfChecking(): () => void {
  const tell = (): void => {
    if (checkout.cart.size > 0) setMessage(checkingText);
    timer = window.setTimeout(tell, 4000);
  };
  let timer = window.setTimeout(tell, 300);
  return () => {
    window.clearTimeout(timer);
    if ($('#outageCheckoutMessage')?.textContent === checkingText) clearMessage();
  };
}

/** The page was closed before it heard that a sale stands. */
export async function finishInterruptedSale(): Promise<void> {
  const cartKey = checkout.activeCartKey;
  const isSold = await aloneWithOrder(cartKey, () => takeOutSoldOrder(cartKey)).finally(tellOfChecking());
  if (!isSold) return;
  // The cashier may have asked for the payment meanwhile, and its sum is no longer due.
  if (!checkout.paymentCommitting) $<HTMLDialogElement>('#outagePaymentDialog')?.close();
  setMessage(soldBeforeText);
}

const isKept = async (id: Id): Promise<boolean> =>
  (await readStoredRecord('receipts', id)) !== undefined || (nativePresent() && (await isInNativeLedger(id)));

/** The sale stands: nothing that fails from here on may bring its products back. */
export function endOrder(cartKey: string): void {
  keepNothing(cartKey);
  if (cartKey === checkout.activeCartKey) {
    checkout.cart.clear();
    showNextOrder(cartKey);
  } else giveUpReceiptNumber(cartKey);
}

function showNextOrder(cartKey: string): void {
  giveUpReceiptNumber(cartKey);
  if (!checkout.cart.has(checkout.selectedId)) checkout.selectedId = '';
  renderCart();
}
