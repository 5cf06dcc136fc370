import type { Id } from '../../../contract/values';
import { answerOf } from '../../core/database-request';
import { $ } from '../../core/dom';
import { renderCart } from '../cart/drawing';
import { keepNothing, saveWaitingCart, takenOver } from '../cart/kept-order';
import { followOrder } from '../cart/present-order';
import { isInNativeLedger, isNumberInNativeLedger, nativePresent } from '../ledger/native-ledger';
import { numbersNoted, saleNumbered } from '../ledger/receipt-numbers';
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

/** Who paid it, and when, isn't known: after a power cut it may be another customer's who stands at the till. */
export const soldBeforeText = '这张订单已经记在单据里，已从这里移走。请核对眼前这位顾客的商品。';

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
  const sold = await soldLines(cartKey, number);
  if (!sold || cartKey !== checkout.activeCartKey) return false;
  followOrder();
  // The window that sold it has emptied it, too.
  if (knownReceiptNumber(cartKey) !== number) return true;
  for (const [id, quantity] of sold) {
    const line = checkout.cart.get(id);
    if (line && line.quantity > quantity) line.quantity -= quantity;
    else checkout.cart.delete(id);
  }
  showNextOrder(cartKey);
  // The next window that looks at the order may do so at once.
  saveWaitingCart();
  return true;
}

/** Null when nothing of the order was sold. */
async function soldLines(cartKey: string, number: string): Promise<SaleNote['lines'] | null> {
  const note = (await notesOf(cartKey)).find(({ receipt_number }) => receipt_number === number);
  if (note && (await isKept(note.client_receipt_id))) return note.lines;
  // Older than the last sale can only be what a device has brought back from before a power cut.
  const order = takenOver.get(cartKey);
  if (!order?.lines.length) return null;
  const isSold =
    (await saleNumbered(number)) !== undefined || (nativePresent() && (await isNumberInNativeLedger(number)));
  if (isSold) return order.lines;
  order.lines = [];
  return null;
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

const cutOffText = '上次意外中断。请核对这张订单，最后一件商品可能没有记下。';

/** The page was closed before it heard that a sale stands, or in the middle of an order. */
export async function finishInterruptedSale(): Promise<void> {
  const cartKey = checkout.activeCartKey;
  const isFirst = await isFirstWindow(cartKey);
  let isSold = false;
  try {
    isSold = await numbersNoted()
      .catch(() => {})
      .then(() => aloneWithOrder(cartKey, () => takeOutSoldOrder(cartKey)))
      .finally(tellOfChecking());
  } finally {
    const order = takenOver.get(cartKey);
    if (order?.wasOpen && isFirst && !isSold && checkout.cart.size > 0)
      setMessage(cutOffText, 'error', { stays: true });
    if (order) order.wasOpen = false;
  }
  if (!isSold) return;
  // The cashier may have asked for the payment meanwhile, and its sum is no longer due.
  if (!checkout.paymentCommitting) $<HTMLDialogElement>('#outagePaymentDialog')?.close();
  setMessage(soldBeforeText, 'info', { stays: true });
}

const openTills = new Set<string>();

/** False while another window shows this till: then nothing has ended. */
async function isFirstWindow(cartKey: string): Promise<boolean> {
  const { locks } = navigator;
  if (!locks || openTills.has(cartKey)) return true;
  openTills.add(cartKey);
  const name = `varno-till-open:${cartKey}`;
  const isFirst = await locks.request(name, { ifAvailable: true }, (lock) => lock !== null);
  // As long as this page lives.
  void locks.request(name, { mode: 'shared' }, () => new Promise(() => {}));
  return isFirst;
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
