import { addCartLine } from '../../../checkout/cart/adding';
import { syncPendingReceipts } from '../../../checkout/ledger/sync';
import { activate } from '../../../checkout/screen/activation';
import { start } from '../../../checkout/start';
import { checkout } from '../../../checkout/state';
import { openTillPage, signedIn } from '../../../checkout/till-under-test';
import { $ } from '../../../core/dom';
import type { HostPort } from '../../../core/host/bridges';
import type { ScopedIdentity } from '../../../core/identity';
import type { Services } from '../../../core/services';
import { openIdentityChannel } from '../../../core/sign-in/native-identity';

/** One window of a till, in a frame of its own: it can be closed in the middle of anything, as when the power goes. */

export interface TillWorld {
  api: Services['api'];
  scope(): ScopedIdentity;
  /** Of an app that keeps sales itself. */
  host: HostPort | null;
  /** In milliseconds, ahead of the real time. */
  clock(): number;
  /** The device keeps nothing more. */
  isFull(): boolean;
  opened(till: TillWindow): void;
}

export interface TillWindow {
  /** Settles when the till lets it into the order. */
  add(price: number): Promise<void>;
  /** The prices in the order on the screen. */
  order(): number[];
  /** On its two lines of messages. */
  says(): string;
  /** Presses the keys for the payment and its confirmation; settles when the till is done with it. */
  pay(): Promise<void>;
  sync(): Promise<void>;
}

declare global {
  interface Window {
    tillWorld?: TillWorld;
  }
}

const world = window.tillWorld;
if (world) void open(world);

async function open(shop: TillWorld): Promise<void> {
  const { now } = Date;
  Date.now = () => now() + shop.clock();
  fillUp(shop);
  if (shop.host) Object.assign(window, { NativeIdentity: openIdentityChannel(shop.host) });
  openTillPage({ api: shop.api, currentScopedIdentity: shop.scope });
  start();
  checkout.cashierEntry = signedIn;
  $<HTMLDialogElement>('#outageCheckoutDialog')?.showModal();
  await activate();
  shop.opened({
    add: async (price) => until(() => addCartLine({ unit_price_cents: price, source: 'manual' }) !== null),
    order: () => [...checkout.cart.values()].map((line) => line.unit_price_cents),
    says: () => `${$('#outageCheckoutMessage')?.textContent}|${$('#outagePaymentMessage')?.textContent}`,
    pay,
    sync: syncPendingReceipts,
  });
}

const paymentIsOpen = (): boolean => $('#outagePaymentDialog[open]') !== null;

async function pay(): Promise<void> {
  if (!paymentIsOpen()) $('#openOutagePayment')?.click();
  await until(() => paymentIsOpen() || !checkout.paymentOpeningTask);
  $('#confirmOutagePayment')?.click();
  await until(() => !checkout.paymentCommitting);
}

/** Goes with its window. */
const until = (isSo: () => boolean): Promise<void> =>
  new Promise((resolve) => {
    const look = (): void => (isSo() ? resolve() : void setTimeout(look, 2));
    look();
  });

function fillUp(shop: TillWorld): void {
  const { put } = IDBObjectStore.prototype;
  IDBObjectStore.prototype.put = function (...record) {
    if (shop.isFull()) throw new DOMException('', 'QuotaExceededError');
    return put.apply(this, record);
  };
  const { setItem } = Storage.prototype;
  Storage.prototype.setItem = function (key, text) {
    if (shop.isFull() && text.length > (this.getItem(key)?.length ?? 0))
      throw new DOMException('', 'QuotaExceededError');
    setItem.call(this, key, text);
  };
}
