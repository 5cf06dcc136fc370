/*
 * Plays through what becomes of an order whose sale may already stand: after a page that closed
 * midway, beside another window, or when only the app knows of it. Before each test a till is
 * opened with two articles in the cart and a note that they are about to be sold as sale-1, but no
 * sale is kept yet. The tests then add the evidence of a sale, or leave it out, call
 * finishInterruptedSale or takeOutSoldOrder, and read the cart and the message line. Cart,
 * localStorage, database and page are shared state, so the order of these steps matters.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { answerOf } from '../../core/database-request';
import { renderCart } from '../cart/drawing';
import { leaveOrder, restoreCart, saveCart, takenOver } from '../cart/kept-order';
import { saveLocalTransaction } from '../ledger/sale';
import { openSellingTill, soldReceipt } from '../ledger/server-under-test';
import type { CheckoutCartLine, CheckoutReceipt } from '../services';
import { inOutageDatabase, writeStoredRecord } from '../session/device-database';
import { clearMessage } from '../session/message';
import { currentReceiptNumber } from '../session/receipt-number';
import { formerCartKey } from '../session/scope';
import { checkout } from '../state';
import { aloneWithOrder, finishInterruptedSale, saleNote, takeOutSoldOrder } from './order';

const line = (id: string, quantity: number): CheckoutCartLine => ({
  ...{ id, quantity, barcode: id, name: id, specification: '', unit: '', unit_price_cents: 1000 },
  ...{ promotion_rules: [], source: 'backup', scale_barcode: '' },
});

const order = (): [string, number][] => [...checkout.cart.values()].map(({ id, quantity }) => [id, quantity]);

/**
 * A line replaces the one with the same id and keeps its place, so putting yerba with 3 after 2
 * gives 3, not 5.
 */
function put(...lines: CheckoutCartLine[]): void {
  for (const one of lines) checkout.cart.set(one.id, one);
  renderCart();
}

beforeEach(async () => {
  await openSellingTill();
  restoreCart();
  put(line('yerba', 2), line('leche', 1));
  // As it is once it was drawn.
  saveCart();
  // The note copies the cart at this moment, so it has to come after the articles: yerba 2, leche
  // 1. By itself it proves no sale; sale-1 must also be found in the receipts or in the app.
  await writeStoredRecord('records', saleNote(checkout.activeCartKey, currentReceiptNumber(), 'sale-1'));
});

test('an order whose sale was kept before the page closed leaves only what was added since', async () => {
  await saveLocalTransaction(soldReceipt(1));
  // Sold were yerba 2 and leche 1. Of yerba 3 - 2 = 1 is left, leche goes, and pan is untouched
  // because the note doesn't name it.
  put(line('yerba', 3), line('pan', 1));
  await finishInterruptedSale();
  expect(order()).toEqual([
    ['yerba', 1],
    ['pan', 1],
  ]);
  // The rest is another order, with a number of its own.
  await finishInterruptedSale();
  expect(order()).toHaveLength(2);
});

test('so does one that an older release was selling, which kept it under the rights too', async () => {
  await saveLocalTransaction(soldReceipt(1));
  const { activeCartKey: key } = checkout;
  const former = formerCartKey();
  await writeStoredRecord('records', saleNote(former, currentReceiptNumber(), 'sale-1'));
  for (const part of ['', ':receipt-number']) {
    localStorage.setItem(former + part, localStorage.getItem(key + part) ?? '');
    localStorage.removeItem(key + part);
  }
  // Overwrites the note from the setup with one that has no receipt number, so that only the note
  // under the former key can match.
  await writeStoredRecord('records', { key: `last-sale:${key}` });
  restoreCart();
  expect(order()).toHaveLength(2);
  await finishInterruptedSale();
  expect(order()).toEqual([]);
});

/** The order on the screen as another page finds it. */
function openAnew(): void {
  saveCart();
  // The map outlives restoreCart within one page; emptied, it is as a freshly loaded page would
  // have it.
  takenOver.clear();
  restoreCart();
}

const said = (): string => document.querySelector('#outageCheckoutMessage')?.textContent ?? '';

test.each<[string, (sold: CheckoutReceipt) => Promise<unknown>]>([
  ['this device', (sold) => saveLocalTransaction(sold)],
  [
    'an earlier release',
    async (sold) => {
      await saveLocalTransaction(sold);
      // The receipt stays in its own store, while the notes kept beside it are gone.
      await inOutageDatabase(['records'], 'readwrite', (transaction) => transaction.objectStore('records').clear());
    },
  ],
  [
    'the phone’s app alone',
    async (sold) => {
      const call = async () => ({ receipts: [sold] });
      Object.defineProperty(window, 'NativeIdentity', { value: { generation: 0, call }, configurable: true });
    },
  ],
])('a sold order that a power cut brings back goes again when %s has its sale, however long ago', async (_, keep) => {
  const { payload, ...sold } = soldReceipt(1);
  await keep({ ...sold, payload: { ...payload, receipt_number: currentReceiptNumber() } });
  // With another number in the last note, the order can't be recognised by it. The search falls
  // back on the lines taken over at restoring and on the order's own receipt number.
  await writeStoredRecord('records', saleNote(checkout.activeCartKey, 'TD-last', 'sale-2'));
  openAnew();
  const looking = finishInterruptedSale();
  // Added after restoring, so it isn't among the lines taken over and has to survive.
  put(line('pan', 1));
  await looking;
  expect([order(), said()]).toEqual([[['pan', 1]], expect.stringContaining('请核对')]);
  Reflect.deleteProperty(window, 'NativeIdentity');
});

test('after an end that nobody ordered the cashier is asked to check the order, and after any other isn’t', async () => {
  for (const [end, question] of [
    [() => {}, expect.stringContaining('请核对这张订单')],
    [leaveOrder, ''],
  ] as const) {
    saveCart();
    end();
    takenOver.clear();
    restoreCart();
    // Else the message of the first round, which stays, would still be there in the second.
    clearMessage();
    await finishInterruptedSale();
    expect([said(), order().length]).toEqual([question, 2]);
  }
});

test('a payment that was asked for meanwhile closes with the sold order', async () => {
  await saveLocalTransaction(soldReceipt(1));
  const payment = document.querySelector<HTMLDialogElement>('#outagePaymentDialog');
  payment?.showModal();
  await finishInterruptedSale();
  expect(payment?.open).toBe(false);
});

test('an order whose sale was not kept is still to be paid', async () => {
  await finishInterruptedSale();
  expect(order()).toHaveLength(2);
});

test('while it takes long to see whether the order was sold, the till says so', async () => {
  let release = () => {};
  // Holds the order's lock until release is called, so the check has to wait; the text comes only
  // after 300 ms.
  const otherWindow = aloneWithOrder(checkout.activeCartKey, () => new Promise<void>((done) => (release = done)));
  const looking = finishInterruptedSale();
  await vi.waitFor(() => expect(said()).toContain('正在核对'));
  release();
  await Promise.all([otherWindow, looking]);
  expect([said(), order().length]).toEqual(['', 2]);
});

test('while an update has the sales of years numbered, a payment may begin', async () => {
  let isNumbering = true;
  const numbering = inOutageDatabase(['records'], 'readwrite', async (transaction) => {
    // A transaction ends once no request is pending, so asking again and again keeps the store
    // locked for others.
    while (isNumbering) await answerOf(transaction.objectStore('records').count());
  });
  const looking = finishInterruptedSale();
  await vi.waitFor(() => expect(said()).toContain('正在核对'));
  // Gets the lock only because the check waits for the numbering before it asks for the order. The
  // other way round this would run into the time-out, as the numbering ends only afterwards.
  await aloneWithOrder(checkout.activeCartKey, async () => {}).finally(() => {
    isNumbering = false;
  });
  await Promise.all([numbering, looking]);
});

test('an order that another window has just sold isn’t sold again, and that window’s next one stays', async () => {
  await saveLocalTransaction(soldReceipt(1));
  const isSold = takeOutSoldOrder();
  // Its news arrive while this window looks.
  localStorage.setItem(checkout.activeCartKey, JSON.stringify([line('pan', 1)]));
  localStorage.setItem(`${checkout.activeCartKey}:receipt-number`, 'TD-next');
  expect(await isSold).toBe(true);
  expect(order()).toEqual([['pan', 1]]);
  expect(currentReceiptNumber()).toBe('TD-next');
});

test('while the app doesn’t say whether it has kept the sale, nobody sells the order again', async () => {
  // The first question fails and the second finds sale-1. No receipt is stored on the device, so
  // the answer hangs on the app alone, and a failure must leave the cart as it was.
  const call = vi.fn().mockRejectedValueOnce(new Error('超时'));
  call.mockResolvedValue({ receipts: [{ client_receipt_id: 'sale-1' }] });
  Object.defineProperty(window, 'NativeIdentity', { value: { generation: 0, call }, configurable: true });
  await expect(takeOutSoldOrder()).rejects.toThrow('超时');
  expect(order()).toHaveLength(2);
  expect(await takeOutSoldOrder()).toBe(true);
  expect(order()).toEqual([]);
  // The window is shared with later tests, which would otherwise find an app there.
  Reflect.deleteProperty(window, 'NativeIdentity');
});
