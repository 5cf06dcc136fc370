/*
 * Opens a fresh phone inquiry for each test and checks where the cursor stands one frame after the
 * app reports an arrival or a return. The wait is needed because the focus is set in an animation
 * frame, and whatever happens before that frame can still call it off.
 */
import { afterAll, beforeEach, expect, it } from 'vitest';
import { element, nextFrame } from '../../ui/page-under-test';
import { openPhoneInquiry } from './phone-under-test';

const box = () => element<HTMLInputElement>('#globalSearchInput');
const focus = async (act: () => unknown) => {
  act();
  await nextFrame();
  return document.activeElement === box();
};
const enter = (force?: boolean) => window.VarnoAndroidInquiryFocus?.enter(force);
const goAway = () => box().blur();

beforeEach(() => {
  openPhoneInquiry();
});
afterAll(() => {
  delete window.VarnoAndroid;
});

it('whoever comes to the inquiry can scan at once, without a keyboard over the products', async () => {
  // Without force only the first entry counts, and nothing resets that between tests, so this test
  // has to come first.
  expect(await focus(() => enter())).toBe(true);
  expect(box().inputMode).toBe('none');
  box().dispatchEvent(new PointerEvent('pointerdown'));
  expect(box().inputMode).toBe('numeric');
});

it('comes back to the box when asked to, but leaves a user where he has gone himself', async () => {
  await focus(() => enter());
  goAway();
  expect(box().inputMode).toBe('numeric');
  expect(await focus(() => enter())).toBe(false);
  expect(await focus(() => enter(true))).toBe(true);
  goAway();
  expect(await focus(() => window.VarnoAndroidInquiryFocus?.returned())).toBe(true);

  document.body.insertAdjacentHTML('beforeend', '<input id="other">');
  const goElsewhere = () => {
    window.VarnoAndroidInquiryFocus?.returned();
    // The order matters: the other field gets the focus after the request and before its frame.
    // Had it been focused earlier, the box would take the cursor from it.
    element('#other').focus();
  };
  expect(await focus(goElsewhere)).toBe(false);
});

// Force skips the check for an earlier entry, but not those for a dialog or a hidden panel.
it('is not drawn away from an open dialog or another area', async () => {
  element<HTMLDialogElement>('#posProductEditor').showModal();
  expect(await focus(() => enter(true))).toBe(false);
  element<HTMLDialogElement>('#posProductEditor').close();
  element('#priceSearch').classList.remove('active');
  expect(await focus(() => enter(true))).toBe(false);
});
