/*
 * Tries the till at phone sizes: first how its height is held while the keyboard comes and goes,
 * then how a swipe closes it. The window is resized for the first part, with a plain object in
 * place of the browser's virtual keyboard. For the second, touch events are made by hand and sent
 * to elements inside the dialogs. Each test starts with the till as the only open dialog.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { element, nextFrame } from '../../ui/page-under-test';
import { openTillPage } from '../till-under-test';
import { bindSwipeBack } from './swipe';
import { lockMobileCheckoutViewport, unlockMobileCheckoutViewport } from './viewport';

const keyboard = Object.assign(new EventTarget(), { overlaysContent: false });
const till = (): HTMLDialogElement => element('#outageCheckoutDialog');

beforeAll(() => {
  Object.defineProperty(navigator, 'virtualKeyboard', { configurable: true, value: keyboard });
  openTillPage();
  bindSwipeBack();
});
beforeEach(() => {
  for (const dialog of document.querySelectorAll('dialog')) dialog.close();
  till().showModal();
});

// The rows stand at the edges: at width 390 a height of 620 is compact and 621 is not, while a
// width of 800 isn't held at all, however low the window.
test.each([
  [390, 620, true, true],
  [390, 621, true, false],
  [800, 600, false, false],
])('at %d × %d the height is held: %s, and the layout compact: %s', async (width, height, isHeld, isCompact) => {
  await page.viewport(width, height);
  lockMobileCheckoutViewport(till());
  const isOn = (name: string): boolean => till().classList.contains(name);
  expect([isOn('outage-viewport-locked'), isOn('outage-compact-height')]).toEqual([isHeld, isCompact]);
  expect([till().style.getPropertyValue('--outage-checkout-fixed-height'), keyboard.overlaysContent]).toEqual([
    isHeld ? `${height}px` : '',
    isHeld,
  ]);
  unlockMobileCheckoutViewport(till());
  expect([isOn('outage-viewport-locked'), keyboard.overlaysContent]).toEqual([false, false]);
});

test('a till that opened beside the keyboard grows when that goes, and keeps the field for codes above the next one', async () => {
  await page.viewport(390, 380);
  lockMobileCheckoutViewport(till());
  const field = element('#outageBarcodeInput');
  // At an unchanged width the held height only grows: 380 becomes 844, and 500 is taken for the
  // keyboard's doing and leaves 844. A new width of 700 is measured afresh, so the smaller 390
  // counts.
  for (const [width, height, held] of [
    [390, 844, '844px'],
    [390, 500, '844px'],
    [700, 390, '390px'],
  ] as const) {
    await page.viewport(width, height);
    await nextFrame();
    expect(till().style.getPropertyValue('--outage-checkout-fixed-height')).toBe(held);
    expect(field.getBoundingClientRect().bottom).toBeLessThan(height);
  }
  unlockMobileCheckoutViewport(till());
});

const finger = (target: Element, x: number, identifier = 1): Touch =>
  new Touch({ identifier, target, clientX: x, clientY: 100 });

/**
 * The finger goes 90 pixels to the left, from 200 to 110. At the end it is listed only among the
 * changed touches, as it no longer rests on the screen.
 */
function swipe(target: Element, { during = () => {}, fingers = 1 } = {}): void {
  const all = (x: number): Touch[] => Array.from({ length: fingers }, (_, index) => finger(target, x, index + 1));
  const send = (type: string, touches: Touch[], changedTouches = touches): void => {
    target.dispatchEvent(new TouchEvent(type, { touches, changedTouches, bubbles: true, cancelable: true }));
  };
  send('touchstart', all(200));
  send('touchmove', all(160));
  during();
  send('touchend', [], all(110));
}

test('a swipe over the products asks the till to close, and the key under the finger isn’t pressed', async () => {
  // Preventing the cancel keeps the till open, so the test sees the request alone.
  const asked = vi.fn((event: Event) => event.preventDefault());
  const pressed = vi.fn();
  till().addEventListener('cancel', asked, { once: true });
  element('#openOutageSettings').addEventListener('click', pressed);
  swipe(element('#outageCartList'));
  expect([asked.mock.calls.length, till().open]).toEqual([1, true]);
  // A detail of 1 is a click by pointer, such as a browser sends after a touch, and is swallowed.
  // Zero comes from the keyboard or a script and must get through.
  const click = (detail: number): void => {
    element('#openOutageSettings').dispatchEvent(new MouseEvent('click', { detail, bubbles: true }));
  };
  click(1);
  expect(pressed).not.toHaveBeenCalled();
  click(0);
  expect(pressed).toHaveBeenCalledOnce();
});

test('a swipe closes only the dialog in front, and none when another has opened or a second finger helps', async () => {
  const settings = element<HTMLDialogElement>('#outageSettingsDialog');
  const list = element('#outageReceiptList');
  settings.showModal();
  // None of these three may close anything: the first starts in the till behind the settings, the
  // second has two fingers, and during the third a question opens in front.
  swipe(element('#outageCartList'));
  swipe(list, { fingers: 2 });
  const question = element<HTMLDialogElement>('#outageExitConfirmDialog');
  swipe(list, { during: () => question.showModal() });
  expect([till().open, settings.open]).toEqual([true, true]);
  question.close();
  swipe(list);
  await nextFrame();
  expect([till().open, settings.open]).toEqual([true, false]);
});
