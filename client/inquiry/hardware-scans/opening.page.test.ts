/*
 * Follows a scanned code from openSunmiHardwareBarcode to the search, with open dialogs, a running
 * save or a page still connecting in its way. Search, tab change and editor closing are mocks,
 * while the dialogs are real elements that get real cancel events. The tests about waiting use
 * fake timers and move them in steps that match the 250 ms between two looks.
 */
import { afterAll, afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { element, pretendHost } from '../../ui/page-under-test';
import { openTerminal } from '../handheld/handheld-under-test';
import { openInquiry } from '../inquiry-under-test';
import { openSunmiHardwareBarcode } from './opening';

const code = '7793017017545';
const search = vi.fn(async () => {});
/**
 * Stands for suspendForNavigation: true says that the open product could be put away, false would
 * stop the scan.
 */
const put = vi.fn(() => true);
const editor = () => element<HTMLDialogElement>('#posProductEditor');
const box = () => element<HTMLInputElement>('#globalSearchInput');

function showProduct(barcode: string): void {
  // The form carries the mode and the code, by which the opening tells the scanned product from
  // another one.
  editor().innerHTML = `<form id="posProductEditForm" data-mode="edit" data-barcode="${barcode}"><input name="name"></form>`;
  editor().showModal();
}

/**
 * With the default listener the cancel event passes and the dialog may be closed; a listener that
 * prevents it makes the dialog refuse.
 */
function showQuestion(onCancel: (event: Event) => void = () => {}): HTMLDialogElement {
  const dialog = document.createElement('dialog');
  dialog.addEventListener('cancel', onCancel);
  document.body.append(dialog);
  dialog.showModal();
  return dialog;
}

beforeEach(() => {
  search.mockReset().mockResolvedValue();
  put.mockReset().mockReturnValue(true);
  openTerminal();
  // Only false counts as connected; left undefined, the opening would wait before doing anything
  // else.
  state.databaseDetectionPending = false;
  state.dashboard = JSON.parse('{}');
  window.VarnoProductBackgroundSave = JSON.parse('{}');
  Object.assign(window.VarnoProductBackgroundSave ?? {}, {
    suspendForNavigation: put,
    isClosing: () => false,
    waitForClose: async () => {},
  });
  provide({
    globalSearch: search,
    switchTab: vi.fn(async () => {}),
    stopBarcodeScanner: vi.fn(),
    closePosProductEditor: () => editor().close(),
  });
});
afterEach(() => {
  // A test that fails halfway would otherwise leave its fake timers or its till to the next one.
  vi.useRealTimers();
  delete window.OutageCheckout;
});
afterAll(() => {
  delete window.VarnoProductBackgroundSave;
  openInquiry();
  pretendHost();
  delete window.VarnoAndroid;
  delete window.VarnoSunmiHandheld;
});

it('the code is looked for on the inquiry’s page, whatever the user was looking for', async () => {
  services.setInquirySearchMode('keyword', { focus: false });
  box().value = 'leche';
  // Looked at from inside the search, because hardwareScannedBarcode is emptied as soon as the
  // search ends.
  search.mockImplementation(async () => {
    expect([box().value, state.inquirySearchMode, state.scanSearchPending, state.hardwareScannedBarcode]).toEqual([
      code,
      'barcode',
      true,
      code,
    ]);
  });
  expect(await openSunmiHardwareBarcode(code)).toBe(true);
  expect(services.switchTab).toHaveBeenCalledWith('priceSearch', { load: false });
  expect([search.mock.calls.length, state.hardwareScannedBarcode]).toEqual([1, '']);
  // The scan set the barcode mode without storing it, so the user's own choice can still be
  // brought back.
  services.restoreInquirySearchMode();
  expect(services.inquirySearchMode(), 'is what the user chose').toBe('keyword');
});

describe('while something else is open', () => {
  it('another product makes room, and what was typed into it is kept', async () => {
    showProduct('1');
    await openSunmiHardwareBarcode(code);
    expect([put.mock.calls.length, editor().open, search.mock.calls.length]).toEqual([1, false, 1]);
  });

  it('the product itself stays as it is, without the windows over it', async () => {
    showProduct(code);
    const question = showQuestion();
    expect(await openSunmiHardwareBarcode(code)).toBe(true);
    // The editor stays, the question over it is closed, and the box gets the code, but no search
    // runs, since the product is already on screen.
    expect([editor().open, question.open, box().value, search.mock.calls]).toEqual([true, false, code, []]);
  });

  it.each([
    ['closes by itself is no obstacle', (dialog: HTMLDialogElement) => dialog.close(), ''],
    ['wants to stay keeps the user where he is', () => {}, '请先关闭或完成当前窗口，再重新扫码'],
  ])('a window that %s', async (_, act, failure) => {
    // Preventing the event alone is not a refusal: what counts is whether the dialog is still open
    // afterwards. The first case closes itself and the search runs; the second stays and the scan
    // fails.
    const question = showQuestion((event) => {
      event.preventDefault();
      act(question);
    });
    const outcome = await openSunmiHardwareBarcode(code).then(
      () => '',
      ({ message }: Error) => message,
    );
    expect([outcome, search.mock.calls.length]).toEqual([failure, failure ? 0 : 1]);
  });

  it('the question whether to go on with the phone’s copy waits for its answer', async () => {
    const question = showQuestion();
    // The class alone makes the difference: without it this dialog would be closed like any other.
    question.className = 'lumatra-backup-choice';
    await expect(openSunmiHardwareBarcode(code)).rejects.toThrow('请先关闭');
    expect(question.open).toBe(true);
  });

  it('the till keeps its order while the customer pays', async () => {
    // The open attribute is enough, since the till is looked for as '#outageCheckoutDialog[open]'.
    document.body.insertAdjacentHTML('beforeend', '<dialog id="outageCheckoutDialog" open></dialog>');
    const till = { open: async () => true, close: () => true, suspendForProductLookup: vi.fn(() => false) };
    window.OutageCheckout = till;
    await expect(openSunmiHardwareBarcode(code)).rejects.toThrow('正在收款');
    till.suspendForProductLookup.mockReturnValue(true);
    expect(await openSunmiHardwareBarcode(code)).toBe(true);
  });
});

describe('while the last product is being saved', () => {
  beforeEach(() => {
    vi.useFakeTimers();
    state.posEditorSavePending = true;
  });

  it('the next one waits its turn', async () => {
    const opening = openSunmiHardwareBarcode(code);
    // Twenty looks of 250 ms, well below the 120 after which the wait gives up.
    await vi.advanceTimersByTimeAsync(5000);
    expect(search).not.toHaveBeenCalled();
    state.posEditorSavePending = false;
    // The save is noticed as finished only at the next look, at most 250 ms later.
    await vi.advanceTimersByTimeAsync(250);
    expect([await opening, search.mock.calls.length]).toEqual([true, 1]);
  });

  it.each([
    ['a save that never ends', () => {}, '还没有保存完'],
    ['another store', () => (element<HTMLSelectElement>('#priceStoreSelect').value = '2'), '已经切换'],
    ['a scanner that was switched off', () => window.VarnoSunmiHandheld?.setEnabled(false), '扫码已经停用'],
  ])('%s ends the wait', async (_, change, failure) => {
    // The expectation is attached before the clock moves, so the rejection already has a handler
    // when it comes.
    const opening = expect(openSunmiHardwareBarcode(code)).rejects.toThrow(failure);
    await vi.advanceTimersByTimeAsync(1000);
    change();
    // Together with the first second this makes 30,250 ms. The endless save fails after 120 looks,
    // at 30,000 ms; the other two fail at the first look after the change, because each wait is
    // followed by a check that the scan is still wanted.
    await vi.advanceTimersByTimeAsync(29_250);
    await opening;
    expect(search).not.toHaveBeenCalled();
  });
});

it('who scans while the page still connects gets his product once it knows the shop', async () => {
  vi.useFakeTimers();
  state.databaseDetectionPending = undefined;
  const opening = openSunmiHardwareBarcode(code);
  // The place changes during the wait, yet the scan goes on: what it must stay true to is noted
  // only once the page has connected.
  services.posProductMetadataCacheKey = () => '8|lan||1';
  await vi.advanceTimersByTimeAsync(1000);
  expect(search).not.toHaveBeenCalled();
  state.databaseDetectionPending = false;
  await vi.advanceTimersByTimeAsync(250);
  expect(await opening).toBe(true);
});
