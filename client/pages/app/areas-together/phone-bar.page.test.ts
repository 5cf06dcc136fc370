/*
 * Works the bar of save keys that the phone shows with the product editor: which key prints where,
 * when the scanner opens again, and whether a label is queued for its printer. The printer and the
 * handheld are read from printerState and isHandheld whenever the bar asks, so a test changes the
 * variable and lets the faked clock run until the bar notices. The host and the form must be there
 * before startPhoneBar is called.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { services } from '../../../core/services';
import { state } from '../../../core/state';
import { field, fill, openForm } from '../../../editor/form-under-test';
import type { PrinterConnectionState } from '../../../label-print/services';
import { startPhoneBar } from '../../../saving/phone-bar/start';
import { element, pretendHost } from '../../../ui/page-under-test';

const barcode = '7790000000017';
const key = (id: string) => element<HTMLButtonElement>(`#${id}`);
const none = () => key('savePrintContinueScan');
const computer = () => key('saveAndQueuePosProduct');
const bluetooth = () => key('saveBluetoothPosProduct');
const actions = () => {
  if (!window.VarnoAndroidProductActions) throw new Error('The phone has no bar.');
  return window.VarnoAndroidProductActions;
};

const savePosProduct = vi.fn(async () => undefined);
const openBarcodeScanner = vi.fn(async () => true);
let printerState: PrinterConnectionState;
let isHandheld: boolean;
let said: string[];

beforeEach(() => {
  // Faked before the bar starts, so that its waiting and its repeated questions to the printer run
  // on the test's clock.
  vi.useFakeTimers();
  localStorage.clear();
  vi.clearAllMocks();
  pretendHost('VarnoAndroid/3.0');
  printerState = { connected: false };
  isHandheld = false;
  vi.stubGlobal('VarnoSunmiHandheld', { enabled: () => isHandheld });
  vi.stubGlobal('VarnoLabelPrinting', {
    editorConnection: async () => printerState,
    prepareEditorPrint: async () => true,
  });
  said = openForm('edit', { posProductMetadataCacheKey: () => 'shop', savePosProduct, openBarcodeScanner }).said;
  startPhoneBar();
});
afterEach(() => {
  // Tells the bar that its page is leaving while the faked timers and globals are still in place.
  window.dispatchEvent(new Event('pagehide'));
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('each key says what becomes of the label, and a save goes on to the next code', async () => {
  const asked = { staging: false, immediate: false, blocked: false };
  expect(actions().resolve(none())).toEqual({ ...asked, target: 'none', continueScanning: false });
  // Turns on the switch, so the same kind of key now answers with continueScanning true.
  key('mobileContinueScan').click();
  const action = actions().resolve(computer());
  expect(action).toEqual({ ...asked, target: 'computer', continueScanning: true });
  // A key that saves nothing has no action.
  expect(actions().resolve(key('cancelPosProductEditor'))).toBeNull();
  element<HTMLDialogElement>('#posProductEditor').close();
  services.reopenScannerAfterDeferredSave();
  // A changed token means that a product began to load after the scanner was asked for. The
  // scanner then stays shut, or it would cover that product.
  state.posProductLoadToken = 5;
  await vi.advanceTimersByTimeAsync(200);
  expect(openBarcodeScanner).not.toHaveBeenCalled();
  // Asked again with the token left alone, the scanner opens within the 200 ms.
  services.reopenScannerAfterDeferredSave();
  await vi.advanceTimersByTimeAsync(200);
  expect(openBarcodeScanner).toHaveBeenCalledOnce();
  // On the handheld the answer is false although the switch is still on.
  isHandheld = true;
  expect(actions().resolve(computer())?.continueScanning).toBe(false);
});

test('a label printer has its key while it is connected, and keeps nobody from saving', async () => {
  const mainKey = () => document.querySelector('.mobile-product-actions .main');
  expect([bluetooth().hidden, none().disabled, computer().disabled]).toEqual([true, false, false]);
  expect(mainKey()).toBe(computer());
  printerState = { connected: true, phase: 'connected' };
  // No event announces the printer; the bar finds it by asking again within these two seconds.
  await vi.advanceTimersByTimeAsync(2000);
  expect(mainKey()).toBe(bluetooth());
  expect([bluetooth().hidden, actions().resolve(bluetooth())?.blocked]).toEqual([false, false]);
  bluetooth().click();
  expect(savePosProduct).toHaveBeenCalledWith(bluetooth());
  // The new product is already queued with the computer as its target, so sync leaves only that
  // key usable.
  element('#posProductEditForm').dataset.queuedCreateTarget = 'computer';
  actions().sync();
  expect([none().disabled, bluetooth().disabled, computer().disabled]).toEqual([true, true, false]);
});

// A label is queued only when it surely wasn't printed: the print didn't begin, or was never
// tried. If the outcome is unknown, as with the rejected promise, queueing could bring out a
// second label.
test.each([
  ['came out while its product was being saved', true, async () => true, false],
  ['may have come out', true, () => Promise.reject(new Error('请核对纸张')), false],
  ['the phone didn’t begin, its screen being dark', true, async () => false, true],
  ['the phone can’t draw', false, async () => false, true],
])('whether a label that %s waits for its printer', async (_, immediate, saved, waits) => {
  const enqueue = vi.fn(async () => null);
  vi.stubGlobal('VarnoImmediateProductPrint', { available: () => false, has: () => !waits, saved });
  vi.stubGlobal('VarnoStagedPrintOutbox', { enqueue, resume: () => {} });
  const target = 'bluetooth' as const;
  const label = { id: 'single-1', identity: 'ana', barcode, gid: 7, savedProductVersion: 'v2', target };
  await actions().complete({ target, immediate }, label);
  await vi.waitFor(() => expect(enqueue.mock.calls).toEqual(waits ? [[label]] : []));
});

test.each([
  ['saves once the printer is there', false, 1],
  ['asks again when something was typed meanwhile', true, 0],
])('the handheld %s', async (_, isTyping, saves) => {
  isHandheld = true;
  // The bar has already started, so it has to be told that the handheld's state changed.
  window.dispatchEvent(new Event('varno-sunmi-handheld-change'));
  bluetooth().click();
  // One second without a printer: the save is still held back, and the key is disabled so that it
  // can't be pressed twice.
  await vi.advanceTimersByTimeAsync(1000);
  expect([savePosProduct.mock.calls.length, bluetooth().disabled]).toEqual([0, true]);
  // Typed during the wait. The press was meant for the earlier content, so the printer's arrival
  // no longer saves by itself.
  if (isTyping) fill('retail_price', '900');
  printerState = { connected: true };
  await vi.advanceTimersByTimeAsync(3000);
  expect([savePosProduct.mock.calls.length, bluetooth().disabled]).toEqual([saves, false]);
  if (isTyping) expect(said.at(-1)).toBe('商品内容已修改，请重新点击打印保存。');
});

test('a printer that never comes ends the wait with a word, and nothing is saved', async () => {
  isHandheld = true;
  window.dispatchEvent(new Event('varno-sunmi-handheld-change'));
  bluetooth().click();
  // Longer than the bar is willing to wait. The key must be usable again afterwards, or the user
  // couldn't retry.
  await vi.advanceTimersByTimeAsync(21_000);
  expect(said.at(-1)).toBe('打印机重连未完成，请检查打印机和蓝牙后重试。');
  expect([savePosProduct.mock.calls.length, bluetooth().disabled]).toEqual([0, false]);
});

test('the switch outlives the page and leaves the cursor in its field', () => {
  const control = key('mobileContinueScan');
  field('retail_price').focus();
  // Pressing a button normally takes the focus from the field. Preventing the default of
  // pointerdown leaves it there, and the click still works the switch.
  const press = new PointerEvent('pointerdown', { bubbles: true, cancelable: true, button: 0 });
  control.dispatchEvent(press);
  control.click();
  expect([press.defaultPrevented, control.ariaChecked]).toEqual([true, 'true']);
  expect(localStorage.getItem('varno-product-continue-scan-v1')).toBe('true');
});
