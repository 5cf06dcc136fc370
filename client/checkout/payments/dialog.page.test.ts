/*
 * Drives the payment dialog in a real browser page, with keyboard and clicks, and reads back what
 * the cashier would see. The page is opened once and kept, as are the shared `checkout` state and
 * `scopeNow`, so the setup before each test closes the dialog, resets the flags and puts one order
 * of 48.306,30 in the cart. The shop is a mocked `api` that answers with a payment policy; a test
 * that needs another answer queues it before opening the dialog. Tests that change `scopeNow` have
 * to put it back themselves.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { PaymentMethod } from '../../../contract/checkout';
import type { PromotionRule } from '../../../contract/promotions';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { renderCart } from '../cart/drawing';
import { followOrder } from '../cart/present-order';
import { policyTaking } from '../payment-methods/policy-under-test';

import { checkout } from '../state';
import { openTillPage, scopeNow } from '../till-under-test';
import { openPaymentDialog } from './dialog';
import { startPayments } from './start';
import { collectPayments } from './typed-payments';

const api = vi.fn();
/**
 * Prevents the form's default action, so that Enter doesn't make the browser leave the page.
 */
const submitted = vi.fn((event: Event) => event.preventDefault());
const dialog = (): HTMLDialogElement => element('#outagePaymentDialog');
const field = (method: PaymentMethod): HTMLInputElement => element(`[data-payment-method="${method}"]`);
/**
 * Gives the label, the amount and the message, in that order; tests pick them by index. Each white
 * space, non-breaking ones included, becomes a plain space so that the expected texts can be typed
 * normally.
 */
const shown = (): string[] =>
  ['#outagePaymentDifferenceLabel', '#outageChangeAmount', '#outagePaymentMessage'].map((selector) =>
    (element(selector).textContent ?? '').replace(/\s/g, ' ').trim(),
  );

function order(cents: number): void {
  const line = {
    id: 'a',
    barcode: '',
    name: 'Yerba',
    specification: '',
    unit: '',
    source: 'manual',
    scale_barcode: '',
  };
  // The same key each time, so a second call replaces the line instead of adding one.
  checkout.cart.set('a', { ...line, unit_price_cents: cents, quantity: 1, promotion_rules: [] });
}

beforeAll(() => {
  openTillPage();
  startPayments();
  element('#outagePaymentForm').addEventListener('submit', submitted);
});
beforeEach(() => {
  // A test may end with the dialog open, and the page outlives it.
  if (dialog().open) dialog().close();
  provide({ api });
  // The reset also drops answers that an earlier test queued and didn't use.
  api.mockReset().mockResolvedValue(policyTaking());
  submitted.mockClear();
  // The test of a sale being stored leaves `paymentCommitting` set, and one of the unpaid cases
  // leaves `deletionBusy` set.
  Object.assign(checkout, { paymentCommitting: false, deletionBusy: false, activeScopeKey: '' });
  followOrder();
  const till = element<HTMLDialogElement>('#outageCheckoutDialog');
  if (!till.open) till.showModal();
  order(4_830_630);
});

test('by keyboard: the cash is typed over the total, and Enter takes the money', async () => {
  await openPaymentDialog();
  expect([document.activeElement, field('pesos').value, ...shown()]).toEqual([
    field('pesos'),
    '48.306,30',
    '已付清',
    '$ 0,00',
    '',
  ]);
  // Nothing is cleared first: the suggested total has to be replaced by the first key. 50.000,00
  // less 48.306,30 leaves 1.693,70 of change.
  await userEvent.keyboard('50000{Enter}');
  expect([field('pesos').value, ...shown()]).toEqual(['50.000', '找零', '$ 1.693,70', '']);
  expect(submitted).toHaveBeenCalledTimes(1);
  await userEvent.keyboard('{Escape}');
  expect(dialog().open).toBe(false);
});

test('the cash follows the other payments until the cashier types it', async () => {
  await openPaymentDialog();
  await userEvent.fill(field('qr'), '20000');
  // 48.306,30 less 20.000 by qr; the cash was still the till's own suggestion, so it moves.
  expect([field('pesos').value, shown()[0]]).toEqual(['28.306,30', '已付清']);
  await userEvent.fill(field('pesos'), '30000');
  await userEvent.fill(field('qr'), '10000,50');
  // The typed 30.000 stays put now. With 10.000,50 by qr that makes 40.000,50, and 8.305,80 is
  // missing.
  expect([field('pesos').value, ...shown()]).toEqual(['30.000', '还差', '$ 8.305,80', '付款合计还差 $ 8.305,80']);
});

test('one press pays everything another way: the space bar, or the name', async () => {
  await openPaymentDialog();
  field('transfer').focus();
  await userEvent.keyboard(' ');
  // The suggested cash gives way, so the whole total goes to the transfer and the cash is blank.
  expect([field('transfer').value, field('pesos').value, shown()[0]]).toEqual(['48.306,30', '', '已付清']);
  element('[data-method="transfer"] label').click();
  expect(document.activeElement).toBe(field('transfer'));
  await userEvent.fill(field('pesos'), '50000');
  // Cash and transfer already cover more than the total, so nothing is missing. The press then
  // clears the other fields and moves everything to qr.
  element('[data-method="qr"] label').click();
  expect([field('qr').value, field('pesos').value, field('transfer').value]).toEqual(['48.306,30', '', '']);
  await userEvent.fill(field('qr'), '20000');
  // After such a press the blank cash counts as a suggestion again and follows the rest.
  expect(field('pesos').value).toBe('28.306,30');
  element('[data-method="qr"] label').click();
  element('[data-method="fiado"] label').click();
  // Credit needs a name, so the focus goes to the customer field, and no amount is shown until one
  // is typed.
  expect([field('fiado').value, document.activeElement?.id, shown()[1]]).toEqual([
    '48.306,30',
    'outageFiadoCustomer',
    '—',
  ]);
  await userEvent.keyboard('王阿姨');
  expect(shown()).toEqual(['已付清', '$ 0,00', '赊账 $ 48.306,30 记在顾客名下']);
});

test('dollars count at the rate that is typed', async () => {
  await openPaymentDialog();
  await userEvent.fill(field('dollars'), '10');
  // Without a rate the dollars have no value in pesos, so the cashier is asked for it.
  expect(shown()[2]).toContain('汇率');
  await userEvent.click(element('#outageDollarRate'));
  await userEvent.keyboard('1.050,5');
  // 10 dollars at 1.050,5 are 10.505,00 pesos, which leaves 37.801,30 for the cash.
  expect([field('pesos').value, shown()[0]]).toEqual(['37.801,30', '已付清']);
  expect(collectPayments()).toMatchObject({
    payments: [{ method: 'pesos' }, { amount_minor: 1000, exchange_rate: '1050.5', equivalent_cents: 1_050_500 }],
  });
});

test('an offer that ended while the order stood on the screen is told as the payment opens', async () => {
  const offer: PromotionRule = {
    ...{ id: 'half', type: 'quantity_discount', name: '半价', revision: 1, editable: true, weekdays: [] },
    ...{ starts_on: null, ends_on: '2026-05-07', tiers: [{ quantity: 1, discount_percent: 50 }] },
  };
  const line = checkout.cart.get('a');
  if (line) line.promotion_rules = [offer];
  // Only the date is faked; timers keep running, so that the dialog's waiting still ends. The
  // month counts from zero: 4 is May, the last day of the offer.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 4, 7, 23, 58) });
  // Draws the cart while the offer holds, at half of 48.306,30, which is 24.153,15. The clock then
  // passes midnight without another drawing.
  renderCart();
  vi.setSystemTime(new Date(2026, 4, 8, 0, 2));
  await openPaymentDialog();
  vi.useRealTimers();
  expect([field('pesos').value, element('#outageTotalAmount').textContent, shown()[2]]).toEqual([
    '48.306,30',
    expect.stringContaining('48.306,30'),
    expect.stringContaining('应收从 $ 24.153,15 变为 $ 48.306,30'),
  ]);
});

test('only what the shop takes is offered; with nothing to take the cashier reads why', async () => {
  api.mockResolvedValueOnce(policyTaking(['qr', 'pesos']));
  await openPaymentDialog();
  const rows = [...document.querySelectorAll<HTMLElement>('.outage-method-row')].map(({ dataset }) => dataset.method);
  // The rows follow the till's order, not the one in which the methods were named above.
  expect(rows).toEqual(['pesos', 'qr']);
  dialog().close();
  api.mockResolvedValueOnce(policyTaking([]));
  await openPaymentDialog();
  expect([element('#outagePaymentMethods').textContent, shown()[0]]).toEqual([
    expect.stringContaining('没有启用任何付款方式'),
    '还差',
  ]);
});

test('an authorization that is renewed meanwhile doesn’t swallow the press', async () => {
  const renewed = { ...scopeNow, lease_id: 'lease-2' };
  // The lease changes while the first request is under way, so its answer belongs to an
  // authorization that is no longer the present one.
  api.mockImplementationOnce(async () => {
    Object.assign(scopeNow, renewed);
    return policyTaking();
  });
  // Built before the lease changes, so the new lease has to be written into the policy; a policy
  // for another lease is refused.
  api.mockResolvedValue(policyTaking([], { scope: { ...policyTaking().scope, lease_id: 'lease-2' } }));
  await openPaymentDialog();
  // `scopeNow` is shared and the setup doesn't reset it; later tests expect the first lease.
  scopeNow.lease_id = 'lease-1';
  expect(dialog().open).toBe(true);
});

test('without a policy nobody pays, until it has been read', async () => {
  // A 403 is the shop's refusal, so a copy of the policy that an earlier test left on the device
  // isn't used either. A mere connection failure could fall back to it.
  api.mockRejectedValueOnce(Object.assign(new Error('no'), { status: 403 }));
  await openPaymentDialog();
  expect([document.querySelector('[data-payment-method]'), collectPayments().valid]).toEqual([null, false]);
  element('#outagePaymentMethods button').click();
  await vi.waitFor(() => expect(field('pesos').value).toBe('48.306,30'));
  expect(shown()[0]).toBe('已付清');
});

test('a till whose authorization was lost gets another one, and the customer pays', async () => {
  // Copied before the scope is emptied below, since `scopeNow` itself is changed in place.
  const authorized = { ...scopeNow };
  // The first request for an authorization fails as fetch does without a network; the one after
  // the button is pressed restores the scope.
  const ask = vi.fn().mockRejectedValueOnce(new TypeError('Failed to fetch'));
  provide({
    mobilePostingAuthorization: ask.mockImplementation(async () => Object.assign(scopeNow, authorized)),
  });
  Object.assign(scopeNow, { lease_valid: false, lease_id: '', permissions: [] });
  await openPaymentDialog();
  expect(element('#outagePaymentMethods').textContent).toContain('收银授权已失效');
  element('#outagePaymentMethods button').click();
  await vi.waitFor(() => expect(field('pesos').value).toBe('48.306,30'));
});

test('while the sale is being stored the dialog stays', async () => {
  await openPaymentDialog();
  // Set by hand in place of a real sale; both ways of closing must then be ignored.
  checkout.paymentCommitting = true;
  element('#closeOutagePayment').click();
  await userEvent.keyboard('{Escape}');
  expect([dialog().open, shown()[2]]).toEqual([true, '正在保存这笔收款，请稍候…']);
});

test.each<[string, string, () => void]>([
  ['an order that costs nothing', '不需要收款', () => order(0)],
  ['an empty order', '', () => checkout.cart.clear()],
  ['an order that is being changed', '', () => Object.assign(checkout, { deletionBusy: true })],
  [
    'a till that was left meanwhile',
    '',
    () =>
      api.mockImplementation(async () => {
        // Happens while the policy is being read, so the opening finds on its return that it is no
        // longer wanted.
        checkout.paymentOpeningTask = null;
        return policyTaking();
      }),
  ],
])('%s isn’t paid', async (_, message, arrange) => {
  element('#outageCheckoutMessage').textContent = '';
  arrange();
  await openPaymentDialog();
  expect([dialog().open, element('#outageCheckoutMessage').textContent]).toEqual([
    false,
    expect.stringContaining(message),
  ]);
});

test('the dialog keeps clear of the keyboard, and gives up its places when little is left', async () => {
  await openPaymentDialog();
  // The limit lies between the two: 300 is compact, 301 is not. Each time 8 pixels are kept free,
  // which gives 293 and 292.
  for (const [height, isCompact] of [
    [301, false],
    [300, true],
  ] as const) {
    vi.spyOn(window.visualViewport as VisualViewport, 'height', 'get').mockReturnValue(height);
    // Faking the height fires no event, so it is sent by hand; the dialog must adapt at once, as
    // nothing waits before the check.
    window.dispatchEvent(new Event('resize'));
    expect([dialog().classList.contains('outage-payment-compact'), dialog().style.cssText]).toEqual([
      isCompact,
      expect.stringContaining(`max-height: ${height - 8}px`),
    ]);
  }
  vi.restoreAllMocks();
});
