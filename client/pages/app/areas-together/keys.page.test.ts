/*
 * Sends keystrokes to the page's key handlers and checks who gets them: the inquiry, the opened
 * product editor or the browser. The events are built by hand, and defaultPrevented tells whether
 * a handler claimed the key. The last test calls the back key's bridge instead, which closes one
 * layer at a time. A frame has to be opened before any key is pressed.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { guardSunmiProductEditorInput, handleInquiryShortcutKey } from '../../../core/navigation/inquiry-keys';
import { services } from '../../../core/services';
import { state } from '../../../core/state';
import { openFrame } from './frame-under-test';

const setInquirySearchMode = vi.fn(() => null);

beforeEach(() => setInquirySearchMode.mockClear());

async function showInquiry(): Promise<void> {
  openFrame({ setInquirySearchMode });
  // Hides the inactive panels for real, so that what is visible depends on the chosen tab.
  document.body.insertAdjacentHTML('beforeend', '<style>.tab-panel:not(.active) { display: none }</style>');
  await services.switchTab('priceSearch');
}

function press(key: string, options: KeyboardEventInit = {}): boolean {
  const event = new KeyboardEvent('keydown', { key, cancelable: true, bubbles: true, ...options });
  handleInquiryShortcutKey(event);
  return event.defaultPrevented;
}

test('F1 to F3 choose the search mode, and other keys stay with the browser', async () => {
  await showInquiry();
  expect(['F1', 'F2', 'F3', 'F5', 'Enter'].map((key) => press(key))).toEqual([true, true, true, false, false]);
  expect(setInquirySearchMode.mock.calls).toEqual([
    ['barcode', { resetCategory: true }],
    ['keyword', { resetCategory: true }],
    ['internal', { resetCategory: true }],
  ]);
  // A false answer leads on to the next press, so the whole is false only if none of the three was
  // claimed.
  expect(press('F2', { shiftKey: true }) || press('F2', { isComposing: true }) || press('F2', { repeat: true })).toBe(
    false,
  );
});

test('the keys rest while a dialog is open or another page is shown', async () => {
  await showInquiry();
  document.body.insertAdjacentHTML('beforeend', '<dialog></dialog>');
  document.querySelector('dialog')?.showModal();
  expect(press('F1')).toBe(false);
  document.querySelector('dialog')?.close();
  await services.switchTab('labels', { load: false });
  expect(press('F1')).toBe(false);
});

test("the end of a terminal's barcode doesn't reach the product it has opened", () => {
  openFrame();
  const enter = (): boolean => {
    const event = new KeyboardEvent('keydown', { key: 'Enter', cancelable: true });
    guardSunmiProductEditorInput(event);
    return event.defaultPrevented;
  };
  const clock = vi.spyOn(performance, 'now').mockReturnValue(1000);
  // At 1000 the scanner's window is open for 50 ms more: Enter is swallowed, and the window moves
  // on past 1150. With an end of 999 it is over, and Enter gets through.
  state.sunmiHardwareInputUntil = 1050;
  expect(enter()).toBe(true);
  expect(state.sunmiHardwareInputUntil).toBeGreaterThan(1150);
  state.sunmiHardwareInputUntil = 999;
  expect(enter()).toBe(false);
  clock.mockRestore();
});

test('the back key closes the innermost thing first and then belongs to the app', () => {
  const cancelPosProductLoading = vi.fn(() => document.querySelector('#posProductLoadingOverlay')?.remove());
  openFrame({ cancelPosProductLoading });
  document.body.insertAdjacentHTML(
    'beforeend',
    `<dialog id="outer"><details class="help-popover" open><summary>?</summary></details></dialog>
     <dialog id="asks"></dialog><div id="posProductLoadingOverlay"></div>`,
  );
  const [outer, asks] = document.querySelectorAll('dialog');
  outer?.showModal();
  asks?.showModal();
  // Refuses the first cancel only, so this dialog needs two presses of the back key.
  asks?.addEventListener('cancel', (event) => event.preventDefault(), { once: true });
  const help = document.querySelector('details');
  // consume() runs first in the array, so the other three values show the page after the press.
  const back = (): unknown[] => [window.VarnoNativeBack?.consume(), help?.open, asks?.open, outer?.open];

  expect(back()).toEqual([true, true, true, true]);
  expect(cancelPosProductLoading).toHaveBeenCalledOnce();
  expect(back()).toEqual([true, false, true, true]);
  expect(back()).toEqual([true, false, true, true]); // the dialog asks first
  expect(back()).toEqual([true, false, false, true]);
  expect(back()).toEqual([true, false, false, false]);
  // Nothing is left to close, so false hands the key to the app.
  expect(back()).toEqual([false, false, false, false]);
});
