/*
 * Opens and closes the till on a real page, with the sign-in and the notices replaced by mocks.
 * The screen is started once, so the tests share the cart, the scope and the dialogs, and each
 * begins by emptying and closing what the last one left. They act through window.OutageCheckout or
 * the page's own keys, and read the dialogs, the active tab and the checkout state. Much of the
 * clearing up hangs on the dialog's close event, which comes after close() has returned, so a test
 * must wait before it looks at that.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { catalogPaths } from '../../../contract/catalog';
import { startWithPage } from '../../core/later-areas';
import { provide } from '../../core/services';
import { state } from '../../core/state';
import { element, nextFrame } from '../../ui/page-under-test';
import { syncLeftovers } from '../ledger/sync';
import { buildReceiptUpload } from '../selling/upload-body';
import type { CashierEntry } from '../services';
import { setMessage } from '../session/message';
import { checkout } from '../state';
import { openTillPage, scopeNow, signedIn } from '../till-under-test';
import { startScreen } from './start';

const notice = vi.fn();
const signIn = vi.fn<() => Promise<CashierEntry | null>>();
const till = () => window.OutageCheckout;
const isOpen = (id = 'outageCheckoutDialog'): boolean => element<HTMLDialogElement>(`#${id}`).open;
const press = (id: string): void => element(`#${id}`).click();
const line = { id: 'a', barcode: '1', name: 'Yerba', specification: '', unit: '', unit_price_cents: 100 };
const takeProduct = (): void => {
  checkout.cart.set('a', { ...line, quantity: 1, promotion_rules: [], source: 'backup', scale_barcode: '' });
};

beforeAll(() => {
  openTillPage({ notice });
  // Opening moves the active class from one tab to the other and closing moves it back, so it
  // takes two tabs to see this.
  document.body.insertAdjacentHTML(
    'afterbegin',
    '<button class="tab active" data-tab="overview"></button><button class="tab" data-tab="outage"></button>',
  );
  window.VarnoCashierEntry = { open: signIn, paint: () => {} };
  startScreen();
});
beforeEach(async () => {
  localStorage.clear();
  checkout.cart.clear();
  checkout.paymentCommitting = false;
  // Works only after the two resets above: close() refuses while a payment is committing, and asks
  // a question instead when the cart has lines.
  till()?.close();
  await nextFrame();
  // A till that was closed looks for sales to send, and only then at the page below.
  await syncLeftovers();
  // Comes after the waiting above, so that calls made while clearing up don't count in the next
  // test.
  vi.clearAllMocks();
  signIn.mockResolvedValue(signedIn);
  Object.assign(scopeNow, { account_key: 'ana', lease_valid: true });
});

test('whoever signs in gets the till with the cursor in the field for codes, and his tab back when he leaves', async () => {
  expect(await till()?.open()).toBe(true);
  expect(document.activeElement?.id).toBe('outageBarcodeInput');
  expect(element('.tab.active').dataset.tab).toBe('outage');
  // Pressed again it brings the till up to date, without a new sign-in.
  expect([await till()?.open(), signIn.mock.calls.length]).toEqual([true, 1]);
  // The dialog is shut at once, but the former tab returns only with the close event, hence the
  // frame before the next check.
  expect([till()?.close(), isOpen()]).toEqual([true, false]);
  await nextFrame();
  expect(element('.tab.active').dataset.tab).toBe('overview');
});

test('who signs in after another has closed his shift sells in her own from the first sale on', async () => {
  // This is what a closed shift leaves behind. Were it kept, the upload below would find no shift
  // in it.
  checkout.shiftContext = { requires_open_shift: true, shift: null };
  await till()?.open();
  expect(buildReceiptUpload(100, 0).shift_id).toBe(signedIn.shift.id);
  expect(checkout.shiftContext).toBeNull();
});

test('a new authorization that ends the reading of the categories’ keys doesn’t leave the till without them', async () => {
  const api = vi.fn(async (path: string) => {
    if (path !== catalogPaths.shortcuts) throw new Error('没有网络');
    // The authorization changes while the first answer is under way. The second request finds
    // lease-2 and changes nothing, so repeating the reading can succeed.
    if (scopeNow.lease_id === 'lease-1') scopeNow.lease_id = 'lease-2';
    return 'keys';
  });
  provide({ api: api as never });
  // The reading of the keys waits for this area, so it has to be there before the till opens.
  startWithPage('till-keys', () => {});
  const read = vi.fn();
  window.VarnoCategoryShortcuts = {
    parse: () => null,
    parseCheckout: () => null,
    refreshCheckout: async (ask) => read(await ask(catalogPaths.shortcuts)),
  };
  await till()?.open();
  await vi.waitFor(() => expect(read).toHaveBeenCalledWith('keys'));
  // Without this object the later openings skip the reading of keys.
  delete window.VarnoCategoryShortcuts;
});

test('the first code may be under way when the closing of the sign-in is told', async () => {
  await page.viewport(1280, 800);
  await till()?.open();
  const field = element<HTMLInputElement>('#outageBarcodeInput');
  field.value = '7';
  // The cursor stands behind the single digit. A handler that selected the whole field would turn
  // [1, 1] into [0, 1], and the next digit typed would replace the 7.
  field.setSelectionRange(1, 1);
  document.body.insertAdjacentHTML('beforeend', '<dialog id="cashierEntryDialog"></dialog>');
  const dialog = element('#cashierEntryDialog');
  dialog.dispatchEvent(new Event('close'));
  dialog.remove();
  expect([field.selectionStart, field.selectionEnd]).toEqual([1, 1]);
});

test('a name that was looked for gives way to the next code', async () => {
  await page.viewport(1280, 800);
  await till()?.open();
  const field = element<HTMLInputElement>('#outageBarcodeInput');
  field.value = 'yerba';
  const results = element<HTMLDialogElement>('#outageProductSearchDialog');
  results.showModal();
  results.close();
  await nextFrame();
  // Selected text is overwritten by whatever is typed or scanned next, so nobody has to delete the
  // name first.
  expect(document.getSelection()?.toString()).toBe('yerba');
});

// The number is how many notices are expected. Only the missing authorization is explained to the
// user, and that before anyone is asked to sign in; the other two end quietly.
test.each<[string, () => void, number]>([
  ['nobody signs in', () => signIn.mockResolvedValue(null), 0],
  ['the authorization has run out', () => Object.assign(scopeNow, { lease_valid: false }), 1],
  [
    'the account changes during the sign-in',
    () =>
      signIn.mockImplementation(async () => {
        // The sign-in itself succeeds, but askForCashier compares the till before and after it and
        // drops the entry.
        scopeNow.account_key = 'luis';
        return signedIn;
      }),
    0,
  ],
])('when %s, the till stays closed', async (_, prepare, notices) => {
  prepare();
  expect([await till()?.open(), isOpen(), notice.mock.calls.length]).toEqual([false, false, notices]);
  expect(element('.tab.active').dataset.tab).toBe('overview');
});

test.each([{ teamTarget: 'cashiers' }, { salesTarget: 'documents' }] as const)(
  'the page below shows what was sold over it: %o',
  async (shown) => {
    const read = vi.fn(async () => {});
    // Both readers are the same mock, so exactly one call also proves that the report which isn't
    // showing is left alone.
    provide({ loadCashiers: read, loadSalesTarget: read });
    Object.assign(state, shown);
    await till()?.open();
    expect(read).not.toHaveBeenCalled();
    press('returnFromCheckout');
    await vi.waitFor(() => expect(read).toHaveBeenCalledOnce());
    // The state outlives the test, and later closings would read the reports again.
    Object.assign(state, { teamTarget: null, salesTarget: null });
  },
);

test('an order is left only on purpose, and waits for the next opening', async () => {
  await till()?.open();
  takeProduct();
  press('returnFromCheckout');
  // The values are taken in order: the key has left the till open, and close() answers false with
  // the question already showing.
  expect([isOpen(), till()?.close(), isOpen('outageExitConfirmDialog')]).toEqual([true, false, true]);
  press('cancelOutageExit');
  expect([isOpen(), isOpen('outageExitConfirmDialog')]).toEqual([true, false]);
  // Stands for the Escape key, which must lead to the same question as the key for leaving.
  element('#outageCheckoutDialog').dispatchEvent(new Event('cancel', { cancelable: true }));
  press('confirmOutageExit');
  expect([isOpen(), checkout.cart.size]).toEqual([false, 1]);
  await till()?.open();
  expect(checkout.cart.size).toBe(1);
});

test('while a sale is being stored nothing closes the till; a product lookup otherwise does without asking', async () => {
  await till()?.open();
  takeProduct();
  // This flag is looked at before the cart, so close() refuses without even putting the question.
  checkout.paymentCommitting = true;
  expect([till()?.close(), till()?.suspendForProductLookup?.(), till()?.isPaymentBusy?.()]).toEqual([
    false,
    false,
    true,
  ]);
  expect([isOpen(), isOpen('outageExitConfirmDialog')]).toEqual([true, false]);
  checkout.paymentCommitting = false;
  // With the flag gone, the lookup shuts the payment dialog and the till together, though the cart
  // still has its line.
  element<HTMLDialogElement>('#outagePaymentDialog').showModal();
  expect([till()?.suspendForProductLookup?.(), isOpen(), isOpen('outagePaymentDialog')]).toEqual([true, false, false]);
});

test('the line of messages shows the newest, and an error longest', () => {
  vi.useFakeTimers();
  const shown = (): [string | null, string | null] => {
    const message = element('#outageCheckoutMessage');
    return [message.textContent, message.role];
  };
  setMessage('已加入', 'success');
  vi.advanceTimersByTime(7999);
  setMessage(' 没有找到 ', 'error');
  // By now 16998 ms have passed since the first message, whose timer must not have wiped the
  // second. The error itself has stood for 8999 ms and goes at 9000.
  vi.advanceTimersByTime(8999);
  expect(shown()).toEqual(['没有找到', 'alert']);
  vi.advanceTimersByTime(1);
  expect(shown()).toEqual(['', null]);
  setMessage('在找');
  // A blank text clears the line at once, without waiting for a timer.
  setMessage('  ');
  expect(shown()).toEqual(['', null]);
  vi.useRealTimers();
});
