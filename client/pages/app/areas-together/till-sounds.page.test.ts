/*
 * Clicks real till buttons and counts calls to the Android host's tap sound: none for keys with a
 * tone of their own, one for another button. The host has to be pretended before the page opens
 * and feedback starts.
 */
import { beforeAll, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { openTillPage } from '../../../checkout/till-under-test';
import { startInteractionFeedback } from '../../../ui/feedback/feedback';
import { changeSettings } from '../../../ui/feedback/settings';
import { element, pretendHost } from '../../../ui/page-under-test';

const playTapSound = vi.fn(() => true);

beforeAll(() => {
  pretendHost('VarnoAndroid/1.0');
  window.VarnoAndroid = { playTapSound };
  openTillPage();
  startInteractionFeedback();
  changeSettings({ soundEnabled: true });
  document.addEventListener('submit', (event) => event.preventDefault());
});

test.each([
  ['its own tone', '#outageDeleteItem', 0],
  ['its own tone', '#outageDecreaseItem', 0],
  ['its own tone', '#outageIncreaseItem', 0],
  ['its own tone', '#confirmOutagePayment', 0],
  ['the tap sound', '#openOutageManualItem', 1],
])('one sound a press: %s for %s', async (_, key, taps) => {
  playTapSound.mockClear();
  const button = element<HTMLButtonElement>(key);
  const dialog = button.closest('dialog');
  dialog?.showModal();
  // A disabled button gets no click, and one in a closed dialog can't be pressed, so both are
  // opened up first.
  button.disabled = false;
  await userEvent.click(button);
  expect(playTapSound).toHaveBeenCalledTimes(taps);
  dialog?.close();
});
