/*
 * Runs the shift panel in a real page built from the till's markup, with the shop's answers played
 * by mocks. A test queues answers, calls loadShiftContext or presses a form's button, then
 * compares what the page shows with the shared checkout state. The page and its listeners are set
 * up once; mocks, state and form are reset before each test. Receipts written with changeReceipt
 * aren't reset, so the tests that use r1 set its status themselves.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { checkoutPaths, type ShiftContext } from '../../../contract/checkout';
import { ApiError } from '../../core/requests/error';
import type { ApiOptions } from '../../core/requests/options';
import { received } from '../../core/requests/received-under-test';
import type { Services } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { changeReceipt } from '../ledger/receipt-store';
import type { CheckoutReceipt, OfflineCashiers } from '../services';
import { checkout } from '../state';
import { openShift, openTillPage, scopeNow, signedIn } from '../till-under-test';
import { enterShift } from './changing';
import { loadShiftContext } from './shift-context';
import { startShifts } from './start';

/**
 * Gets the path and the body of each request that isn't about receipts; tests queue its answers in
 * the order in which the panel asks.
 */
const reply = vi.fn<(path: string, body: unknown) => unknown>();
/**
 * Neither 401 nor 403, so loadShiftContext falls back to what this device knows.
 */
const noAnswer = new ApiError(500, { message: '没有连上' });
/** Apart from the others: the till also sends its sales on the side, whenever it likes. */
const receiptsReply = vi.fn<() => unknown>();
/**
 * A receipts request would otherwise use up an answer queued for the shift and upset the counted
 * calls.
 */
const api = (async (path: string, options?: ApiOptions) =>
  path.startsWith(checkoutPaths.receipts) ? receiptsReply() : reply(path, received(options?.json))) as Services['api'];
/**
 * The cashier's answer to the confirmation. It isn't reset between tests, so a test that counts
 * its calls has to reset it first.
 */
const mayClose = vi.fn<() => Promise<boolean>>();
/**
 * Amounts are shown with no-break spaces; they become plain ones so that '$ 250,00' can be
 * compared.
 */
const text = (id: string): string => element(`#${id}`).textContent?.replaceAll('\u00a0', ' ') ?? '';
const counted = () => element<HTMLInputElement>('[name="counted_cash"]');
const press = (form: string): void => element(`#${form} button`).click();

/**
 * The shop's answer when no shift is open; its register number 12 is what the opening form then
 * offers.
 */
const none: ShiftContext = {
  requires_open_shift: true,
  resource: { id: 'shop-1' },
  store_id: 'store-1',
  user_id: 'ana',
  staff: { register_code: '12', operator_code: '7', cashier_code: '7' },
  shift: null,
};
/**
 * The opening cash of 100_000 cents is added to these sales: withCash(25_000) makes the panel
 * expect 1.250,00.
 */
const withCash = (cents: number): ShiftContext => ({
  ...none,
  shift: {
    ...openShift,
    current_cash_sales_cents: cents,
    cash_sales_cents: cents,
    other_received_cents: 0,
    fiado_cents: 0,
    receipt_count: 1,
    payment_method_totals: { pesos: { equivalent_cents: cents }, dollars: { equivalent_cents: 1, amount_minor: 1250 } },
  },
});

beforeAll(() => {
  // The page has to stand before startShifts, which binds listeners to the forms it finds; a
  // second call would submit each form twice.
  openTillPage({ api, showVarnoConfirm: mayClose });
  startShifts();
});
beforeEach(() => {
  // Also drops answers that an earlier test queued and didn't use.
  reply.mockReset();
  receiptsReply.mockReset().mockRejectedValue(noAnswer);
  // With no context yet, the signed-in shift tells loadShiftContext whose unsent sales to look for
  // before it asks.
  Object.assign(checkout, { shiftContext: null, cashierEntry: signedIn });
  element<HTMLFormElement>('#outageShiftCloseForm').reset();
  // Sales kept on this device are added only while this dialog is open.
  element<HTMLDialogElement>('#outageSettingsDialog').open = true;
  element<HTMLDetailsElement>('#outageShiftSettings').open = true;
});

test('the expected cash follows the sales until the cashier has typed what he counted', async () => {
  reply.mockResolvedValueOnce(withCash(0)).mockResolvedValueOnce(withCash(25_000)).mockResolvedValue(withCash(90_000));
  await loadShiftContext();
  expect(counted().value).toBe('1.000,00');
  // The phone app writes it like this while the field has the cursor.
  counted().focus();
  // Still the same amount, only written differently, so it doesn't count as typed and the next
  // answer replaces it.
  counted().value = '1000,00';
  await loadShiftContext();
  expect([counted().value, text('outageShiftCashSales')]).toEqual(['1.250,00', '$ 250,00']);
  // Real key presses, unlike the assignment above. They must replace the amount shown, not be
  // appended to it, and the third answer, which would make 1.900,00, must leave them alone.
  await userEvent.keyboard('1240');
  await loadShiftContext();
  expect(counted().value).toBe('1240');
  expect(document.querySelectorAll('#outageShiftMethodTotals li').length).toBe(12);
  expect(element('[data-method="dollars"]').textContent).toContain('12,50');
});

test('a counted shift is closed with its difference, and no sale belongs to it any more', async () => {
  // Expected are 1.250,00; counting 1.240,50 leaves 9,50 missing, the -950 cents of the answer
  // below.
  reply.mockResolvedValueOnce(withCash(25_000));
  await loadShiftContext();
  counted().value = '';
  press('outageShiftCloseForm');
  // Checked right after the click, without waiting: an empty count is refused at once, and the
  // only request so far is the one that loaded the shift.
  expect([text('outageShiftMessage'), reply.mock.calls.length]).toEqual([expect.stringContaining('实点的现金'), 1]);
  counted().value = '1.240,50';
  reply.mockResolvedValue({ shift: { difference_cents: -950 } });
  press('outageShiftCloseForm');
  await vi.waitFor(() => expect(text('outageShiftMessage')).toBe('已交班，少了 $ 9,50。'));
  const closing = reply.mock.calls.find(([path]) => path.endsWith('/close'));
  // The count travels as a number of pesos, not of cents: '1.240,50' becomes 1240.5.
  expect(closing).toEqual([`${checkoutPaths.shifts}/shift-1/close`, { counted_cash: 1240.5, notes: '' }]);
  // Both places have to change, because presentShift falls back to the cashier's entry when there
  // is no context.
  expect([checkout.shiftContext?.shift, checkout.cashierEntry?.shift.status]).toEqual([null, 'closed']);
  // Loading again finds no shift, yet the result of the closing must stay readable.
  reply.mockResolvedValue(none);
  await loadShiftContext();
  expect([text('outageShiftMessage'), element('#outageShiftMessage').className]).toEqual([
    expect.stringContaining('少了'),
    'bad',
  ]);
});

test('beside the amount stands that no shift is open, also while the shop can’t be asked, until one is', async () => {
  const isSaid = (): boolean => !element('#outageNoShift').hidden;
  // In this order: the shift is loaded, the closing is accepted, and from then on the shop can't
  // be reached.
  reply.mockResolvedValueOnce(withCash(0)).mockResolvedValueOnce({ shift: {} }).mockRejectedValue(noAnswer);
  await loadShiftContext();
  expect(isSaid()).toBe(false);
  // The field already holds the expected 1.000,00 from loading, so the form can be sent as it is.
  press('outageShiftCloseForm');
  await vi.waitFor(() => expect(isSaid()).toBe(true));
  await loadShiftContext();
  // The context is null, so the sign now depends on the cashier's entry alone, whose shift was
  // closed above.
  expect([checkout.shiftContext, isSaid()]).toEqual([null, true]);
  enterShift(signedIn);
  expect(isSaid()).toBe(false);
});

/**
 * A pending cash sale of 100 cents in shift-1, with the scope fields of the present till, so that
 * unsentOfShift finds it.
 */
function unsentSale(): CheckoutReceipt {
  const { account_key, resource_id, device_id, permission_version, lease_id } = scopeNow;
  return {
    ...{ client_receipt_id: 'r1', store_id: 'store-1', created_at: '2026-05-07T12:00:00.000Z', shift_id: 'shift-1' },
    ...{ account_key, resource_id, device_id, permission_version, lease_id },
    ...{ item_count: 1, total_cents: 100, cash_paid_cents: 100, transfer_paid_cents: 0, status: 'pending' },
    payload: { items: [] },
  } as unknown as CheckoutReceipt;
}

test('while sales of the shift are only on this device, the cashier is asked before its cash is compared', async () => {
  const unsent = unsentSale();
  // Stored before loading: the sale is there both before and after the shop answers, so one answer
  // is enough.
  await changeReceipt('r1', () => unsent);
  reply.mockResolvedValueOnce(withCash(25_000));
  await loadShiftContext();
  // It lies in the drawer.
  expect([counted().value, text('outageShiftReceiptCount')]).toEqual(['1.251,00', '2 笔']);
  reply.mockRejectedValue(noAnswer);
  mayClose.mockResolvedValue(false);
  press('outageShiftCloseForm');
  await vi.waitFor(() => expect(mayClose).toHaveBeenCalled());
  // The button can be pressed again once the attempt is over; only then does the absence of a
  // closing request prove anything.
  await vi.waitFor(() => expect(element<HTMLButtonElement>('#outageShiftCloseForm button').disabled).toBe(false));
  expect(reply.mock.calls.some(([path]) => path.endsWith('/close'))).toBe(false);
  // Stored receipts outlive the test; left pending, this one would add 100 cents to the next shift
  // loaded.
  await changeReceipt('r1', () => ({ ...unsent, status: 'uploaded' }));
});

test('a code that a slow scanner has written where the cash is counted closes no shift without a question', async () => {
  reply.mockResolvedValueOnce(withCash(25_000));
  await loadShiftContext();
  counted().value = '12345678';
  // Forgets the call from the test before, or toHaveBeenCalledOnce would fail.
  mayClose.mockReset().mockResolvedValue(false);
  press('outageShiftCloseForm');
  await vi.waitFor(() => expect(mayClose).toHaveBeenCalledOnce());
  // The question names the amount as it was understood, so that 12345678 is seen to mean
  // 12.345.678,00.
  expect(mayClose).toHaveBeenCalledWith(expect.objectContaining({ title: expect.stringContaining('12.345.678,00') }));
  await vi.waitFor(() => expect(element<HTMLButtonElement>('#outageShiftCloseForm button').disabled).toBe(false));
  expect([counted().value, reply.mock.calls.some(([path]) => path.endsWith('/close'))]).toEqual(['12345678', false]);
});

test('a sale that the shop has, though its answer was lost, lies in the drawer once', async () => {
  await changeReceipt('r1', unsentSale);
  const { device_id } = scopeNow;
  const known = {
    client_receipt_id: 'r1',
    store_id: 'store-1',
    device_id,
    shift_id: 'shift-1',
    posting_status: 'posted',
  };
  // The shop lists r1 as posted, so reconciling takes it off the unsent ones. The list has then
  // changed from one sale to none, and the shift is asked for a second time; hence answers that
  // don't run out.
  receiptsReply.mockReturnValue([known]);
  reply.mockReturnValue(withCash(25_000));
  await loadShiftContext();
  expect([counted().value, text('outageShiftReceiptCount')]).toEqual(['1.250,00', '1 笔']);
});

test('a sale that arrives while the shop answers isn’t missing', async () => {
  await changeReceipt('r1', unsentSale);
  // The sale is uploaded while the first answer is under way, and that answer doesn't count it
  // yet. As r1 is no longer unsent, the shop is asked again and says 25_100; the first answer
  // alone would show 1.250,00.
  reply.mockImplementationOnce(async () => {
    await changeReceipt('r1', () => ({ ...unsentSale(), status: 'uploaded' }));
    return withCash(25_000);
  });
  reply.mockResolvedValue(withCash(25_100));
  await loadShiftContext();
  expect(counted().value).toBe('1.251,00');
});

test('an answer that comes late doesn’t take back a newer one', async () => {
  // Replaced at once, since a promise runs its executor immediately; the test can then choose when
  // the first answer arrives.
  let answerLate = (_: ShiftContext): void => {};
  const late = new Promise<ShiftContext>((resolve) => {
    answerLate = resolve;
  });
  reply.mockReturnValueOnce(late).mockResolvedValue(withCash(25_000));
  const earlier = loadShiftContext();
  // The first load reads the stored sales before it asks. Without waiting, the second load might
  // take the answer that is meant to be late.
  await vi.waitFor(() => expect(reply).toHaveBeenCalledTimes(1));
  await loadShiftContext();
  answerLate(withCash(0));
  await earlier;
  // The late answer would have shown 1.000,00; its reading is older than the one already answered,
  // so it is dropped.
  expect(counted().value).toBe('1.250,00');
});

test('a shift that was opened meanwhile is not taken back by an older answer, and sales belong to it', async () => {
  reply.mockResolvedValueOnce(none);
  await loadShiftContext();
  const register = element<HTMLInputElement>('[name="register_code"]');
  expect([register.value, element('#outageShiftState').className]).toEqual(['12', 'outage-shift-state required']);
  let answerLate = (_: ShiftContext): void => {};
  reply.mockReturnValueOnce(
    new Promise<ShiftContext>((resolve) => {
      answerLate = resolve;
    }),
  );
  const loading = loadShiftContext();
  // One request from the first load and one that now hangs; the answers set below can't reach
  // either.
  await vi.waitFor(() => expect(reply).toHaveBeenCalledTimes(2));
  const id = 'shift-2';
  // Opening posts to the shifts path itself and gets the new shift; other paths get that shift
  // with its takings.
  reply.mockImplementation(async (path) =>
    path === checkoutPaths.shifts
      ? { shift: { ...openShift, id } }
      : { ...none, shift: { ...withCash(77_000).shift, id } },
  );
  press('outageShiftOpenForm');
  await vi.waitFor(() => expect(checkout.shiftContext?.shift?.id).toBe(id));
  // Says that no shift is open, which was true when it was asked. Applied now, it would take
  // shift-2 away.
  answerLate(none);
  await loading;
  expect([checkout.shiftContext?.shift?.id, checkout.cashierEntry?.shift.id]).toEqual([id, id]);
  // The shop is asked once more what the shift has taken.
  await vi.waitFor(() => expect(text('outageShiftCashSales')).toBe('$ 770,00'));
});

test('a shift that was opened here without a network counts until the shop has heard of it', async () => {
  // The mark local_offline is what lets this shift outweigh a shop that answers without one.
  const current = vi.fn<OfflineCashiers['current']>().mockResolvedValue({ ...signedIn, local_offline: true });
  const elsewhere = '这位收银员已在另一台设备开班（Caja 2），请先在那里交班。';
  const syncPending = vi.fn().mockRejectedValue(new ApiError(409, { message: elsewhere }));
  window.VarnoCashierOffline = { current, syncPending } as Partial<OfflineCashiers> as OfflineCashiers;
  reply.mockRejectedValueOnce(new TypeError('Failed to fetch')).mockResolvedValue(none);
  // First the request fails and the device's own shift is shown with a warning; then the shop
  // answers without a shift, and the same one stays because it is still marked as local.
  for (const message of ['现在没有网络', '本班开始于']) {
    await loadShiftContext();
    expect([checkout.shiftContext?.shift?.id, text('outageShiftMessage')]).toEqual([
      openShift.id,
      expect.stringContaining(message),
    ]);
  }
  // It can't be closed as long as the shop won't have it.
  press('outageShiftCloseForm');
  await vi.waitFor(() => expect(text('outageShiftMessage')).toBe(elsewhere));
  // Without the mark the shop is taken to have known the shift, so its answer without one means
  // closed.
  current.mockResolvedValue(signedIn);
  await loadShiftContext();
  expect(checkout.shiftContext?.shift).toBeNull();
  // Tests that expect no shift from this device rely on its absence.
  delete window.VarnoCashierOffline;
});

test('a register number typed while the shop answers stays', async () => {
  reply.mockResolvedValueOnce(none);
  await loadShiftContext();
  const register = element<HTMLInputElement>('[name="register_code"]');
  // The field showed 12 when loading began. It differs when the answer is applied, so 45 is put
  // back after the panel is drawn.
  reply.mockImplementationOnce(async () => {
    register.value = '45';
    return none;
  });
  await loadShiftContext();
  expect(register.value).toBe('45');
});

test.each([
  [403, 'outage-shift-state unavailable', '班次不可用'],
  [500, 'outage-shift-state unavailable', '班次不可用'],
])('without an answer (%d) no form is offered', async (status, className, badge) => {
  // 403 clears the context straight away, 500 only after the device has been asked for a shift of
  // its own; both end without one and must look alike.
  reply.mockRejectedValue(new ApiError(status, { message: '没有读到班次' }));
  await loadShiftContext();
  const state = element('#outageShiftState');
  expect([state.className, state.textContent]).toEqual([className, badge]);
  expect(document.querySelectorAll('.outage-shift-form:not([hidden])').length).toBe(0);
});
