/*
 * Takes payments for a small order and checks what is stored, what the cashier reads and what
 * stays in the cart. Before each test a selling till is opened with the payment policy read and
 * the payment rows drawn. The tests write amounts straight into those rows and submit. To place an
 * event in the middle of a sale, they swap the api, make the server fail, hold a lock or move the
 * clock, and then look at the receipts store again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { checkoutPaths } from '../../../contract/checkout';
import type { PromotionRule } from '../../../contract/promotions';
import type { Cents } from '../../../contract/values';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { renderCart } from '../cart/drawing';
import { restoreCart } from '../cart/kept-order';
import { openSellingTill, refusal, type SalesServer } from '../ledger/server-under-test';
import { refreshPaymentPolicy } from '../payment-methods/policy';
import { renderPaymentMethods } from '../payments/method-rows';
import { startPayments } from '../payments/start';
import { updatePaymentDifference } from '../payments/sums';
import type { CheckoutReceipt, OfflineCashiers } from '../services';
import { readAllFromStore } from '../session/device-database';
import { currentReceiptNumber } from '../session/receipt-number';
import { cartStorageKey } from '../session/scope';
import { formatMoney } from '../session/shown';
import { checkout } from '../state';
import { openShift, scopeNow, signedIn } from '../till-under-test';
import { commitOutagePayment } from './commit';

let server: SalesServer;

beforeEach(async () => {
  server = await openSellingTill();
  restoreCart();
  const product = { barcode: '779', name: 'YERBA', specification: '1', unit: 'kg', unit_price_cents: 123_450 };
  // Two units at 123,450 cents make 246,900 cents, the total that the amounts in the tests below
  // are measured against.
  const line = { ...product, id: 'a', quantity: 2, promotion_rules: [], source: 'backup', scale_barcode: '' };
  checkout.cart.set('a', line);
  renderCart();
  await refreshPaymentPolicy();
  renderPaymentMethods();
});

// Runs after a failed test as well, so a faked date never reaches the next one.
afterEach(() => void vi.useRealTimers());

const pay = (): Promise<void> => commitOutagePayment(new Event('submit'));
const sold = (): Promise<CheckoutReceipt[]> => readAllFromStore('receipts');
/**
 * Money is written with a non-breaking space; replacing it lets the tests compare with plain text.
 * A missing element reads as empty.
 */
const says = (id: string): string => document.querySelector(id)?.textContent?.replaceAll('\u00a0', ' ') ?? '';

function give(method: string, pesos: string): void {
  const field = document.querySelector<HTMLInputElement>(`[data-payment-method="${method}"]`);
  // Sets the value without an input event, so nothing that listens for typing runs. A method
  // without a row is passed over silently.
  if (field) field.value = pesos;
}

test('the order is sold and over before anything is sent', async () => {
  give('pesos', '3.000');
  const number = currentReceiptNumber();
  let seen: unknown;
  server.fail = () => {
    // Only the state at the first request is kept. By then the stored cart must be empty, the cart
    // in memory too, and the receipt number must have moved on.
    seen ??= [localStorage.getItem(cartStorageKey()), checkout.cart.size, currentReceiptNumber() === number];
    return new TypeError('Failed to fetch');
  };
  await pay();
  expect(seen).toEqual(['[]', 0, false]);
  // 3,000 pesos are 300,000 cents; less the 246,900 due, 53,100 go back as change.
  expect(await sold()).toMatchObject([
    {
      ...{ total_cents: 246_900, cash_paid_cents: 300_000, change_cents: 53_100, received_cents: 246_900 },
      payload: { receipt_number: number, shift_id: openShift.id, paid_amount: '3000.00' },
    },
  ]);
  expect(says('#outageCheckoutMessage')).toBe(
    '已收款 $ 3.000,00，找零 $ 531,00。记录已保存在本机，恢复连接后会自动上传并尝试入账。',
  );
});

/**
 * Half price from the first unit on: the order falls from 246,900 to 123,450 cents while the offer
 * holds.
 */
const half = {
  ...{ id: 'half', type: 'quantity_discount', name: '半价', revision: 1, editable: true, weekdays: [] },
  ...{ starts_on: null, ends_on: null, tiers: [{ quantity: 1, discount_percent: 50 }] },
} satisfies PromotionRule;
/**
 * The seventh of May 2026 is a Thursday, weekday 4. The last second of the offer is 19:59:59, so
 * at 20:00 it is over.
 */
const evening = { weekday: 4, starts_at: '18:00:00', ends_at: '19:59:59' };

// The last two columns are the amount shown before the change and the amount due after it.
test.each<[string, Partial<PromotionRule>, string, Cents, Cents]>([
  ['ends at midnight', { ends_on: '2026-05-07' }, '2026-05-08T00:00', 123_450, 246_900],
  ['begins at midnight', { starts_on: '2026-05-08' }, '2026-05-08T00:00', 246_900, 123_450],
  ['ends at eight', { schedule: [evening] }, '2026-05-07T20:00', 123_450, 246_900],
  ['begins at six', { schedule: [evening] }, '2026-05-07T18:00', 246_900, 123_450],
])('an offer that %s while the customer pays is told before anything is sold', async (_, when, change, told, due) => {
  const line = checkout.cart.get('a');
  if (line) checkout.cart.set('a', { ...line, promotion_rules: [{ ...half, ...when }] });
  const moment = new Date(change).getTime();
  // Only the date is faked, because the sale needs real timers to go on. The clock stands two
  // minutes before the change, and later two minutes after it.
  vi.useFakeTimers({ toFake: ['Date'], now: moment - 120_000 });
  renderCart();
  renderPaymentMethods();
  updatePaymentDifference();
  const amounts = (): string[] => ['#outageTotalAmount', '#outagePaymentTotal', '#outagePaymentSum'].map(says);
  const money = (cents: Cents): string => formatMoney(cents).replace('\u00a0', ' ');
  // The order, the payment dialog and the sum of the amounts entered must agree, before the change
  // and after it.
  expect(amounts()).toEqual(Array(3).fill(money(told)));

  vi.setSystemTime(moment + 120_000);
  await pay();
  // The first try only tells the new amount and puts it everywhere. The second one, with the
  // cashier informed, sells at that price.
  expect(await sold()).toEqual([]);
  expect(says('#outagePaymentMessage')).toContain(`应收从 ${money(told)} 变为 ${money(due)}`);
  expect(amounts()).toEqual(Array(3).fill(money(due)));
  await pay();
  expect(await sold()).toMatchObject([{ total_cents: due, cash_paid_cents: due, change_cents: 0 }]);
});

// 2,468.99 pesos against 2,469.00 due leaves exactly one cent missing, the smallest shortfall
// there is.
test.each<[string, () => void, string]>([
  ['too little money', () => give('pesos', '2.468,99'), '付款不足，还差 $ 0,01'],
  ['no open shift', () => Object.assign(server, { shift: { requires_open_shift: true, shift: null } }), '还没有开班'],
  ['no authorization', () => Object.assign(scopeNow, { lease_valid: false }), '收银授权已失效'],
])('with %s nothing is sold, and the order stays', async (_, change, text) => {
  change();
  await pay();
  expect(says('#outagePaymentMessage')).toContain(text);
  expect([await sold(), checkout.cart.size]).toEqual([[], 1]);
});

test.each([
  ['the shift that the cashier signed in to', 'open', openShift.id],
  ['none when it was closed here', 'closed', null],
] as const)('a sale without a network belongs to %s', async (_, status, shift) => {
  checkout.cashierEntry = { ...signedIn, shift: { ...openShift, status } };
  // With the server failing as well, the shift can come only from what was kept at sign-in. One
  // that is marked closed there gives the receipt no shift.
  checkout.liveAvailable = false;
  server.fail = () => new TypeError('Failed to fetch');
  await pay();
  expect((await sold())[0]?.payload.shift_id).toBe(shift);
});

test('the next customer’s code, scanned while the money is still being taken, is no money, and nobody’s name', async () => {
  startPayments();
  give('pesos', '3.000');
  document.querySelector<HTMLDialogElement>('#outagePaymentDialog')?.showModal();
  // However long the keys take here, the sale waits for the other window.
  const limit = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(new AbortController().signal);
  let letGo = (): void => {};
  const otherWindow = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  // The lock is asked for before the sale starts, and is held until its promise resolves. The sale
  // needs the same lock, so it stands still while the keys below are pressed.
  void navigator.locks.request(`varno-till-order:${checkout.activeCartKey}`, () => otherWindow);
  const sale = pay();

  const scanned = vi.fn();
  document.addEventListener('varno:scan', ({ defaultPrevented }) => scanned(defaultPrevented), { once: true });
  const [cash, customer] = ['#outagePayment-pesos', '#outageFiadoCustomer'].map((selector) =>
    element<HTMLInputElement>(selector),
  );
  for (const field of [customer, cash]) {
    field?.focus();
    await userEvent.keyboard('7790 ');
    // As a phone's keyboard writes, and no page can refuse.
    await cdp().send('Input.imeSetComposition', { text: '77', selectionStart: 2, selectionEnd: 2 });
  }
  // Neither the keys nor the composed text have changed anything: the cash is as entered and the
  // name is still empty.
  expect([cash?.value, customer?.value]).toEqual(['3.000', '']);
  // A scanner's event sent from the name field must reach the document without its default
  // prevented, or the code would have been taken as a name.
  customer?.dispatchEvent(new CustomEvent('varno:scan', { bubbles: true, cancelable: true, detail: '7790000000011' }));
  expect(scanned).toHaveBeenCalledWith(false);

  letGo();
  await sale;
  limit.mockRestore();
  expect(await sold()).toMatchObject([{ cash_paid_cents: 300_000 }]);
  // The field is locked only for the length of the sale; the next customer's cash can be typed
  // again.
  expect(cash?.readOnly).toBe(false);
});

// The order costs 2,469 pesos. The second row therefore gives 200,000.01 back, one cent over the
// limit. In the third the whole amount goes on credit, under a name that is the barcode of a known
// product.
test.each([
  ['a whole barcode', [['pesos', '99.999.999.999']], '找零 $ 99.999.997.530,00'],
  ['more change than ten of the largest notes', [['pesos', '202.469,01']], '找零 $ 200.000,01'],
  [
    'an article’s code as the customer’s name',
    [
      ['pesos', ''],
      ['fiado', '2.469'],
    ],
    'YERBA',
  ],
])('%s is asked about before it is taken for a payment', async (_, amounts, told) => {
  element<HTMLDialogElement>('#outagePaymentDialog').showModal();
  checkout.products = new Map([['7790000000011', { barcode: '7790000000011', name: 'YERBA' } as never]]);
  element<HTMLInputElement>('#outageFiadoCustomer').value = '7790000000011';
  for (const [method = '', pesos = ''] of amounts) give(method, pesos);
  // The first question is refused and later ones are accepted, so the same order first stays in
  // the cart and is then sold.
  const confirm = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  provide({ showVarnoConfirm: confirm });
  await pay();
  const { message, focusCancel } = confirm.mock.lastCall?.[0] ?? {};
  // The question names the doubtful amount or article, and starts with the focus on cancelling, so
  // that a hasty Enter doesn't confirm it.
  expect([message?.replaceAll('\u00a0', ' '), focusCancel]).toEqual([expect.stringContaining(told), true]);
  expect([await sold(), checkout.cart.size]).toEqual([[], 1]);
  await pay();
  expect(await sold()).toHaveLength(1);
});

test('ten of the largest notes may come back without a question', async () => {
  const confirm = vi.fn();
  provide({ showVarnoConfirm: confirm });
  // 202,469 less 2,469 is 200,000 pesos exactly: the limit itself still passes.
  give('pesos', '202.469');
  await pay();
  expect([confirm.mock.calls, (await sold()).length]).toEqual([[], 1]);
});

test('whoever confirms before there are ways to pay sees the amount first', async () => {
  const { paymentPolicy } = checkout;
  // Without a policy and without rows the cashier has seen no amount to agree to.
  checkout.paymentPolicy = null;
  element('#outagePaymentMethods').replaceChildren();
  // “重新读取付款设置” was pressed before, and is answered first.
  const api = (path: string, options: object): Promise<unknown> => {
    // The policy and the rows appear while the first payment is already under way. That try must
    // not sell, and the second one takes the amount that the new rows propose.
    checkout.paymentPolicy = paymentPolicy;
    renderPaymentMethods();
    return server.api(path, options);
  };
  provide({ api: api as never });
  await pay();
  expect(await sold()).toEqual([]);
  await pay();
  expect(await sold()).toMatchObject([{ cash_paid_cents: 246_900 }]);
});

test('what the shop takes is asked again unless it has just been said', async () => {
  const { api } = server;
  let asked = 0;
  provide({
    api: ((path: string, options: object) => {
      if (path.startsWith(checkoutPaths.paymentPolicy)) asked += 1;
      return api(path, options);
    }) as never,
  });
  // A sale empties the cart, so its lines are kept here to ring up the same order once more.
  const line = [...checkout.cart.values()];
  await pay();
  expect([asked, (await sold()).length]).toEqual([0, 1]);
  for (const one of line) checkout.cart.set(one.id, one);
  renderCart();
  // Six seconds on, the policy read before the test no longer counts as fresh. The first sale
  // asked nothing, the second asks once.
  const later = performance.now() + 6000;
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => later);
  await pay();
  clock.mockRestore();
  expect([asked, (await sold()).length]).toEqual([1, 2]);
});

test('a sale that waits for its shift says what that waits for', async () => {
  // The refusal concerns the cashier's shift and not the sale: the receipt is stored all the same,
  // stays pending, and the message gives the reason.
  const syncPending = vi.fn().mockRejectedValue(refusal(409, '这位收银员已在另一台设备开班（Caja 2）'));
  window.VarnoCashierOffline = {
    syncPending,
    current: async () => null,
  } as Partial<OfflineCashiers> as OfflineCashiers;
  await pay();
  // Removed again, as a global would otherwise stay for the tests that follow.
  delete window.VarnoCashierOffline;
  expect(says('#outageCheckoutMessage')).toContain('还不能上传：这位收银员已在另一台设备开班（Caja 2）');
  expect(await sold()).toMatchObject([{ status: 'pending' }]);
});

test('news of an earlier sale never cover the change of the present one', async () => {
  const line = [...checkout.cart.values()];
  let answer = (): void => {};
  const slow = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const { api } = server;
  provide({
    api: (async (path: string, options: object) => {
      // Holds back requests for receipts as long as the server has been asked nothing, which
      // leaves the first sale waiting for its upload.
      if (path.startsWith(checkoutPaths.receipts) && server.asked.length === 0) await slow;
      return api(path, options);
    }) as never,
  });
  give('pesos', '3.000');
  const first = pay();
  // The first sale is over for the cashier once the cart is empty and the payment is no longer
  // being stored, although its upload still hangs.
  await vi.waitFor(() => expect(checkout.cart.size).toBe(0));
  await vi.waitFor(() => expect(checkout.paymentCommitting).toBe(false));
  for (const one of line) checkout.cart.set(one.id, one);
  renderCart();
  give('pesos', '5.000');
  const second = pay();
  // 5,000 less 2,469 gives 2,531 pesos of change; the first sale gave 531, so the two messages
  // can't be mistaken for each other.
  await vi.waitFor(() => expect(says('#outageCheckoutMessage')).toContain('找零 $ 2.531,00'));
  answer();
  await Promise.all([first, second]);
  // The first sale's upload has now ended as well, and its news must not have replaced the second
  // sale's change.
  expect(says('#outageCheckoutMessage')).toContain('找零 $ 2.531,00');
});

test.each([
  ['other rights', ['checkout_sale', 'view_sales'], 1],
  ['no right to sell any more', ['view_sales'], 0],
])('a cashier who is given %s while the payment is being stored sells %s', async (_, permissions, sales) => {
  const { api } = server;
  let asked = 0;
  // So that the shop is asked once more.
  checkout.paymentPolicy = null;
  provide({
    api: (async (path: string, options: object) => {
      const reply = await api(path, options);
      asked += 1;
      // The rights change once the first answer is there but before the sale receives it, so the
      // payment goes on under a new authorization.
      if (asked === 1) Object.assign(scopeNow, { permission_version: 'rights-2', lease_id: 'lease-2', permissions });
      return reply;
    }) as never,
  });
  await pay();
  // Whoever may still sell has one receipt and an empty cart; whoever may not has no receipt and
  // keeps the order.
  expect([(await sold()).length, checkout.cart.size]).toEqual([sales, 1 - sales]);
});

test('without a network, the shop on this very computer gets its sales at once; elsewhere they wait for the oldest', async () => {
  const isOnLine = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  const order = [...checkout.cart.values()];
  const sellAgain = async (): Promise<void> => {
    for (const one of order) checkout.cart.set(one.id, one);
    renderCart();
    await pay();
  };
  // Sorted, because the order in which the store returns receipts doesn't matter here.
  const statuses = async (): Promise<string[]> => (await sold()).map(({ status }) => status).sort();
  await sellAgain();
  expect(await statuses()).toEqual(['uploaded']);
  server.fail = () => new TypeError('Failed to fetch');
  await sellAgain();
  // The server answers again, yet the third sale isn't sent on its own: the second is still
  // pending before it, so both wait.
  server.fail = () => undefined;
  await sellAgain();
  expect(await statuses()).toEqual(['pending', 'pending', 'uploaded']);
  isOnLine.mockRestore();
});
