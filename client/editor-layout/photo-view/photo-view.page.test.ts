/*
 * Tests the large photo and the web search for photos on a small copy of the editor's markup in a
 * real browser page. The markup and the shortcut settings are in place before `start()` runs, once
 * for the whole file. Afterwards the tests share these elements, so `beforeEach` puts the dialogs,
 * the photo, the product and the records back. Links are caught at the window: their addresses
 * land in `opened` and the page does not go there.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import '../../ui/look/base.css';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { canvasOf } from '../pictures';
import { start } from './start';

document.body.innerHTML = `
  <dialog id="posProductEditor"><form id="posProductEditForm" data-mode="edit" data-barcode="779">
    <input name="barcode"><input name="price" value="1890">
    <div id="scrolled" style="height: 50px; overflow: auto"><p style="height: 500px"></p></div>
    <div id="posProductImagePreview"><span></span><img id="posProductImage"></div>
    <div id="posEditorStatus"></div>
    <div class="pos-editor-image-actions"><button type="button" id="searchPosProductImage"></button></div>
  </form></dialog>`;
let shortcuts: Record<string, string> = {};
// Given as a function, so a test can assign a new object to `shortcuts` and have it seen at the
// next call.
provide({ currentPosShortcutSettings: () => shortcuts });
start();

const editor = element<HTMLDialogElement>('#posProductEditor');
const form = element<HTMLFormElement>('#posProductEditForm');
const preview = element('#posProductImagePreview');
const photo = element<HTMLImageElement>('#posProductImage');
const price = element<HTMLInputElement>('[name="price"]');
const viewer = element<HTMLDialogElement>('.product-image-zoom-dialog');
const opened: string[] = [];
window.addEventListener('click', (event) => {
  if (!(event.target instanceof HTMLAnchorElement)) return;
  event.preventDefault();
  opened.push(event.target.href);
});

beforeEach(async () => {
  if (!editor.open) editor.showModal();
  viewer.close();
  // A picture of its own for each test; waiting for the decoding makes sure that it is loaded
  // before a test opens it.
  photo.src = canvasOf(40, 30).canvas.toDataURL();
  await photo.decode();
  Object.assign(form.dataset, { mode: 'edit', barcode: '779' });
  shortcuts = {};
  opened.length = 0;
});

function tap(x: number, at: number, more: PointerEventInit = {}): void {
  const event = new PointerEvent('pointerup', { clientX: x, pointerType: 'touch', isPrimary: true, ...more });
  // `timeStamp` is read-only and set by the browser. A property on the event itself hides it, so
  // the tests can choose the time between taps to the millisecond.
  Object.defineProperty(event, 'timeStamp', { value: at });
  preview.dispatchEvent(event);
}

// The values lie on both sides of the limits: 349 ms and 23 pixels still count, 350 ms or 24
// pixels no longer do.
test.each([
  ['quick and close', 23, 349, {}, true],
  ['slow', 0, 350, {}, false],
  ['far apart', 24, 10, {}, false],
  ['of a second finger', 0, 10, { isPrimary: false }, false],
  ['of the mouse', 0, 10, { pointerType: 'mouse' }, false],
])('a second tap that is %s opens the large photo or not', (_, distance, wait, more, isOpen) => {
  // Forgets the last tap of the case before. After the slow case that is one at 1350; the next
  // first tap at 1000 would be -350 ms later, below the limit, and would already count as the
  // second.
  preview.dispatchEvent(new PointerEvent('pointercancel'));
  tap(100, 1000);
  tap(100 + distance, 1000 + wait, more);
  expect(viewer.open).toBe(isOpen);
});

test('Escape closes only the large photo, and the user is where he was', async () => {
  price.focus();
  element('#scrolled').scrollTop = 120;
  preview.dispatchEvent(new MouseEvent('dblclick'));
  expect(viewer.contains(document.activeElement)).toBe(true);
  // Moved away while the large photo is open, so that 120 at the end can only come from the place
  // being restored.
  element('#scrolled').scrollTop = 0;
  const pressed = new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true });
  // A key event made by a script does not set off the browser's own closing of dialogs, so what
  // closes here is closed by a listener.
  document.activeElement?.dispatchEvent(pressed);
  // Polled, because the place need not be restored by the time the event has been dispatched.
  await expect.poll(() => element('#scrolled').scrollTop).toBe(120);
  expect([viewer.open, editor.open, document.activeElement]).toEqual([false, true, price]);
});

test('the large photo goes with the one that it shows', async () => {
  preview.dispatchEvent(new MouseEvent('dblclick'));
  // A new source for the small photo has to close the viewer, which would otherwise go on showing
  // the old one.
  photo.src = canvasOf(1, 1).canvas.toDataURL();
  await expect.poll(() => viewer.open).toBe(false);
  photo.classList.add('hidden');
  preview.dispatchEvent(new MouseEvent('dblclick'));
  expect(viewer.open).toBe(false);
  // `beforeEach` does not restore this class, so it has to be taken off here for the tests that
  // follow.
  photo.classList.remove('hidden');
});

/**
 * Returns what `dispatchEvent` returns: false means that a listener took the key and prevented its
 * default.
 */
const pressF10 = (more: KeyboardEventInit = {}): boolean =>
  price.dispatchEvent(new KeyboardEvent('keydown', { key: 'F10', bubbles: true, cancelable: true, ...more }));

test('a photo is looked for on the web, and the cursor stays in its price', () => {
  price.focus();
  price.setSelectionRange(1, 3);
  expect(pressF10()).toBe(false);
  // A key held down is still taken from the browser, but opens nothing more: `opened` has a single
  // entry below.
  expect(pressF10({ repeat: true })).toBe(false);
  expect(opened).toEqual([expect.stringMatching(/=779$/)]);
  // The selection is compared too, since copying by way of a helper field would take the focus and
  // lose it.
  expect([document.activeElement, price.selectionStart, price.selectionEnd]).toEqual([price, 1, 3]);
});

// Four cases in turn: with Shift, during text composition, with F10 given to another shortcut, and
// with the large photo open. None may open a link.
test('the key is left alone when it means something else', () => {
  pressF10({ shiftKey: true });
  pressF10({ isComposing: true });
  shortcuts = { save: 'F10' };
  pressF10();
  shortcuts = {};
  viewer.showModal();
  pressF10();
  expect(opened).toEqual([]);
});

// One digit is enough, 33 are too many, and a hyphen is refused. In the last case the form has no
// barcode in its data, so the number has to come from the typed field in spite of the spaces
// around it.
test.each([
  ['edit', '1', '', true],
  ['edit', '7'.repeat(33), '', false],
  ['edit', '77-9', '', false],
  ['create', '', ' 778 ', true],
])('a product in mode %s with the barcode "%s" and "%s" typed is looked for: %s', (mode, barcode, typed, isFound) => {
  // Set before the click, so that the timer which clears the message is a fake one and can be
  // moved on without waiting.
  vi.useFakeTimers();
  Object.assign(form.dataset, { mode, barcode });
  element<HTMLInputElement>('[name="barcode"]').value = typed;
  element('#searchPosProductImage').click();
  expect(opened).toHaveLength(isFound ? 1 : 0);
  const told = element('#posEditorStatus').textContent;
  expect(told).toContain(isFound ? '正在打开' : '没有可以查询图片的条码');
  // The message, whether of success or refusal, is gone after three seconds.
  vi.advanceTimersByTime(3000);
  expect(element('#posEditorStatus').textContent).toBe('');
  vi.useRealTimers();
});
