/*
 * Checks in a real page how the motion mode is worked out, marked on the root element and
 * announced. The start in beforeAll serves all tests, so they share the page, localStorage and the
 * preference, which afterEach puts back to "auto". Choices and window events take effect
 * synchronously, while changes of the scanner's attributes need a frame.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { element, nextFrame, pretendHidden, pretendHost } from '../page-under-test';
import { startMotionMode } from './mode';

const root = document.documentElement;
const changed = vi.fn();
const choose = (preference: string): void => window.VarnoMotion?.setPreference(preference);
/**
 * The fake enabled() reads this on each call; a test flips it and then sends the change event to
 * have it noticed.
 */
let isHandheld = false;

beforeAll(async () => {
  // The host isn't the phone app yet, so this call must return before it publishes or marks
  // anything.
  startMotionMode();
  expect(window.VarnoMotion).toBeUndefined();
  expect(root.dataset.varnoMotion).toBeUndefined();

  pretendHost('varnoandroid/1.0');
  // Not a known preference. It has to be stored before the real start below, which reads the key
  // once.
  localStorage.setItem('varno.android.motion.v1', 'fast');
  window.VarnoAndroid = { getMotionProfile: () => '{"tier":"standard"}' };
  window.VarnoSunmiHandheld = JSON.parse('{}');
  Object.assign(window.VarnoSunmiHandheld ?? {}, { enabled: () => isHandheld });
  document.body.innerHTML = `<div class="interaction-feedback-options"></div>
    <section id="barcodeScannerDialog" role="dialog" class="hidden" aria-hidden="true"></section>`;
  startMotionMode();
  window.addEventListener('varnomotionchange', changed);
  await nextFrame();
});
afterEach(() => {
  // The reset may itself send the change event, so the mock is cleared after it.
  choose('auto');
  vi.clearAllMocks();
});

test('an unknown preference is "auto", also when it is chosen', () => {
  expect(window.VarnoMotion?.getState()).toEqual({
    preference: 'auto',
    handheld: false,
    mode: 'standard',
    paused: false,
  });
  choose('lite');
  expect(root.dataset.varnoMotion).toBe('lite');
  choose('fast');
  expect(localStorage.getItem('varno.android.motion.v1')).toBe('auto');
  // One event for standard to lite, one for lite back to standard, which is what "auto" gives
  // here.
  expect(changed).toHaveBeenCalledTimes(2);
});

test('a choice that changes nothing is shown, but nobody is told', () => {
  choose('standard');
  expect(changed).not.toHaveBeenCalled();
  expect(element('#androidMotionMode').textContent).toContain('标准');
  expect(element('[data-motion-mode="standard"]').ariaPressed).toBe('true');
});

test('motion pauses while the camera scans and while the page is hidden', async () => {
  const scanner = element('#barcodeScannerDialog');
  scanner.classList.remove('hidden');
  scanner.ariaHidden = 'false';
  await nextFrame();
  expect([root.dataset.varnoMotionPaused, root.dataset.varnoMotion]).toEqual(['true', 'standard']);
  // The hidden class stays off: aria-hidden alone is enough to count the scanner as closed.
  scanner.ariaHidden = 'true';
  await nextFrame();
  expect(root.dataset.varnoMotionPaused).toBe('false');
  pretendHidden(true);
  expect(root.dataset.varnoMotionPaused).toBe('true');
  pretendHidden(false);
  // Scanner open, scanner closed, page hidden, page visible: one event each.
  expect(changed).toHaveBeenCalledTimes(4);
});

test('the user chooses in the settings, and another page of the device follows', async () => {
  await userEvent.click(element('#androidMotionMode'));
  await userEvent.click(element('[data-motion-mode="off"] b'));
  expect(element<HTMLDialogElement>('#androidMotionDialog').open).toBe(false);
  expect(element('#androidMotionStatus').textContent).toBe('动效已关闭');
  // Browsers send storage events to the other documents of the origin, not to the one that wrote,
  // so the test sends it by hand.
  window.dispatchEvent(new StorageEvent('storage', { key: 'varno.android.motion.v1', newValue: 'lite' }));
  expect(root.dataset.varnoMotion).toBe('lite');
});

test('handheld mode ends all motion at once, whatever is chosen', () => {
  choose('standard');
  element<HTMLDialogElement>('#androidMotionDialog').showModal();
  const moving = document.body.animate([{ opacity: 0 }, { opacity: 1 }], 60_000);
  // finish() throws on infinite iterations, so this one is cancelled and ends up idle, not
  // finished.
  const endless = document.body.animate([{ opacity: 0 }, { opacity: 1 }], { duration: 60_000, iterations: Infinity });
  isHandheld = true;
  window.dispatchEvent(new Event('varno-sunmi-handheld-change'));
  expect([root.dataset.varnoMotion, root.dataset.varnoPerformance]).toEqual(['off', 'handheld']);
  expect([moving.playState, endless.playState]).toEqual(['finished', 'idle']);
  expect(element<HTMLDialogElement>('#androidMotionDialog').open).toBe(false);
  expect(element<HTMLButtonElement>('#androidMotionMode').disabled).toBe(true);
  isHandheld = false;
  window.dispatchEvent(new Event('varno-sunmi-handheld-change'));
  expect(root.dataset.varnoPerformance).toBeUndefined();
});
