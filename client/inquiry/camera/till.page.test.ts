/*
 * Opens the scanner for the till and feeds it codes one after the other, with
 * window.OutageCheckout mocked to answer for the products. The tests read what the panel then
 * shows and whether the next code is taken. Date and timeouts are faked before the scanner opens,
 * so that its pauses are counted on the test's clock.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { CheckoutLine } from '../../checkout/services';
import { provide, services } from '../../core/services';
import { money } from '../../ui/numbers/amounts';
import { element, pretendHost } from '../../ui/page-under-test';
import { closeScanner, isOpen, openScannerPage, putCameraBack, read } from './scanner-under-test';

/** Screens that take one code after the other: the till, and the workspace for many prices. */

const yerba = { name: '马黛茶', barcode: '7793017017545', unit: 'kg', unit_price_cents: 545_050, quantity: 2 };
const acceptBarcode = vi.fn<(code: string) => Promise<CheckoutLine | null>>();
const isPaymentBusy = vi.fn(() => false);
/**
 * Null stands for a part that can't be seen, an empty string for one that is in view but says
 * nothing; the tests tell the two apart.
 */
const shown = (id: string): string | null => {
  const part = element(`#barcodeScanner${id}`);
  return part.checkVisibility() ? part.textContent : null;
};

beforeAll(openScannerPage);
beforeEach(async () => {
  putCameraBack();
  window.OutageCheckout = { open: async () => true, close: () => true, acceptBarcode, isPaymentBusy };
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], now: 1_000_000 });
  await services.openBarcodeScanner('outage');
});
afterEach(closeScanner);

// The pause starts at 1_000_000 with the first product, so code 13 is refused at once and taken
// 2000 ms later. The price of 545_050 cents has to appear as 5450.50.
test('the till’s product is shown for two seconds, in which no other is taken', async () => {
  acceptBarcode.mockResolvedValue(yerba);
  expect(await read('12')).toBe(true);
  expect([shown('ProductName'), shown('ProductPrice'), shown('ProductQuantity')]).toEqual([
    '马黛茶',
    money(5450.5),
    '数量 2',
  ]);
  expect([await read('13'), shown('SafetyCountdown')]).toEqual([false, '请稍候 2秒']);
  await vi.advanceTimersByTimeAsync(2000);
  // The values are worked out from left to right, so the panel is looked at before the next code
  // changes it.
  expect([shown('ProductName'), shown('SafetyCountdown'), await read('13')]).toEqual([null, '', true]);
});

test('a product that the till doesn’t know is said, and the next one can come at once', async () => {
  acceptBarcode.mockResolvedValue(null);
  await read('7793017017545');
  expect(shown('MissingProduct')).toBe('没有找到这件商品');
  // The clock hasn't moved and the code is the same, yet it is taken: a missing product starts no
  // pause.
  expect(await read('7793017017545')).toBe(true);
  await vi.advanceTimersByTimeAsync(3000);
  expect(shown('MissingProduct')).toBe(null);
});

test('a till that fails once takes the next product', async () => {
  // The failure must reach the caller, and the second read shows that it leaves nothing locked.
  acceptBarcode.mockRejectedValueOnce(new Error('no answer')).mockResolvedValue(yerba);
  await expect(read('12')).rejects.toThrow('no answer');
  expect(await read('12')).toBe(true);
});

test('while the customer pays nothing is added, and the line says so', async () => {
  isPaymentBusy.mockReturnValueOnce(true);
  // True although nothing was added: the code counts as dealt with, and the status line gives the
  // reason.
  expect(await read('12')).toBe(true);
  expect([acceptBarcode.mock.calls.length, shown('Status')]).toEqual([0, expect.stringContaining('正在收款')]);
});

test('the phone offers to create what isn’t found, but not in another shop', async () => {
  pretendHost('VarnoAndroid/1.0');
  // The shop is noted when the error shows and compared when the key is pressed. Shown in "a" and
  // pressed in "b", it only gives a notice and the scanner stays; back in "a" the same key closes
  // it and goes on to the new product.
  let shop = 'a';
  const openNewPosProduct = vi.fn(async () => {});
  const notice = vi.fn();
  provide({
    openNewPosProduct,
    notice,
    posProductMetadataCacheKey: () => shop,
    canCreateProductInSelectedDatabase: () => true,
  });
  services.showBatchScanError('7793017017545');
  const key = (): HTMLElement => element('#barcodeScannerProduct button');
  shop = 'b';
  key().click();
  expect([notice.mock.calls.length, isOpen()]).toEqual([1, true]);
  shop = 'a';
  key().click();
  expect(isOpen()).toBe(false);
  await vi.waitFor(() => expect(openNewPosProduct).toHaveBeenCalledWith('7793017017545'));
  // The step back has been done: it would close what has opened now.
  expect(history.state).toBeNull();
  pretendHost();
});
